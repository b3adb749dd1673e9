import { compact, map, mapValues, sortBy } from 'lodash-es';
import { logError } from '../../app/logger';
import type { ActionButton, ButtonAction } from '../../fields/actionbutton/action-button';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { TarvoView } from '../../ui/tarvo-view';
import { getEditForm } from '../edit/edit-view';
import { ActionFailure } from './action-failure';
import { assignRecord, canAssign } from './assign-record';
import { ButtonRun, type ButtonStep } from './button-run';
import { composeMail } from './compose-mail';
import { canStart, createRecord } from './create-record';
import { evaluateFormulas, isExpected, isTrue } from './formulas';
import { mergeTemplate } from './merge-template';
import { offerWebClient } from './offer-web-client';
import { openAddress } from './open-address';
import { readButtons } from './read-buttons';
import { canUpdate, updateRecord } from './update-record';

declare module '../../app/start-up/tarvo' {
  interface Tarvo {
    /** Set once a record with buttons was shown. */
    actionButtons?: typeof actionButtons;
  }
}

/** The context of a button's step: the record, and the view that shows the button. */
export interface ButtonTarget {
  model: TarvoBean;
  view: TarvoView;
  run?: ButtonRun;
  /** Whether the user is still where they have tapped the button. Steps open nothing anywhere else. */
  isOnShow?: () => boolean;
}

export interface ActionTarget extends Required<ButtonTarget> {
  step: ButtonStep;
}

/**
 * Runs a step of a button. Rejects with an error whose message is for the user, or with an `HttpError` that the user has
 * already seen.
 */
export type ActionHandler = (properties: ButtonAction['properties'], target: ActionTarget) => Promise<void>;

/** A type of step. Extensions add their own to `Actions`. */
interface ActionType {
  type: string;
  handler(action: ButtonAction, target: ButtonTarget): Promise<unknown>;
}

const NOT_SUPPORTED = 'not-supported';

/** In milliseconds. The next step can open another screen. */
const READING_TIME = 5000;

const BUILT_IN: Record<string, ActionHandler> = {
  'open-url': openAddress,
  'create-record': createRecord,
  'update-record': updateRecord,
  'assign-record': assignRecord,
  'compose-email': composeMail,
  'document-merge': mergeTemplate,
  [NOT_SUPPORTED]: (_properties, { model }) => offerWebClient(model),
};

/** Whether the user may take a step, for the types that need a right. */
const RIGHTS: Record<string, (properties: ButtonAction['properties'], model: TarvoBean) => boolean> = {
  'create-record': ({ module }) => canStart(String(module)),
  'update-record': canUpdate,
  'assign-record': (_properties, model) => canAssign(model),
  'compose-email': () => canStart('Emails'),
};

/** The available actions of buttons, by type of step. */
const Actions: Partial<Record<string, ActionType>> = mapValues(
  BUILT_IN,
  (handle, type): ActionType => ({
    type,
    handler: ({ id, properties }, target) => {
      const { run = new ButtonRun(getSeen(target)) } = target;
      const { isOnShow = app.controller.layoutManager.watchShown() } = target;
      return handle(properties, { ...target, run, isOnShow, step: run.getStep(id) });
    },
  }),
);

export const actionButtons = {
  Actions,

  isActionSupported: (type: string): boolean => Object.hasOwn(Actions, type),

  /** For extensions: the layout of several buttons of a record. */
  getDisplayType: (type: unknown): 'button' | 'buttonGroup' | 'dropdown' =>
    type === 'buttonGroup' || type === 'dropdown' ? type : 'button',

  sortAvailableButtons(buttons: ActionButton[]): void {
    buttons.sort((one, other) => one.orderNumber - other.orderNumber);
  },

  getSortedButtonActions: ({ actions }: ActionButton): ButtonAction[] => sortBy(actions, 'orderNumber'),

  /** Marks buttons with a step that the app doesn't support. */
  verifyActionSupported(buttons: ActionButton[]): void {
    for (const button of buttons) {
      button.hasUnsupportedAction = !button.actions.every(({ actionType }) =>
        actionButtons.isActionSupported(actionType),
      );
    }
  },

  /** The buttons that apply to the record's current values, in order. */
  async getAvailableButtons(
    definitions: unknown,
    module: string,
    recordId?: string,
  ): Promise<ActionButton[]> {
    const buttons = readButtons(definitions);
    actionButtons.verifyActionSupported(buttons);
    actionButtons.sortAvailableButtons(buttons);
    const dependent = buttons.filter(({ formula }) => formula !== undefined);
    if (!dependent.length) return buttons;
    const formulas = Object.fromEntries(dependent.map(({ buttonId, formula = '' }) => [buttonId, formula]));
    // Without a response, it is unknown whether these buttons may be shown, so hide them.
    const answers = await evaluateFormulas({ module, id: recordId }, formulas).catch(() => new Map());
    return buttons.filter(({ buttonId, formula }) => formula === undefined || isTrue(answers.get(buttonId)));
  },

  /** The buttons that the server will probably allow, as far as the phone can tell from the record. */
  getExpectedButtons(definitions: unknown, model: TarvoBean): ActionButton[] {
    const buttons = readButtons(definitions).filter(
      (button) => isExpected(button, model) && actionButtons.isPermitted(button, model),
    );
    actionButtons.sortAvailableButtons(buttons);
    return buttons;
  },

  /** Whether the user may take the remaining steps of a button, or some of its steps if it goes on after errors. */
  isPermitted({ buttonId, actions, stopOnError }: ActionButton, model: TarvoBean): boolean {
    if (!stopOnError) return actions.some((action) => isAllowed(action, model));
    const run = ButtonRun.find(buttonId, model);
    return actions.every((action) => run.getStep(action.id).isDone || isAllowed(action, model));
  },

  /** Runs the steps one by one. Runs none of them if only the web client supports one. */
  async handleButtonActions(button: ActionButton, model: TarvoBean, view: TarvoView): Promise<void> {
    // What is known of the run is kept with the drafts of forms.
    if (!(await app.areas.loadForUser('forms'))) return;
    const run = ButtonRun.find(button.buttonId, model);
    // The user has left the record, and come back before the button was done.
    if (run.isRunning) {
      app.alert.show('button_running', {
        level: 'info',
        messages: app.lang.get('LBL_SAVING'),
        autoClose: true,
      });
      return;
    }
    const isOnShow = app.controller.layoutManager.watchShown();
    await run.during(() => runSteps(button, { model, view, run, isOnShow }));
  },
};

async function runSteps(button: ActionButton, target: Required<ButtonTarget>): Promise<void> {
  const { model, run } = target;
  const actions = actionButtons.getSortedButtonActions(button);
  const steps = button.hasUnsupportedAction
    ? actions.slice(0, 1).map((action) => ({ ...action, actionType: NOT_SUPPORTED }))
    : actions;
  run.seen = getSeen(target);
  tellOfDone(steps.map(({ id }) => run.getStep(id)).filter(({ isDone }) => isDone));
  let hasFailed = false;
  for (const action of steps) {
    const step = run.getStep(action.id);
    if (step.isDone) continue;
    try {
      await Actions[action.actionType]?.handler(action, target);
      step.isDone = !opensOnly(action);
      // The next step continues from what this one has opened.
      if (!step.isDone) target.isOnShow = app.controller.layoutManager.watchShown();
    } catch (error) {
      // Without the right to a step, another tap would fail, too.
      hasFailed ||= button.stopOnError || isAllowed(action, model);
      // If the session has ended, the login screen says so, and no step may open anything over it.
      if (!app.api.isAuthenticated()) return;
      tellOfFailure(action.id, error);
      if (button.stopOnError) return;
    }
  }
  if (!hasFailed) run.finish();
}

/** Whoever expects a second letter has to know that this tap only does what a failure has left. */
function tellOfDone(steps: ButtonStep[]): void {
  if (!steps.length) return;
  app.alert.show('button_rest', {
    messages: app.lang.get('LBL_MOBILE_BUTTON_REST'),
    list: compact(map(steps, 'text')),
    autoClose: true,
    autoCloseDelay: READING_TIME,
    readingTime: READING_TIME,
    preventDismissAll: true,
  });
}

function isAllowed({ actionType, properties }: ButtonAction, model: TarvoBean): boolean {
  return RIGHTS[actionType]?.(properties, model) ?? true;
}

/** Whether a step only opens something, where the user does the rest. If they try again, they need it again. */
function opensOnly({ actionType, properties }: ButtonAction): boolean {
  if (actionType === 'create-record') return !isTrue(properties.autoCreate);
  if (actionType === 'update-record') return !isTrue(properties.autoSave);
  return [NOT_SUPPORTED, 'open-url', 'compose-email'].includes(actionType);
}

/** The server's version that the user sees. In a form, the record also has what they have entered. */
function getSeen({ model, view }: ButtonTarget): Attributes {
  return { ...model.attributes, ...getEditForm(view)?._modelBackup };
}

/** A step that rejects without an error has already told the user. */
function tellOfFailure(id: string, error: unknown): void {
  // The error service reports failed requests to the user.
  if (!error || error instanceof HttpError) return;
  if (!(error instanceof ActionFailure)) logError(error);
  const { title, message }: { title?: string; message: string } =
    error instanceof Error ? error : { message: String(error) };
  app.alert.show(`error_${id}`, {
    level: 'error',
    title,
    messages: message.split('\n').map((line) => line.trim()),
    autoClose: true,
    preventDismissAll: true,
  });
}
