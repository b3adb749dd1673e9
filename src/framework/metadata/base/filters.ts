import type { FilterMetadata } from '../metadata-types';

interface ReadyMadeFilter {
  id: string;
  name: string;
  filter_definition: Record<string, unknown>[];
  editable: boolean;
}

export function defineFilter(
  id: string,
  name: string,
  ...filter_definition: Record<string, unknown>[]
): ReadyMadeFilter {
  return { id, name, filter_definition, editable: false };
}

export const ALL_RECORDS = defineFilter('all_records', 'LBL_LISTVIEW_FILTER_ALL');

const COMMON_FILTERS = [
  ALL_RECORDS,
  defineFilter('assigned_to_me', 'LBL_ASSIGNED_TO_ME', { $owner: '' }),
  defineFilter('favorites', 'LBL_FAVORITES', { $favorite: '' }),
  defineFilter('recently_viewed', 'LBL_RECENTLY_VIEWED', { $tracker: '-7 DAY' }),
  defineFilter('recently_created', 'LBL_NEW_RECORDS', { date_entered: { $dateRange: 'last_7_days' } }),
];

/** Search by name, the predefined filters, and the fields that can be filtered. */
export function defineFilters(fields: string[], filters: ReadyMadeFilter[] = COMMON_FILTERS): FilterMetadata {
  return {
    basic: { meta: { quicksearch_field: ['name'], quicksearch_priority: 1, filters } },
    default: {
      meta: { default_filter: ALL_RECORDS.id, fields: Object.fromEntries(fields.map((name) => [name, {}])) },
    },
  };
}

export { COMMON_FILTERS };
