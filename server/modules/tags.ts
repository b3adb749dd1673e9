import type { ModuleDefinition } from '../module-definition.ts';
import { searchOnly } from './module-filters.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';
import { listView, recordView } from './views.ts';

/** The tags for records. */
export const tags: ModuleDefinition = {
  name: 'Tags',
  ...moduleNames.Tags,
  fields: {
    ...recordFields,
    name: { type: 'name', label: texts('Name'), len: 255, required: true },
    name_lower: {
      type: 'varchar',
      label: texts('Name in lower case', 'Name kleingeschrieben'),
      readonly: true,
    },
  },
  views: {
    list: listView(['name', 'date_modified'], ['date_entered'], 'name:asc'),
    detail: recordView('name', 'date_entered', 'created_by_name'),
    edit: recordView('name'),
  },
  subpanels: [],
  filters: searchOnly(['name']),
  settings: serviceSettings('yellow', 'qicon-tag-lg'),
  tab: false,
};
