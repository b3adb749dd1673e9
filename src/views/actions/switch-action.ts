import { app } from '../../framework/app';
import type { RecordAction } from '../../ui/record-actions/record-action';
import type { DocumentMergesListView } from '../document-merges/document-merges-list-view';

const MERGES = 'DocumentMerges';

/** Switches between merged documents and their templates. */
export class SwitchAction {
  static readonly defaultAction: RecordAction = {
    name: 'merge-documents-toggle-list',
    types: ['right-menu-list'],
    label: 'LBL_MOBILE_SWITCH_DOC_LIST',
    iconKey: 'actions.switch-doc-templates',
    extraIconKey: 'actions.switch-doc-merges',
    isQuickAction: true,
    stateHandlers: { isVisible: ({ module }) => app.supportedFeatures.docMerges && module === MERGES },
    handler: (screen: DocumentMergesListView) => {
      screen.toggleListView();
      SwitchAction.updateHeader(screen);
    },
  };

  static getAction(overrides?: Partial<RecordAction>): RecordAction {
    return { ...SwitchAction.defaultAction, ...overrides };
  }

  /** Shows the name of the current list in the header, and the other list's icon on the button. */
  static updateHeader(screen: DocumentMergesListView): void {
    const module = screen.currentView?.module ?? MERGES;
    const { iconKey = '', extraIconKey = '' } = SwitchAction.defaultAction;
    app.controller.updateHeader(screen, (header) => {
      header.setQuickActionIcon(module === MERGES ? iconKey : extraIconKey);
      return { title: app.lang.getModuleName(module, { plural: true }) };
    });
  }
}
