/*
 * Lets users work through the tasks of a process: list them, open one, claim it and finish it. A
 * task is open while its cas_flow_status is FORM. A self-service task has to be claimed before it
 * can be finished, which assigns it to the user. Finishing saves the changed values in the record
 * that the task is about, and then closes the task. Reading, claiming and finishing all go through
 * findTask, which refuses tasks that are neither the user's own nor self-service.
 */
import { omit } from 'lodash-es';
import { isLate } from '../crm/field-readers.ts';
import { planSave } from '../crm/record-save.ts';
import type { StoredRecord } from '../crm/record-store.ts';
import { languageOf } from '../crm/report-groups.ts';
import { ApiError } from '../http/api-error.ts';
import { bodyMembers } from '../http/api-request.ts';
import type { QueryValue } from '../http/query-string.ts';
import type { Texts } from '../module-definition.ts';
import { texts } from '../modules/texts.ts';
import type { Call } from './call.ts';
import { listRecords } from './records.ts';

const SELF_SERVICE = 'selfservice';

/** The actions for a task, by the kind of step. */
const BUTTONS: Record<string, { event: string; label: Texts }[]> = {
  claim: [{ event: 'case:claim', label: texts('Claim', 'Übernehmen') }],
  approve: [
    { event: 'case:approve', label: texts('Approve', 'Freigeben') },
    { event: 'case:reject', label: texts('Reject', 'Ablehnen') },
  ],
  route: [{ event: 'case:route', label: texts('Route', 'Weiterleiten') }],
};

/** The members of an action request that aren't values of the record. */
const ENGINE_KEYS = [
  'frm_action',
  'idFlow',
  'idInbox',
  'taskName',
  'cas_id',
  'cas_index',
  'moduleName',
  'beanId',
  'taskContinue',
];

/** The tasks that are assigned to the user, and those that any user may take over. */
export function listTasks(call: Call) {
  const { query } = call.request;
  const own: QueryValue = {
    $or: [{ assigned_user_id: call.user.id }, { cas_assignment_method: SELF_SERVICE }],
  };
  // The conditions are added to the client's own filter, which may be absent, one clause or a
  // list.
  const filter = [...[query.filter ?? []].flat(), { cas_flow_status: 'FORM' }, own];
  // listRecords gets a copy of the call that names the inbox as its module, so the original call
  // stays as it was.
  const names = { ...call.names, module: 'zulo_Inbox' };
  return listRecords({ ...call, names, request: { ...call.request, query: { ...query, filter } } });
}

/** All data of one task: the process, its record, and the possible actions. */
export function readTask(call: Call) {
  const task = findTask(call, call.names.id);
  const isOpen = task.cas_assignment_method === SELF_SERVICE;
  const { cas_due_date } = task;
  // An unclaimed task offers nothing but the claim, even if its step is an approval. The buttons
  // of the step appear once it is claimed, and an unknown kind of step has none.
  const buttons = BUTTONS[isOpen ? 'claim' : String(task.waits_for)] ?? [];
  const language = languageOf({ ...call, module: 'zulo_Inbox' });
  return {
    case: {
      flowId: task.id,
      inboxId: task.id2,
      taskContinue: task.waits_for === 'route',
      required: task.required ?? [],
      readonly: task.read_only ?? [],
      reclaim: isOpen,
      buttons: buttons.map(({ event, label }) => ({ event, label: label[language] })),
      title: {
        process: task.pro_title,
        activity: task.task_name,
        time: cas_due_date ? { expected_time: cas_due_date, expected_time_warning: isLate(task) } : {},
      },
      flow: {
        cas_flow_status: task.cas_flow_status,
        cas_id: task.cas_id,
        cas_index: task.cas_index,
        cas_korvel_module: task.cas_korvel_module,
        cas_korvel_object_id: task.cas_korvel_object_id,
        cas_due_date,
      },
    },
  };
}

export function claimTask(call: Call) {
  const task = findOpenTask(call);
  if (task.cas_assignment_method !== SELF_SERVICE)
    throw new ApiError('edit_conflict', 'Somebody has taken this task');
  // From here on the task belongs to this user: finishTask accepts them, and findTask refuses
  // everybody else.
  Object.assign(task, { cas_assignment_method: 'static', assigned_user_id: call.user.id });
  call.crm.records.touch(task);
  return { success: true };
}

/** Finishes a task, with the changed values of the record. */
export function finishTask(call: Call) {
  const { crm, user, request } = call;
  const task = findOpenTask(call);
  const module = String(task.cas_korvel_module);
  // What remains are values of the record. A body with just frm_action and idFlow leaves none, and
  // the record isn't saved.
  const values = omit(bodyMembers(request.body), ENGINE_KEYS, 'id');
  // findTask lets any user through to a self-service task, so this is the check that stops one who
  // hasn't claimed it.
  if (task.assigned_user_id !== user.id)
    throw new ApiError('not_authorized', 'This task waits for somebody else');
  if (Object.keys(values).length > 0) {
    // Runs before the task is closed, so that an error while saving leaves the task open for
    // another try.
    planSave({ crm, user, module }, crm.records.get(module, task.cas_korvel_object_id), values)();
  }
  task.cas_flow_status = 'CLOSED';
  crm.records.touch(task);
  return { success: true };
}

function findOpenTask(call: Call): StoredRecord {
  // Actions name their task in the body, whereas readTask takes the ID from the path.
  const task = findTask(call, bodyMembers(call.request.body).idFlow);
  if (task.cas_flow_status === 'FORM') return task;
  throw new ApiError('edit_conflict', 'This task is finished already');
}

function findTask({ crm, user }: Call, id: unknown): StoredRecord {
  const task = crm.records.get('zulo_Inbox', id);
  // Either condition is enough: a self-service task is visible to every user, whoever it is
  // assigned to.
  const isForUser = task.assigned_user_id === user.id || task.cas_assignment_method === SELF_SERVICE;
  if (!isForUser) throw new ApiError('not_authorized', 'This task waits for somebody else');
  return task;
}
