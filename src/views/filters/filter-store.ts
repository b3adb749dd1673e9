import { isString, sortBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { getCurrentLocationFilterDefs } from './current-location';
import { isTemporaryFilterId, readClauses, type SavedFilter } from './saved-filter';

/**
 * The device's copy of the user's own filters for the lists of a module: first the applied one, then those of the
 * server.
 */
export function getStoredFilters(module: string): SavedFilter[] {
  const text = app.tarvo.stores.filters?.get(module);
  // Only this file writes the entry.
  return isString(text) ? JSON.parse(text) : [];
}

/** Replaces all of the user's filters for the lists of a module. */
export function storeFilters(module: string, filters: SavedFilter[]): void {
  app.tarvo.stores.filters?.set(module, JSON.stringify(filters));
}

/** Adds a new filter at the end, or replaces a changed one in its place. */
export function putFilter(filters: SavedFilter[], filter: SavedFilter): SavedFilter[] {
  if (filters.some(({ id }) => id === filter.id)) {
    return filters.map((each) => (each.id === filter.id ? filter : each));
  }
  return isTemporaryFilterId(filter.id) ? [filter, ...filters] : [...filters, filter];
}

export function dropStoredFilter(module: string, id: unknown): void {
  const others = getStoredFilters(module).filter((filter) => filter.id !== id);
  storeFilters(module, others);
}

/** Stores a copy of a filter from the server. */
export function storeServerFilter(module: string, record: Attributes): void {
  storeFilters(module, putFilter(getStoredFilters(module), toStoredFilter(record)));
}

/** Combines the server's current filters with those that only exist on the device. */
export function mergeServerFilters(stored: SavedFilter[], fetched: Attributes[]): SavedFilter[] {
  const ids = new Set(fetched.map(({ id }) => id));
  const own = stored.filter(({ id, local }) => local && !ids.has(id));
  return sortBy([...fetched.map(toStoredFilter), ...own], ({ id }) => !isTemporaryFilterId(id));
}

function toStoredFilter(record: Attributes): SavedFilter {
  const { id = '', name, date_modified, filter_definition, filter_template } = record;
  const definition = readClauses(filter_definition);
  return {
    id,
    name: String(name ?? ''),
    date_modified: date_modified ? String(date_modified) : undefined,
    filter_definition: definition,
    filter_template: readClauses(filter_template),
    custom: true,
    requiresCurrentLocation: getCurrentLocationFilterDefs(definition).length > 0,
  };
}
