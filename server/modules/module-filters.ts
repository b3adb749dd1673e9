import type { FilterMetadata } from '../../src/framework/metadata/metadata-types.ts';

interface ReadyFilter {
  id: string;
  /** A label key. `{{{module}}}` in its text is replaced with the module's name. */
  name: string;
  filter_definition: Record<string, unknown>[];
}

interface FilterOptions {
  /** The fields for the search box. A pair is a name in two parts: first name, last name. */
  search: (string | [string, string])[];
  /** Fields for the filter editor, in addition to those that every module offers. */
  fields: string[];
  /** Filter fields that aren't fields of the module, or differ from them. */
  special?: Record<string, Record<string, unknown>>;
  /** Ready-made filters, in addition to those that every module has. */
  ready?: ReadyFilter[];
  /** Other label keys for the filters that every module has, by id: some names change their form within a text. */
  names?: Record<string, string>;
}

const readyForAll: ReadyFilter[] = [
  { id: 'all_records', name: 'LBL_LISTVIEW_FILTER_ALL', filter_definition: [] },
  { id: 'assigned_to_me', name: 'LBL_ASSIGNED_TO_ME', filter_definition: [{ $owner: '' }] },
  { id: 'favorites', name: 'LBL_FAVORITES', filter_definition: [{ $favorite: '' }] },
  { id: 'recently_viewed', name: 'LBL_RECENTLY_VIEWED', filter_definition: [{ $tracker: '-7 DAY' }] },
  {
    id: 'recently_created',
    name: 'LBL_NEW_RECORDS',
    filter_definition: [{ date_entered: { $dateRange: 'last_7_days' } }],
  },
];

const fieldsForAll = {
  $owner: { predefined_filter: true, vname: 'LBL_CURRENT_USER_FILTER' },
  $favorite: { predefined_filter: true, vname: 'LBL_FAVORITES_FILTER' },
  assigned_user_name: {},
  tag: {},
  date_entered: {},
  date_modified: {},
};

/** The search and filter settings of a module. */
export function moduleFilters({
  search,
  fields,
  special,
  ready = [],
  names = {},
}: FilterOptions): FilterMetadata {
  return {
    basic: {
      meta: {
        quicksearch_field: search,
        quicksearch_priority: 1,
        filters: [...readyForAll, ...ready].map(({ id, name, filter_definition }) => {
          return { id, name: names[id] ?? name, filter_definition, editable: false };
        }),
      },
    },
    default: {
      meta: {
        default_filter: 'all_records',
        fields: { ...Object.fromEntries(fields.map((name) => [name, {}])), ...special, ...fieldsForAll },
      },
    },
  };
}

/** For modules whose records have no owner and no marks: users can only search them. */
export function searchOnly(search: FilterOptions['search']): FilterMetadata {
  return {
    basic: {
      meta: { quicksearch_field: search, quicksearch_priority: 1, filters: readyForAll.slice(0, 1) },
    },
    default: { meta: { default_filter: 'all_records', fields: {}, create: false } },
  };
}
