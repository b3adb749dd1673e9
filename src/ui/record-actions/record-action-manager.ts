import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionPlace, RecordAction } from './record-action';

/** A view that offers record actions. */
export interface ActionView {
  /** Offered in place of all others. */
  contextMenuActions?: RecordAction[];
  isActionVisible?(action: RecordAction): boolean;
}

export interface ActionRequest {
  view: ActionView;
  model?: TarvoBean | BeanCollection;
}

/** Finds what the user can do with a record in one place, and does it. */
export const recordActionManager = {
  /** The actions of a list item's menu or of a record's toolbar. */
  getRecordActions(_request: ActionRequest & { type: ActionPlace; maxCount?: number }): RecordAction[] {
    return [];
  },

  getRightMenuActions(_request: ActionRequest & { viewType?: string }): RecordAction[] {
    return [];
  },

  getEditViewActions(_request: ActionRequest): RecordAction[] {
    return [];
  },

  /** Chooses the actions of a place, merged by name, with their states, in order. */
  processRecordActions(
    _request: ActionRequest & { actions: RecordAction[]; type: ActionPlace },
  ): RecordAction[] {
    return [];
  },

  /** Runs an action, unless it needs a connection and there is none. */
  callAction(_action: RecordAction | undefined, ..._args: unknown[]): void {},
};
