import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';

/** Records of these modules have no document templates. */
const MODULES_WITHOUT_TEMPLATES = ['Calendar', 'DocuSignEnvelopes'];

/** Creates a document from a template that the user chooses, for a single record or for all selected ones. */
export class MergeAction {
  static readonly defaultAction: RecordAction = {
    name: 'docmerges',
    label: 'LBL_MERGE_TEMPLATE_BUTTON_LABEL',
    iconKey: 'actions.doc-merges',
    stateHandlers: { isVisible: (view, record) => MergeAction.isOffered(view, record) },
    handler: async (_view: ActionView, subject: TarvoBean | BeanCollection) => {
      const area = await app.areas.loadForUser('documentMerges');
      await area?.mergeDocument(subject);
    },
  };

  static getAction(overrides?: Partial<RecordAction>): RecordAction {
    return { ...MergeAction.defaultAction, ...overrides };
  }

  static isOffered(view: ActionView, record?: TarvoBean): boolean {
    const isExcluded = !record || MODULES_WITHOUT_TEMPLATES.includes(record.module);
    return app.supportedFeatures.docMerges && !isExcluded && !view.isMapsList;
  }
}
