import { compact, difference, omit, unionBy } from 'lodash-es';
import { takeFailureText } from '../../app/errors/take-failure-text';
import { PerUser } from '../../app/stores/per-user';
import { checkConnection } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { toViewField } from '../../framework/components/panel-fields';
import { lookUp } from '../../framework/metadata/look-up';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { flattenViewFields, listConditionalFields } from '../../framework/metadata/view-field-maps';
import type { Attributes } from '../../framework/records/model';
import type { Endpoint } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { findUnsentRecord } from '../../offline/check-sent';
import { isUnclear } from '../../offline/requests/failures';

/** The module of all tasks that processes have for the user. */
export const INBOX = 'zulo_Inbox';

/** A business process that waits for the user, based on the server's response. */
export interface ProcessCase {
  flowId: string;
  inboxId: string;
  process: string;
  /** The current step of the process. */
  activity: string;
  /** "FORM" when the step waits for the user. */
  status: string;
  /** When the step is due, if it has a deadline. */
  dueDate?: string;
  isOverdue: boolean;
  /** The record of the process. */
  module: string;
  recordId: string;
  /** Fields that the step requires ... */
  required: string[];
  /** ... and fields that it doesn't allow to change. */
  readonly: string[];
  /** A user has to claim the step first. Until then the record is read-only. */
  reclaim: boolean;
  actions: ProcessAction[];
  /** Values that the server expects back with an action. */
  engineKeys: Attributes;
}

/** A decision that the user can make. */
export interface ProcessAction {
  name: 'Approve' | 'Reject' | 'Route' | 'Claim';
  label: string;
  /** Labels of the confirmation dialog, and of the message afterwards. */
  confirm: string;
  success: string;
  /** The button is highlighted. */
  isPrimary: boolean;
}

/** The actions by the event of their button. */
const ACTIONS: Record<string, Omit<ProcessAction, 'label'>> = {
  'case:approve': {
    name: 'Approve',
    confirm: 'LBL_PA_PROCESS_APPROVE_QUESTION',
    success: 'LBL_PA_PROCESS_APPROVED_SUCCESS',
    isPrimary: true,
  },
  'case:reject': {
    name: 'Reject',
    confirm: 'LBL_PA_PROCESS_REJECT_QUESTION',
    success: 'LBL_PA_PROCESS_REJECTED_SUCCESS',
    isPrimary: false,
  },
  'case:route': {
    name: 'Route',
    confirm: 'LBL_PA_PROCESS_ROUTE_QUESTION',
    success: 'LBL_PA_PROCESS_ROUTED_SUCCESS',
    isPrimary: true,
  },
  'case:claim': {
    name: 'Claim',
    confirm: 'LBL_PA_PROCESS_CLAIM_QUESTION',
    success: 'LBL_PA_PROCESS_CLAIMED_SUCCESS',
    isPrimary: true,
  },
};

/** Reads the server's response. Skips buttons that the app doesn't know. */
export function readCase(answer: unknown): ProcessCase {
  const { flowId, inboxId, taskContinue, required, readonly, reclaim, buttons, ...rest } = membersOf(answer);
  const { process, activity, time } = membersOf(rest.title);
  const { expected_time, expected_time_warning } = membersOf(time);
  const flow = membersOf(rest.flow);
  const { cas_korvel_module: module, cas_korvel_object_id: recordId } = flow;
  return {
    flowId: toText(flowId),
    inboxId: toText(inboxId),
    process: toText(process),
    activity: toText(activity),
    status: toText(flow.cas_flow_status).toUpperCase(),
    dueDate: expected_time ? toText(flow.cas_due_date) : undefined,
    isOverdue: Boolean(expected_time_warning),
    module: toText(module),
    recordId: toText(recordId),
    required: toNames(required),
    readonly: toNames(readonly),
    reclaim: Boolean(reclaim),
    actions: Array.isArray(buttons) ? buttons.flatMap(readButton) : [],
    engineKeys: {
      idFlow: flowId,
      idInbox: inboxId,
      taskName: activity,
      cas_id: flow.cas_id,
      cas_index: flow.cas_index,
      moduleName: module,
      beanId: recordId,
      taskContinue,
    },
  };
}

function readButton(button: unknown): ProcessAction[] {
  const { event, label } = membersOf(button);
  const action = lookUp(ACTIONS, toText(event));
  return action ? [{ ...action, label: toText(label) }] : [];
}

const toText = (value: unknown) => String(value ?? '');

const toNames = (value: unknown) => (Array.isArray(value) ? value.map(toText) : []);

/** Builds the request for an action. Values of the record can't override the server's keys. */
export function describeAction(
  { engineKeys }: ProcessCase,
  { name }: ProcessAction,
  values: Attributes = {},
): Attributes {
  const { taskContinue, ...keys } = engineKeys;
  const goesOn = name === 'Route' && taskContinue;
  return { ...values, ...keys, frm_action: name, ...(goesOn ? { taskContinue: true } : {}) };
}

/** Processes exist only on the server. */
export const hasConnection = (): boolean => checkConnection('process-action');

/**
 * Decisions that the server may have carried out without saying so. If an answer gets lost, a connection can also send the
 * request again by itself, and the server refuses that one.
 */
const unconfirmed = new PerUser<ProcessAction>();

type CasePlace = Pick<ProcessCase, 'inboxId' | 'flowId'>;

const getPlace = ({ inboxId, flowId }: CasePlace) => [app.user.get('id'), `${inboxId} ${flowId}`] as const;

/**
 * Asks the user to confirm an action. The decision is about the server's version of the record, while the other screens show it
 * with changes that wait on the phone, or that the server has refused.
 */
export async function confirmAction(
  { module, recordId: id }: ProcessCase,
  { name: action, confirm, label }: ProcessAction,
): Promise<boolean> {
  if (!hasConnection()) return false;
  const name = action === 'Claim' ? undefined : await findUnsentRecord({ module, id });
  const warning = name && app.lang.get('LBL_MOBILE_DECISION_WITHOUT_CHANGES', undefined, { name });
  const text = compact([warning, app.lang.get(confirm, INBOX)]).join('\n\n');
  return app.dialogs.showConfirm(text, { action: label });
}

/**
 * Sends the user's decision to the server, with the new values of the record. If the server reports a conflict, the
 * caller tells the user.
 */
export async function runAction(
  processCase: ProcessCase,
  action: ProcessAction,
  values?: Attributes,
): Promise<void> {
  const url = app.api.buildURL(INBOX, action.name === 'Claim' ? 'engine_claim' : 'engine_route');
  const body = describeAction(processCase, action, values);
  const request = app.data.createBean(INBOX);
  request.syncLabels = { finished: { create: getSuccessText(action) } };
  try {
    await request.saveAsync(null, {
      handlesConflicts: true,
      endpoint: (_method, _record, { apiOptions }, callbacks) =>
        app.api.call('update', url, body, callbacks, { ...apiOptions, ignoresAnswer: true }),
    });
    unconfirmed.take(...getPlace(processCase));
  } catch (error) {
    const mayBeDone = error instanceof HttpError && (error.isConflict || isUnclear(error));
    if (mayBeDone) unconfirmed.keep(...getPlace(processCase), action);
    throw error;
  } finally {
    // The process may have continued anyway.
    app.controller.layoutManager.noteChange({ module: INBOX });
    renewRecord(processCase);
  }
}

/**
 * The server saves the record with the decision, and the process can change it, too. Without a connection, the user would otherwise
 * see the record as it was before, and edit that.
 */
function renewRecord({ module, recordId: id }: ProcessCase): void {
  app.offline?.layers?.pull.readAgain(module, id);
  app.controller.layoutManager.noteChange({ module, record: { id } });
}

/** Asks the server whether the process still waits for the user. If it doesn't, tells them why. */
export async function isWaiting({ inboxId, flowId }: CasePlace): Promise<boolean> {
  const process = app.data.createBean(INBOX, { id: inboxId });
  await process.fetchAsync({ view: 'detail', endpoint: readFrom('case', inboxId, flowId) });
  const { status } = readCase(process.get('case'));
  if (status !== 'FORM') tellOfStatus(status, { inboxId, flowId });
  return status === 'FORM';
}

/** Tells the user why there is nothing to decide. The server doesn't say who has decided. */
export function tellOfStatus(status: string, place: CasePlace): void {
  if (!status) return;
  const label = status === 'CLOSED' ? 'LBL_PA_PROCESS_CLOSED' : 'LBL_PA_PROCESS_UNAVAILABLE';
  const own = unconfirmed.take(...getPlace(place));
  const hint = own && app.lang.get('LBL_MOBILE_DECISION_UNCONFIRMED', undefined, { action: own.label });
  const messages = compact([app.lang.get(label, INBOX), hint]).join(' ');
  app.alert.show('zulo_alert', { level: 'info', messages, autoClose: true });
}

/** The server hides a process that the user could see before: only whoever has taken it sees it now. */
export function tellOfTaken(): void {
  takeFailureText();
  const messages = app.lang.get('LBL_MOBILE_PROCESS_TAKEN');
  app.alert.show('zulo_alert', { level: 'info', messages, autoClose: true });
}

export function getSuccessText({ success }: ProcessAction): string {
  return app.lang.get(success, INBOX);
}

/** Creates the record of a process. The server sends it to the user who has the task. */
export function createCaseRecord({ module, recordId, readonly, required }: ProcessCase): TarvoBean {
  const record = app.data.createBean(module, { id: recordId });
  // What the process requires can be entered in any case.
  record.lockedFields = difference(readonly, required);
  return record.setOption({ endpoint: readFrom('caseRecord', module, recordId) });
}

/**
 * The fields of the record's form, which can depend on its dropdown values. What the process requires is on it in any
 * case, even if only the form for another value has it.
 */
export function listFormFields(
  { module, required }: ProcessCase,
  usual: ViewField[],
  conditional: ViewField[] | null,
): ViewField[] {
  const others = listConditionalFields(app.metadata.getDropdownViews(module, 'edit')).map(toViewField);
  // A field can be a group, such as the lines of an address.
  const demanded = [...usual, ...others].filter((field) =>
    Object.keys(flattenViewFields([field])).some((name) => required.includes(name)),
  );
  return unionBy(conditional ?? usual, demanded, 'name');
}

/** Returns an endpoint that loads a record from an address of the inbox. */
export function readFrom(...path: string[]): Endpoint {
  const action = path.map(encodeURIComponent).join('/');
  return (_method, _record, { params, apiOptions }, callbacks) => {
    const url = app.api.buildURL(INBOX, action, null, omit(params, ['skipOfflineRead', 'isServerFirst']));
    return app.api.call('read', url, undefined, callbacks, apiOptions);
  };
}
