import { sortBy, uniqBy } from 'lodash-es';
import { checkConnection } from '../../app/utils/connection';
import { app } from '../../framework/app';
import { callSafely } from '../../framework/call-safely';
import { BeanCollection } from '../../framework/records/bean-collection';
import { TarvoBean } from '../../framework/records/tarvo-bean';
import type { BuiltInActions } from './built-in-actions';
import type { ActionPlace, ActionView, RecordAction } from './record-action';

export interface ActionRequest {
  view: ActionView;
  model?: TarvoBean | BeanCollection;
  /** Variant of the screen. An extension can offer different actions there. */
  viewSubType?: string;
}

interface ProcessRequest extends ActionRequest {
  actions: RecordAction[];
  type: ActionPlace;
}

declare module '../../framework/app' {
  interface Services {
    /** Extensions use it to offer a record's actions in their own views. */
    recordActionManager: typeof recordActionManager;
  }
}

/** Finds and runs the actions that are available for a record in one place. */
export const recordActionManager = {
  /** Returns the actions for a list item's menu or a record's toolbar. */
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
   * Returns the actions of one place in order, as copies with their states. If several have the same name, the first
   * one is used, and an extension's action of that name overrides its properties.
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

  /** Runs an action, unless it needs a connection and the device is offline. */
  callAction(action: RecordAction | undefined, ...args: unknown[]): void {
    if (!action?.isOnlineOnly || checkConnection()) action?.handler?.(...args);
  },
};

/** The app's actions for its own records, followed by the extensions' actions for any record. */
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
    // In a place for lists, the actions expect a collection.
    const getState = () => decide.call(action, view, model as TarvoBean);
    action[state] ??= Boolean(callSafely(`${state} of the action "${action.name}"`, getState));
  }
  return Object.assign(action, { isVisible: action.isVisible ?? true, isEnabled: action.isEnabled ?? true });
}
