/*
 * Keeps the two ends of the relationships between records and their activities in step, and
 * supplies the fields that activities share. A relationship's name is built from a subject's
 * prefix and an activity's key, by `activityLinks` for the record's side and by `subjectLinks` for
 * the activity's side. Both read the same two tables, so a new row in `subjects` changes what
 * `subjectLinks` returns and which prefixes `activityLinks` accepts.
 */
import type { SampleField } from '../module-definition.ts';
import { type ModuleName, moduleNames } from './module-names.ts';
import { type Fields, linkField } from './shared-fields.ts';
import { texts } from './texts.ts';

/**
 * Each of these is both the name of a link field and the last part of a relationship's name, as in
 * `account_calls`.
 */
export type Activity = 'calls' | 'meetings' | 'tasks' | 'notes';

/**
 * `satisfies` makes the compiler demand a module for each activity, while `as const` keeps the
 * exact names as types.
 */
export const activityModules = {
  calls: 'Calls',
  meetings: 'Meetings',
  tasks: 'Tasks',
  notes: 'Notes',
} as const satisfies Record<Activity, ModuleName>;

/** The modules whose records have calls, meetings, tasks and notes. The relationships' names begin with `prefix`. */
export const subjects = [
  { module: 'Accounts', prefix: 'account', link: 'accounts' },
  { module: 'Contacts', prefix: 'contact', link: 'contacts' },
  { module: 'Leads', prefix: 'lead', link: 'leads' },
  { module: 'Opportunities', prefix: 'opportunity', link: 'opportunities' },
  { module: 'Cases', prefix: 'case', link: 'cases' },
] as const satisfies { module: ModuleName; prefix: string; link: string }[];

/**
 * Derived from the table, so a prefix without a row in `subjects` doesn't compile.
 */
export type SubjectPrefix = (typeof subjects)[number]['prefix'];

/** Links from a record to its past and planned activities. */
export function activityLinks(prefix: SubjectPrefix): Fields {
  // For 'account', the key `calls` gets a link to Calls through `account_calls`, and so on for the
  // other three.
  return Object.fromEntries(
    Object.entries(activityModules).map(([link, module]) => [link, linkField(module, `${prefix}_${link}`)]),
  );
}

/** Links from an activity to its records. */
export function subjectLinks(activity: Activity): Fields {
  // For 'calls', the key `accounts` gets a link to Accounts through `account_calls`, the same name
  // that `activityLinks('account')` gives the other end. A change to the pattern has to be made in
  // both functions.
  return Object.fromEntries(
    subjects.map(({ module, prefix, link }) => [link, linkField(module, `${prefix}_${activity}`)]),
  );
}

const about = texts('About', 'Bezug');

/** The record that an activity is about. The list `options` has the possible modules. */
export function parentFields(options = 'parent_type_display'): Fields {
  // The three belong together: `type_name` and `id_name` refer to the other two by key, so
  // renaming one of those means changing the reference too. `options` goes to both the name and
  // the type, so that they offer the same modules.
  return {
    parent_name: { type: 'parent', label: about, options, type_name: 'parent_type', id_name: 'parent_id' },
    parent_type: { type: 'parent_type', label: about, options },
    parent_id: { type: 'id', label: about },
  };
}

/**
 * `more` is spread last, so it can add a default, as in `{ default: 30 }` for the minutes, and
 * would also replace the type or label.
 */
const whole = (label: SampleField['label'], more: Partial<SampleField> = {}): SampleField => ({
  type: 'int',
  label,
  ...more,
});

/** When a call or meeting takes place, how it repeats, who is invited, and when they are reminded. */
export const appointmentFields: Fields = {
  date_start: {
    type: 'datetimecombo',
    label: texts('Starts', 'Beginn'),
    required: true,
    display_default: 'now',
  },
  date_end: {
    type: 'datetimecombo',
    label: texts('Ends', 'Ende'),
    required: true,
    validation: { type: 'isafter', compareto: 'date_start' },
  },
  duration_hours: whole(texts('Hours', 'Stunden'), { default: 0 }),
  duration_minutes: whole(texts('Minutes', 'Minuten'), { default: 30 }),
  status: { type: 'enum', label: texts('Status'), options: 'appointment_status_dom', default: 'Planned' },
  reminder_time: {
    type: 'enum',
    label: texts('Remind me', 'Erinnerung'),
    options: 'reminder_time_options',
    default: 900,
  },
  email_reminder_time: {
    type: 'enum',
    label: texts('Remind guests by email', 'Erinnerung per E-Mail'),
    options: 'reminder_time_options',
    default: -1,
  },
  send_invites: { type: 'bool', label: texts('Send invitations', 'Einladungen senden'), source: 'non-db' },
  invitees: {
    type: 'collection',
    label: texts('Guests', 'Teilnehmer'),
    links: ['users', 'contacts', 'leads'],
    order_by: 'name:asc',
    source: 'non-db',
  },
  repeat_type: { type: 'enum', label: texts('Repeats', 'Wiederholung'), options: 'repeat_type_dom' },
  repeat_interval: whole(texts('Every', 'Alle'), { default: 1 }),
  repeat_selector: {
    type: 'enum',
    label: texts('On which day', 'An welchem Tag'),
    options: 'repeat_selector_dom',
    default: 'None',
  },
  repeat_days: { type: 'varchar', label: texts('Days of the month', 'Tage im Monat'), len: 128 },
  repeat_ordinal: { type: 'enum', label: texts('Which one', 'Der wievielte'), options: 'repeat_ordinal_dom' },
  repeat_unit: { type: 'enum', label: texts('Day', 'Tag'), options: 'repeat_unit_dom' },
  repeat_dow: { type: 'varchar', label: texts('Weekdays', 'Wochentage'), len: 7 },
  repeat_until: { type: 'date', label: texts('Until', 'Bis') },
  repeat_count: whole(texts('Times', 'Anzahl')),
  repeat_parent_id: { type: 'id', label: moduleNames.Meetings.singular, readonly: true },
};

/** The start and end of an appointment, one below the other. */
export const appointmentTimes = {
  name: 'date',
  type: 'fieldset',
  label: 'LBL_DATE_AND_TIME',
  fields: ['date_start', 'date_end'],
};

/**
 * `appointmentTimes` refers to this key as a string, so a module that uses that fieldset needs
 * these labels as well.
 */
export const appointmentLabels = {
  LBL_DATE_AND_TIME: texts('Date and time', 'Datum und Uhrzeit'),
};
