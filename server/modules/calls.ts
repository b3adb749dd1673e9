/*
 * Describes the Calls module as one constant object that holds its fields, screens, subpanels,
 * filters, labels and settings. Much of it is spread in from shared pieces, so the order inside
 * `fields` matters: a later entry replaces an earlier one with the same key. The screens refer to
 * fields by name, and the ready filter refers to its title by label key.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import {
  appointmentFields,
  appointmentLabels,
  appointmentTimes,
  parentFields,
  subjectLinks,
} from './activities.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { recordSettings } from './settings.ts';
import { descriptionField, linkField, nameField, ownershipFields, recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';
import { history, listView, recordView } from './views.ts';

/**
 * The detail and edit screens both end with these names, so a change here reaches both. Times stay
 * out because the detail screen lists start, end and invitees singly, while the edit screen takes
 * `appointmentTimes`.
 */
const particulars = [
  'direction',
  'parent_name',
  'status',
  'description',
  'reminder_time',
  'email_reminder_time',
  'assigned_user_name',
  'tag',
  'team_name',
];

/**
 * `LBL_MY_SCHEDULED_CALLS` has to keep the same spelling in the ready filter and in `labels`,
 * which gives it its text.
 */
export const calls: ModuleDefinition = {
  name: 'Calls',
  ...moduleNames.Calls,
  fields: {
    ...recordFields,
    ...nameField(texts('Subject', 'Betreff')),
    ...appointmentFields,
    direction: {
      type: 'enum',
      label: texts('Direction', 'Richtung'),
      options: 'call_direction_dom',
      default: 'Outbound',
    },
    ...parentFields(),
    ...descriptionField,
    ...ownershipFields,
    ...subjectLinks('calls'),
    users: linkField('Users', 'user_calls'),
    notes: linkField('Notes', 'call_notes'),
  },
  views: {
    list: listView(
      ['name', 'date_start', 'parent_name', 'direction', 'status'],
      ['date_end', 'assigned_user_name', 'date_modified', 'date_entered'],
      'date_start:desc',
    ),
    detail: recordView('name', 'date_start', 'date_end', 'invitees', ...particulars, ...history),
    edit: recordView('name', appointmentTimes, ...particulars),
  },
  subpanels: ['contacts', 'leads', 'users', 'notes'],
  filters: moduleFilters({
    search: ['name'],
    fields: ['name', 'date_start', 'status', 'direction', 'parent_name'],
    ready: [
      {
        id: 'my_scheduled_calls',
        name: 'LBL_MY_SCHEDULED_CALLS',
        filter_definition: [{ $owner: '' }, { status: 'Planned' }],
      },
    ],
  }),
  labels: {
    ...appointmentLabels,
    LBL_RELATED_RECORD_DEFAULT_NAME: texts('Call with {0}', 'Anruf: {0}'),
    LBL_MY_SCHEDULED_CALLS: texts('My planned calls', 'Meine geplanten Anrufe'),
  },
  settings: recordSettings('yellow', 'qicon-phone-lg'),
};
