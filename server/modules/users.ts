/*
 * Describes the user records: their fields, links to calls, meetings and teams, screens, search
 * and settings, mostly put together by imported helpers. The screens refer to fields by name only,
 * so a name in a view has to match a key that the spreads or entries in `fields` produce. Order
 * matters there: a later entry replaces an earlier one with the same key.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import { searchOnly } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { personFields, personNameFormat } from './people.ts';
import { serviceSettings } from './settings.ts';
import { addressFieldNames, addressFields, linkField, recordFields, relatedRecord } from './shared-fields.ts';
import { texts } from './texts.ts';
import { listView, recordView } from './views.ts';

/**
 * Rows that the detail and edit screens share, from top to bottom, below the name and picture. The
 * prefix "address" is the same one that `addressFields` gets below. `user_name` and `status`
 * appear on the edit screen too, although they are declared read-only.
 */
const profile = [
  'title',
  'department',
  'phone_mobile',
  'phone_work',
  'email',
  'reports_to_name',
  ...addressFieldNames('address'),
  'user_name',
  'status',
];

/** The users who can sign in. */
export const users: ModuleDefinition = {
  name: 'Users',
  ...moduleNames.Users,
  fields: {
    ...recordFields,
    ...personFields,
    user_name: { type: 'username', label: texts('User name', 'Benutzername'), readonly: true, len: 60 },
    status: { type: 'enum', label: texts('Status'), options: 'user_status_dom', readonly: true },
    ...addressFields('address'),
    ...relatedRecord('reports_to', 'Users', texts('Reports to', 'Berichtet an'), { rname: 'full_name' }),
    calls: linkField('Calls', 'user_calls'),
    meetings: linkField('Meetings', 'user_meetings'),
    teams: linkField('Teams', 'team_members'),
  },
  views: {
    list: listView(
      ['name', 'title', 'department', 'phone_work'],
      ['phone_mobile', 'email1', 'user_name', 'status'],
      'name:asc',
    ),
    detail: recordView('name', 'picture', ...profile),
    edit: recordView('first_name', 'last_name', 'picture', ...profile),
  },
  subpanels: ['meetings', 'calls', 'teams'],
  filters: searchOnly([['first_name', 'last_name'], 'user_name']),
  labels: { LBL_ADDRESS: texts('Address', 'Adresse') },
  settings: serviceSettings('red', 'qicon-user-lg', { nameFormat: personNameFormat }),
  tab: false,
};
