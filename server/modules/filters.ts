import type { ModuleDefinition } from '../module-definition.ts';
import { filterOperators, operatorLabels } from './filter-operators.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';
import { recordView } from './views.ts';

/** The filters that users have saved for their lists. */
export const filters: ModuleDefinition = {
  name: 'Filters',
  ...moduleNames.Filters,
  fields: {
    ...recordFields,
    name: { type: 'name', label: texts('Filter name', 'Name des Filters'), len: 255, required: true },
    module_name: { type: 'varchar', label: texts('Module', 'Modul'), len: 100 },
    filter_definition: { type: 'json', label: texts('Conditions', 'Bedingungen') },
    filter_template: { type: 'json', label: texts('Rows of the editor', 'Zeilen des Editors') },
  },
  views: { edit: recordView('name') },
  subpanels: [],
  filters: { operators: { meta: filterOperators } },
  labels: {
    ...operatorLabels,
    LBL_LISTVIEW_FILTER_ALL: texts('All {{{module}}}', 'Alle {{{module}}}'),
    LBL_ASSIGNED_TO_ME: texts('My {{{module}}}', 'Meine {{{module}}}'),
    LBL_FAVORITES: texts('Favorites', 'Favoriten'),
    LBL_FAVORITES_FILTER: texts('My favorites', 'Meine Favoriten'),
    LBL_CURRENT_USER_FILTER: texts('Assigned to me', 'Mir zugewiesen'),
    LBL_RECENTLY_VIEWED: texts('Recently viewed', 'Zuletzt angesehen'),
    LBL_NEW_RECORDS: texts('New this week', 'Neu in dieser Woche'),
    LBL_MAP_DISTANCE: texts('Distance', 'Entfernung'),
    LBL_COUNTRY: texts('Country', 'Land'),
    LBL_ADD_FILTER: texts('Add a condition', 'Bedingung hinzufügen'),
  },
  settings: serviceSettings('army', 'qicon-filter'),
  tab: false,
};
