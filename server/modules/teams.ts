import type { ModuleDefinition } from '../module-definition.ts';
import { searchOnly } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { descriptionField, linkField, recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';
import { listView, recordView } from './views.ts';

/** The teams of records for which nobody has chosen any. */
export const everybody = [{ id: '1', name: 'Global', name_2: '', primary: true, selected: false }];

/** Groups of users. A record is visible to the teams that it belongs to. */
export const teams: ModuleDefinition = {
  name: 'Teams',
  ...moduleNames.Teams,
  fields: {
    ...recordFields,
    name: { type: 'name', label: texts('Name'), len: 128, required: true },
    name_2: { type: 'varchar', label: texts('Second name', 'Zweiter Name'), len: 128 },
    ...descriptionField,
    users: linkField('Users', 'team_members'),
  },
  views: {
    list: listView(['name', 'date_modified', 'description'], [], 'name:asc'),
    detail: recordView('name', 'description'),
    edit: recordView('name', 'description'),
  },
  subpanels: ['users'],
  filters: searchOnly(['name']),
  settings: serviceSettings('army', 'qicon-user-group-lg'),
  tab: false,
};
