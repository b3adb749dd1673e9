/*
 * Puts together the Meetings module from the appointment parts that activities.ts provides and a
 * few fields of its own, such as the place and the video link. Fields, labels and the input for
 * the times come from there, so a change to those parts reaches this module too.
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
 * The part that the detail and edit views have in common. The times stay outside, because detail
 * lists start and end as separate fields and edit uses the combined appointmentTimes.
 */
const particulars = [
  'location',
  'join_url',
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
 * The subpanels "users" and "notes" carry the same names as the link fields declared here, so
 * rename them together. The list is sorted by start, latest first.
 */
export const meetings: ModuleDefinition = {
  name: 'Meetings',
  ...moduleNames.Meetings,
  fields: {
    ...recordFields,
    ...nameField(texts('Subject', 'Betreff')),
    ...appointmentFields,
    location: { type: 'varchar', label: texts('Place', 'Ort'), len: 150 },
    join_url: { type: 'url', label: texts('Video link', 'Videolink'), len: 600 },
    ...parentFields(),
    ...descriptionField,
    ...ownershipFields,
    ...subjectLinks('meetings'),
    users: linkField('Users', 'user_meetings'),
    notes: linkField('Notes', 'meeting_notes'),
  },
  views: {
    list: listView(
      ['name', 'date_start', 'parent_name', 'location', 'status'],
      ['date_end', 'assigned_user_name', 'date_modified', 'date_entered'],
      'date_start:desc',
    ),
    detail: recordView('name', 'date_start', 'date_end', 'invitees', ...particulars, ...history),
    edit: recordView('name', appointmentTimes, ...particulars),
  },
  subpanels: ['contacts', 'leads', 'users', 'notes'],
  filters: moduleFilters({
    search: ['name'],
    fields: ['name', 'date_start', 'status', 'location', 'parent_name'],
    ready: [
      {
        id: 'my_scheduled_meetings',
        name: 'LBL_MY_SCHEDULED_MEETINGS',
        filter_definition: [{ $owner: '' }, { status: 'Planned' }],
      },
    ],
  }),
  labels: {
    ...appointmentLabels,
    LBL_MY_SCHEDULED_MEETINGS: texts('My planned meetings', 'Meine geplanten Termine'),
  },
  settings: recordSettings('pink', 'qicon-meetings-lg'),
};
