/*
 * Defines the tasks module: fields, views, filters and labels. A task can point to a parent record
 * and, separately, to a contact, whose id is in `contact_id`, the key that the contact's
 * relationship to tasks uses. Notes are reached the other way round, through `task_notes`, where
 * the note stores the task's id.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import { parentFields, subjectLinks } from './activities.ts';
import { moduleFilters } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { recordSettings } from './settings.ts';
import {
  descriptionField,
  linkField,
  nameField,
  ownershipFields,
  recordFields,
  relatedRecord,
} from './shared-fields.ts';
import { texts } from './texts.ts';
import { history, listView, recordView } from './views.ts';

/**
 * Both record views use this order; only the detail view adds `history`.
 */
const profile = [
  'name',
  'date_due',
  'status',
  'priority',
  'parent_name',
  'contact_name',
  'description',
  'date_start',
  'assigned_user_name',
  'tag',
  'team_name',
];

/**
 * Lists the finished states instead of the open ones, so a status added to `task_status_dom`
 * counts as open until it is named here.
 */
const open = { status: { $not_in: ['Completed', 'Deferred'] } };

/**
 * The entry in `subpanels` is the name of the link field `notes`, so the two must change together.
 * The ready filters take their captions from `labels` by key. Both include `open`, so a task that
 * is due today but already completed doesn't appear under `due_today`.
 */
export const tasks: ModuleDefinition = {
  name: 'Tasks',
  ...moduleNames.Tasks,
  fields: {
    ...recordFields,
    ...nameField(texts('Subject', 'Betreff')),
    date_due: { type: 'datetimecombo', label: texts('Due', 'Fällig') },
    date_start: { type: 'datetimecombo', label: texts('Starts', 'Beginn') },
    status: { type: 'enum', label: texts('Status'), options: 'task_status_dom', default: 'Not Started' },
    priority: {
      type: 'enum',
      label: texts('Priority', 'Priorität'),
      options: 'task_priority_dom',
      default: 'Medium',
    },
    ...parentFields(),
    ...relatedRecord('contact', 'Contacts', moduleNames.Contacts.singular, { link: 'contacts' }),
    ...descriptionField,
    ...ownershipFields,
    ...subjectLinks('tasks'),
    notes: linkField('Notes', 'task_notes'),
  },
  views: {
    list: listView(
      ['name', 'date_due', 'parent_name', 'contact_name', 'status'],
      ['priority', 'assigned_user_name', 'date_modified', 'date_entered'],
      'date_due:desc',
    ),
    detail: recordView(...profile, ...history),
    edit: recordView(...profile),
  },
  subpanels: ['notes'],
  filters: moduleFilters({
    search: ['name'],
    fields: ['name', 'date_due', 'status', 'priority', 'parent_name', 'contact_name'],
    ready: [
      { id: 'my_open_tasks', name: 'LBL_FILTER_MY_OPEN', filter_definition: [{ $owner: '' }, open] },
      {
        id: 'due_today',
        name: 'LBL_FILTER_DUE_TODAY',
        filter_definition: [open, { date_due: { $dateRange: 'today' } }],
      },
    ],
  }),
  labels: {
    LBL_FILTER_MY_OPEN: texts('My open tasks', 'Meine offenen Aufgaben'),
    LBL_FILTER_DUE_TODAY: texts('Due today', 'Heute fällig'),
  },
  settings: recordSettings('pacific', 'qicon-task-lg'),
};
