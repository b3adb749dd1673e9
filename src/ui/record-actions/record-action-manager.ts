import { sortBy, uniqBy } from 'lodash-es';
import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import { BeanCollection } from '../../framework/records/bean-collection';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import type { BuiltInActions } from './built-in-actions';
import type { ActionPlace, ActionView, RecordAction } from './record-action';

export interface ActionRequest {
  view: ActionView;
  model?: TarvoBean | BeanCollection;
  /** Variant of the screen: an extension can offer other actions there. */
  viewSubType?: string;
}

interface ProcessRequest extends ActionRequest {
  actions: RecordAction[];
  type: ActionPlace;
}

/** Finds what the user can do with a record in one place, and does it. */
export const recordActionManager = {
  /** The actions of a list item's menu or of a record's toolbar. */
  getRecordActions(request: ActionRequest & { type: ActionPlace; maxCount?: number }): RecordAction[] {
    const { view, maxCount } = request;
    const actions = view.contextMenuActions ?? collectActions(request, 'buildRecordActions');
    return this.processRecordActions({ ...request, actions })
      .filter((action) => (view.isActionVisible ? view.isActionVisible(action) : action.isVisible))
      .slice(0, maxCount);
  },

  getRightMenuActions({
    viewType = 'common',
    ...request
  }: ActionRequest & { viewType?: string }): RecordAction[] {
    return this.processRecordActions({
      ...request,
      actions: collectActions(request, 'buildRightMenuActions'),
      type: `right-menu-${viewType}`,
    }).filter((action) => action.isVisible);
  },

  getEditViewActions(request: ActionRequest): RecordAction[] {
    return this.processRecordActions({
      ...request,
      actions: collectActions(request, 'buildEditMenuActions'),
      type: 'edit-menu',
    }).filter((action) => action.isVisible);
  },

  /**
   * The actions of one place in their order, each a copy with its states. Of several with one name the first counts,
   * with the members of an extension's action of that name laid over it.
   */
  processRecordActions({ actions, view, model, type }: ProcessRequest): RecordAction[] {
    const module = model?.module ?? '';
    const offered = actions.filter(
      ({ types, modules }) => types?.includes(type) && (!modules || modules.includes(module)),
    );
    const custom = offered.filter((action) => action.custom);
    const merged = uniqBy(offered, 'name').map((action) =>
      action.custom ? { ...action } : { ...action, ...custom.find(({ name }) => name === action.name) },
    );
    return sortBy(
      merged.map((action) => addStates(action, view, model)),
      'rank',
    );
  },

  /** Runs an action, unless it needs a connection and there is none. */
  callAction(action: RecordAction | undefined, ...args: unknown[]): void {
    if (!action?.isOnlineOnly || checkConnection()) action?.handler?.(...args);
  },
};

/** What the app offers for its own records, then what extensions offer for any. */
function collectActions(
  { view, model, viewSubType }: ActionRequest,
  build: keyof BuiltInActions,
): RecordAction[] {
  const isRecord = model instanceof TarvoBean || model instanceof BeanCollection;
  const builtIn = isRecord && model.module ? app.builtInActions[build]({ view, model, viewSubType }) : [];
  return [...builtIn, ...app.customizationApi.getCustomActions()];
}

function addStates(action: RecordAction, view: ActionView, model: ActionRequest['model']): RecordAction {
  for (const [state, decide] of Object.entries(action.stateHandlers ?? {})) {
    // A place for lists offers actions that expect a collection.
    action[state] ??= Boolean(decide.call(action, view, model as TarvoBean));
  }
  return Object.assign(action, { isVisible: action.isVisible ?? true, isEnabled: action.isEnabled ?? true });
}
