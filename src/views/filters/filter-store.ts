import { sortBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { FilterClause } from '../../framework/records/filter-clause';
import type { Attributes } from '../../framework/records/model';
import { getCurrentLocationFilterDefs } from './current-location';
import { isTemporaryFilterId, type SavedFilter } from './saved-filter';

/** The user's own filters for a module's lists, as the device keeps them: first the applied one, then the server's. */
export function getStoredFilters(module: string): SavedFilter[] {
  const filters = app.tarvo.stores.filters?.get(module);
  // The entry is written here alone, from values of this type.
  return Array.isArray(filters) ? (filters as SavedFilter[]) : [];
}

export function storeFilters(module: string, filters: SavedFilter[]): void {
  app.tarvo.stores.filters?.set(module, filters);
}

/** The filters with a new one, or with a changed one in its old place. */
export function putFilter(filters: SavedFilter[], filter: SavedFilter): SavedFilter[] {
  if (filters.some(({ id }) => id === filter.id)) {
    return filters.map((each) => (each.id === filter.id ? filter : each));
  }
  return isTemporaryFilterId(filter.id) ? [filter, ...filters] : [...filters, filter];
}

/** Keeps a copy of a filter that the server has. */
export function storeServerFilter(module: string, record: Attributes): void {
  storeFilters(module, putFilter(getStoredFilters(module), toStoredFilter(record)));
}

/** The server's filters as they are now, and those that only the device has. */
export function mergeServerFilters(stored: SavedFilter[], fetched: Attributes[]): SavedFilter[] {
  const ids = new Set(fetched.map(({ id }) => id));
  const own = stored.filter(({ id, local }) => local && !ids.has(id));
  return sortBy([...fetched.map(toStoredFilter), ...own], ({ id }) => !isTemporaryFilterId(id));
}

function toStoredFilter({ id = '', name, filter_definition, filter_template }: Attributes): SavedFilter {
  const definition = readClauses(filter_definition);
  return {
    id,
    name: String(name ?? ''),
    filter_definition: definition,
    filter_template: readClauses(filter_template),
    custom: true,
    requiresCurrentLocation: getCurrentLocationFilterDefs(definition).length > 0,
  };
}

function readClauses(definition: unknown): FilterClause[] | undefined {
  return Array.isArray(definition) ? definition : undefined;
}
