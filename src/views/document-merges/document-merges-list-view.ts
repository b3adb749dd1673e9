import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import type { StepRecord } from '../../app/navigation/step-record';
import { app } from '../../framework/app';
import type { LoadOptions } from '../../framework/components/load-context';
import { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { SwitchContainerView } from '../../ui/container/switch-container-view';
import type { ViewDefinition } from '../../ui/container/view-definition';
import { SwitchAction } from '../actions/switch-action';
import type { FilteredListOptions } from '../list/filtered-list-view';
import { PANELS_KEYS } from '../list/list-layout';

const { BACK, LIST, UP } = NavigationInitiator;

const MERGE_FIELDS = ['status', 'template', 'parent_name', 'date_entered', 'generated_document_id'];
const TEMPLATE_FIELDS = ['template_module', 'filename'];

const MERGE_LAYOUT = {
  [PANELS_KEYS.main]: [['name'], ['parent_name', 'template'], ['date_modified']],
  [PANELS_KEYS.sidebar]: [['status']],
};

/** A list of merged documents. The user can switch to the list of templates. */
export class DocumentMergesListView extends SwitchContainerView {
  override _stringType = 'document-merges';
  /** The actions in the header apply to both lists, so they use this view. */
  readonly menuType = 'list';
  override loadViewOnSwitch = true;
  /** The navigation step at which the lists were last visible. */
  #step?: StepRecord | null;

  override getDataView(): string {
    return 'list';
  }

  override getViewDefs(): ViewDefinition[] {
    return [
      defineList('docMergesList', 'DocumentMerges', MERGE_FIELDS, {
        isConfigurableListEnabled: false,
        defaultFieldsLayout: MERGE_LAYOUT,
        listItemDataProvider: 'document-merges-list',
        onItemClick: (merge) => this._openDocument(merge),
      }),
      defineList('docTemplateList', 'DocumentTemplates', TEMPLATE_FIELDS),
    ];
  }

  /** Each list has its own context, which would load only once. */
  override loadData(options?: LoadOptions): Promise<unknown> {
    for (const { context } of this._viewDefs) context?.resetLoadFlag();
    return super.loadData(options);
  }

  /** Shows the list with this id. Without an id, switches to the other list. */
  toggleListView({ viewId }: { viewId?: string } = {}): void {
    const isWanted = (list: ViewDefinition, index: number) =>
      viewId ? list.viewId === viewId : index !== this.activeIndex;
    const index = this._viewDefs.findIndex(isWanted);
    if (index !== this.activeIndex) this.switchView({ index });
  }

  /** Opens the result of a merge: its document or the error message. */
  _openDocument(merge?: TarvoBean): void {
    const { status, message, generated_document_id: id } = merge?.attributes ?? {};
    if (status === 'error') {
      app.alert.show('error', {
        level: 'error',
        messages: String(message || app.lang.get('ERR_INTERNAL_ERR_MSG')),
        autoClose: true,
      });
    } else if (status === 'success' && id && app.acl.hasAccess('view', 'Documents')) {
      app.controller.navigate(app.router.buildRoute('Documents', String(id)), { initiator: LIST });
    }
  }

  /** When the user goes back, show the list that they left. Otherwise start with the documents. */
  override onAfterShow(): void {
    super.onAfterShow();
    const step = app.navigation.history.getCurrentStep();
    const isReturn = step === this.#step || step?.initiator === BACK || step?.initiator === UP;
    this.#step = step;
    if (!isReturn) this.toggleListView({ viewId: 'docMergesList' });
    SwitchAction.updateHeader(this);
  }

  override handleBackButtonAction(): boolean {
    return this.currentView?.handleBackButtonAction() ?? false;
  }

  protected override _dispose(): void {
    const contexts = this._viewDefs.map(({ context }) => context);
    super._dispose();
    for (const context of contexts) context?.clear();
  }
}

function defineList(
  viewId: string,
  module: string,
  fields: string[],
  options?: FilteredListOptions,
): ViewDefinition & FilteredListOptions {
  return {
    viewId,
    view: app.componentRegistry.getViewClass('list'),
    module,
    context: new Context({ module, fields }).prepare(),
    isSearchEnabled: false,
    isFilterSelectorEnabled: false,
    contextMenuDisabled: true,
    ...options,
  };
}
