import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';

/** There are no templates for their records. */
const MODULES_WITHOUT_TEMPLATES = ['Calendar', 'DocuSignEnvelopes'];

/** Makes a document of a record, or of all that are selected, by a template that the user chooses. */
export class MergeAction {
  static readonly defaultAction: RecordAction = {
    name: 'docmerges',
    label: 'LBL_MERGE_TEMPLATE_BUTTON_LABEL',
    iconKey: 'actions.doc-merges',
    stateHandlers: { isVisible: (_view, record) => MergeAction.isOffered(record) },
    handler: async (_view: ActionView, subject: TarvoBean | BeanCollection) => {
      const area = await app.areas.loadForUser('documentMerges');
      await area?.mergeDocument(subject);
    },
  };

  static getAction(overrides?: Partial<RecordAction>): RecordAction {
    return { ...MergeAction.defaultAction, ...overrides };
  }

  /** Records around another one are for the map alone: they say how far away they are. */
  static isOffered(record?: TarvoBean): boolean {
    const isExcluded = !record || MODULES_WITHOUT_TEMPLATES.includes(record.module);
    return app.supportedFeatures.docMerges && !isExcluded && !record.has('maps_distance');
  }
}
