/*
 * Defines the inbox of process steps that wait for a user, with a list, a dashlet and the texts
 * around the actions on a step. Nearly all fields are read-only, as the records are shown here and
 * not edited. The dashlet splits the tasks into two tabs by cas_assignment_method, static and
 * selfservice, and each tab puts the earliest due date first. The tab labels are keys, so they
 * must also be among the labels of the module.
 */
import type { ModuleDefinition, SampleField } from '../module-definition.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';
import { recordView } from './views.ts';

/**
 * Makes a read-only field from a type and a label. It is also the fallback for id, in case the
 * shared record fields have none. The name field is written out instead, but is read-only too.
 */
const field = (type: string, label: SampleField['label']): SampleField => ({ type, label, readonly: true });

/** A tab with the tasks that were assigned by the same method. */
const inboxTab = (label: string, method: string) => ({
  module: 'zulo_Inbox',
  label,
  filters: { cas_assignment_method: { $in: [method] } },
  filter_applied_to: 'in_time',
  order_by: 'cas_due_date:asc',
});

/** The open steps of business processes: each record is a task for a user. */
export const processInbox: ModuleDefinition = {
  name: 'zulo_Inbox',
  ...moduleNames.zulo_Inbox,
  fields: {
    id: recordFields.id ?? field('id', texts('ID')),
    date_entered: field('datetimecombo', texts('Created', 'Erstellt')),
    date_modified: field('datetimecombo', texts('Last changed', 'Geändert am')),
    name: { type: 'name', label: texts('Record', 'Datensatz'), readonly: true },
    pro_title: field('varchar', texts('Process', 'Prozess')),
    task_name: field('varchar', texts('Step', 'Schritt')),
    cas_id: field('int', texts('Process number', 'Prozessnummer')),
    cas_index: field('int', texts('Step number', 'Schrittnummer')),
    cas_due_date: field('datetimecombo', texts('Due', 'Fällig')),
    cas_assignment_method: field('varchar', texts('Given out', 'Vergabe')),
    cas_korvel_module: field('varchar', texts('Module', 'Modul')),
    cas_korvel_object_id: field('id', texts('Record', 'Datensatz')),
    cas_flow_status: field('varchar', texts('Status')),
    id2: field('id', texts('Entry', 'Eintrag')),
    is_a_person: field('bool', texts('Is a person', 'Ist eine Person')),
    full_name: field('varchar', texts('Name')),
    in_time: field('bool', texts('In time', 'Rechtzeitig')),
    assigned_user_id: field('id', texts('Assigned to', 'Zuständig')),
  },
  views: {
    list: recordView('name', 'cas_id', 'cas_due_date', 'date_entered'),
    'dashlet-inbox': {
      ...recordView('name', 'pro_title', 'cas_due_date', 'date_entered'),
      tabs: [
        inboxTab('LBL_ZULO_MY_PROCESSES', 'static'),
        inboxTab('LBL_ZULO_SELF_SERVICE_PROCESSES', 'selfservice'),
      ],
    },
  },
  subpanels: [],
  labels: {
    LBL_PA_PROCESS_CLOSED: texts(
      'The process you are trying to view is closed.',
      'Dieser Prozess ist schon abgeschlossen.',
    ),
    LBL_PA_PROCESS_UNAVAILABLE: texts(
      'The process you are trying view is not available at this moment.',
      'Dieser Prozess ist gerade nicht verfügbar.',
    ),
    ...question('APPROVE', 'APPROVED', 'approve', 'approved', 'freigeben', 'freigegeben'),
    ...question('REJECT', 'REJECTED', 'reject', 'rejected', 'ablehnen', 'abgelehnt'),
    ...question('ROUTE', 'ROUTED', 'route', 'routed', 'weiterleiten', 'weitergeleitet'),
    ...question('CLAIM', 'CLAIMED', 'claim', 'claimed', 'übernehmen', 'übernommen'),
    LBL_ZULO_MY_PROCESSES: texts('My Processes', 'Meine Prozesse'),
    LBL_ZULO_SELF_SERVICE_PROCESSES: texts('Self Service Processes', 'Offene Prozesse'),
    LBL_ZULO_LABEL_CURRENT: texts('Current', 'Aktuell'),
    LBL_ZULO_LABEL_OVERDUE: texts('Overdue', 'Überfällig'),
    LBL_ZULO_LABEL_PROCESS: texts('Process', 'Prozess'),
    LBL_ZULO_DUE: texts('Due', 'Fällig'),
    LBL_ZULO_DUE_ON: texts('Due on', 'Fällig am'),
  },
  settings: serviceSettings('coral', 'qicon-sync-lg'),
  tab: false,
  visible: true,
};

/** The question before an action on a task, and the message after it. */
function question(key: string, doneKey: string, verb: string, done: string, verbDe: string, doneDe: string) {
  // The definition above calls this while the module loads, before this point is reached. That
  // works because function declarations are hoisted; an arrow function in a const would throw
  // there. The two keys take different forms of the word: CLAIM and CLAIMED give
  // LBL_PA_PROCESS_CLAIM_QUESTION and LBL_PA_PROCESS_CLAIMED_SUCCESS. The result is spread into
  // the labels, so each call needs its own pair of keys, or a later pair would replace an earlier
  // one.
  return {
    [`LBL_PA_PROCESS_${key}_QUESTION`]: texts(
      `Are you sure you want to ${verb} this process?`,
      `Möchten Sie diesen Prozess wirklich ${verbDe}?`,
    ),
    [`LBL_PA_PROCESS_${doneKey}_SUCCESS`]: texts(
      `Process has been ${done} successfully`,
      `Der Prozess wurde ${doneDe}`,
    ),
  };
}
