/*
 * Describes the Cases module: its fields, screens, filters, the rules that react while a case is
 * edited, and its settings. Lists of field names are put together first and then used twice, for
 * the ordinary screens under `views` and for the screens of closed cases under `dropdownViews` in
 * the settings. The status value `Closed` ties several parts together: it selects the other
 * screens, unlocks the solution and is left out by the filter for open cases. Renaming it means
 * changing each of these places.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import { caseButtons, moreCaseButtons } from './action-buttons.ts';
import { activityLinks } from './activities.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { recordSettings } from './settings.ts';
import {
  commentFields,
  descriptionField,
  linkField,
  nameField,
  ownershipFields,
  recordFields,
  relatedRecord,
} from './shared-fields.ts';
import { texts } from './texts.ts';
import { comments, history, listView, recordView } from './views.ts';

/**
 * Order of the fields on the ordinary detail and edit screens. The screens of closed cases are
 * derived from this list too, so a name added here shows up there as well, unless the filter below
 * takes it out.
 */
const profile = [
  'name',
  'account_name',
  'primary_contact_name',
  'status',
  'priority',
  'follow_up_datetime',
  'description',
  'assigned_user_name',
  'type',
  'cause',
  'source',
  'resolution',
  'visit_report',
  'tag',
  'team_name',
];

/** Solved cases show their solution first, and nobody waits for an answer any more. */
const solvedFirst = ['name', 'status', 'resolution', 'closing_note'];
/**
 * Names that already stand in front are filtered out, so that none appears twice. Of the 15 names
 * in `profile`, the filter drops `name`, `status`, `resolution` and `follow_up_datetime`, which
 * leaves 11. With the four in front the result has 15 again, and `account_name` comes fifth.
 * `closing_note` isn't in `profile`, so it gets onto the screens only through this list.
 */
const solvedProfile = [
  ...solvedFirst,
  ...profile.filter((name) => ![...solvedFirst, 'follow_up_datetime'].includes(name)),
];

/**
 * Both detail screens, the ordinary one and the one for closed cases, start with these two button
 * fields. The edit screens leave them out.
 */
const buttons = ['next_steps', 'more_steps'];
/**
 * Closes both detail screens. The number and the time of solving are read-only fields, which is
 * why they stand here and not in `profile`, which the edit screen uses too.
 */
const background = ['case_number', 'resolved_datetime', comments, ...history];

/**
 * The choices for `cause` depend on `type`: with `Fault` they are blank, `Start`, `Heat` and
 * `Noise`. A new value for `type` needs its own row in that grid to offer causes. In
 * `resolution_locked` the formula is true for every status except `Closed`, so a case with status
 * `New` has a locked solution and a closed one can be edited. `urgent_to_service` waits for
 * priority `P1`, and the default `P2` doesn't set it off. The `link` names given to
 * `relatedRecord` must match the keys `accounts` and `contacts` further down.
 */
export const cases: ModuleDefinition = {
  name: 'Cases',
  ...moduleNames.Cases,
  fields: {
    ...recordFields,
    ...nameField(texts('Subject', 'Betreff'), 255),
    case_number: {
      type: 'int',
      label: texts('Number', 'Nummer'),
      readonly: true,
      auto_increment: true,
      disable_num_format: true,
    },
    ...relatedRecord('account', 'Accounts', moduleNames.Accounts.singular, {
      link: 'accounts',
      required: true,
    }),
    ...relatedRecord('primary_contact', 'Contacts', texts('Reported by', 'Gemeldet von'), {
      link: 'contacts',
    }),
    status: { type: 'enum', label: texts('Status'), options: 'case_status_dom', default: 'New' },
    priority: {
      type: 'enum',
      label: texts('Priority', 'Priorität'),
      options: 'case_priority_dom',
      default: 'P2',
    },
    type: { type: 'enum', label: texts('About', 'Thema'), options: 'case_type_dom' },
    cause: {
      type: 'enum',
      label: texts('Cause', 'Ursache'),
      options: 'case_cause_dom',
      visibility_grid: {
        trigger: 'type',
        values: {
          Fault: ['', 'Start', 'Heat', 'Noise'],
          Delivery: ['', 'Late', 'Damaged', 'Incomplete'],
          Invoice: ['', 'Amount', 'Address'],
        },
      },
    },
    source: { type: 'enum', label: texts('Came by', 'Eingang'), options: 'contact_channel_dom' },
    follow_up_datetime: { type: 'datetimecombo', label: texts('Answer by', 'Antwort bis') },
    resolved_datetime: {
      type: 'datetimecombo',
      label: texts('Solved', 'Gelöst am'),
      readonly: true,
      duplicate_on_record_copy: 'no',
    },
    is_escalated: {
      type: 'bool',
      label: texts('Escalated', 'Eskaliert'),
      readonly: true,
      default: false,
      duplicate_on_record_copy: 'no',
    },
    visit_report: { type: 'htmleditable', label: texts('Report of the visit', 'Besuchsbericht') },
    resolution: { type: 'text', label: texts('Solution', 'Lösung') },
    closing_note: { type: 'text', label: texts('Closing note', 'Abschlussnotiz') },
    next_steps: {
      type: 'actionbutton',
      label: texts('Next steps', 'Nächste Schritte'),
      options: caseButtons,
    },
    more_steps: {
      type: 'actionbutton',
      label: texts('More steps', 'Weitere Schritte'),
      options: moreCaseButtons,
    },
    ...descriptionField,
    ...ownershipFields,
    ...commentFields('case'),
    accounts: linkField('Accounts', 'account_cases', { link_type: 'one' }),
    contacts: linkField('Contacts', 'contact_cases', { link_type: 'one' }),
    ...activityLinks('case'),
  },
  views: {
    list: listView(
      ['name', 'status', 'account_name', 'case_number', 'is_escalated'],
      [
        'priority',
        'follow_up_datetime',
        'type',
        'primary_contact_name',
        'assigned_user_name',
        'date_modified',
        'date_entered',
      ],
      'date_modified:desc',
    ),
    detail: recordView(...buttons, ...profile, ...background),
    edit: recordView(...profile),
  },
  subpanels: ['calls', 'meetings', 'tasks', 'notes'],
  filters: moduleFilters({
    search: ['name', 'case_number'],
    fields: [
      'name',
      'case_number',
      'account_name',
      'status',
      'priority',
      'type',
      'source',
      'follow_up_datetime',
    ],
    ready: [
      {
        id: 'open_cases',
        name: 'LBL_FILTER_OPEN',
        filter_definition: [{ status: { $not_in: ['Closed', 'Rejected'] } }],
      },
    ],
  }),
  labels: {
    LBL_FILTER_OPEN: texts('Open cases', 'Offene Anfragen'),
    LBL_IS_ESCALATED: texts('Escalated', 'Eskaliert'),
  },
  dependencies: [
    {
      name: 'resolution_locked',
      hooks: ['edit'],
      trigger: 'true',
      triggerFields: ['status'],
      onload: true,
      actions: [
        { action: 'ReadOnly', params: { target: 'resolution', value: 'not(equal($status, "Closed"))' } },
      ],
    },
    {
      name: 'escalated_needs_answer',
      hooks: ['edit'],
      trigger: 'true',
      triggerFields: ['is_escalated'],
      onload: true,
      actions: ['follow_up_datetime', 'closing_note'].map((target) => ({
        action: 'SetRequired',
        params: { target, value: 'equal($is_escalated, true)' },
      })),
    },
    {
      name: 'urgent_to_service',
      hooks: ['edit'],
      trigger: 'equal($priority, "P1")',
      actions: [{ action: 'AssignTo', params: { value: '"kwame"' } }],
    },
  ],
  settings: recordSettings('coral', 'qicon-case-lg', {
    activityStreamEnabled: true,
    isEscalatable: true,
    dropdownViews: {
      detail: { status: { Closed: { meta: recordView(...buttons, ...solvedProfile, ...background) } } },
      edit: { status: { Closed: { meta: recordView(...solvedProfile) } } },
    },
  }),
};
