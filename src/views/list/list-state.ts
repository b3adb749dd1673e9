import { buildSearchTermFilter } from '../../app/utils/model-search';
import type { FilterClause } from '../../framework/records/filter-clause';
import type { SyncSettings } from '../../framework/records/sync-options';

/** What the search box, the filter and the tags above a list ask the server for. */
export interface ListState {
  searchQuery?: string;
  filter?: FilterClause[];
  /** Field and direction, "date_modified:desc" for example. */
  order_by?: string;
  tagFilters?: string[];
  /** The parameters of the chosen filter. */
  [parameter: string]: unknown;
}

/** How a list is loaded. */
export interface ListLoadOptions extends SyncSettings {
  forceFetch?: boolean;
  /** The user has pulled the list down. */
  byPtr?: boolean;
  /** "query" sends the text of the search by itself, and not as a part of the filter. */
  searchQueryAttribute?: string;
}

/** The options with what the list's state asks for. Neither of the two is changed. */
export function applyState(
  { searchQuery, ...state }: ListState,
  options: ListLoadOptions,
  module: string,
): ListLoadOptions {
  const isPlainQuery = options.searchQueryAttribute === 'query';
  const search = !searchQuery
    ? {}
    : isPlainQuery
      ? { query: searchQuery }
      : { filter: [...(state.filter ?? []), ...buildSearchTermFilter(module, searchQuery)] };
  return { ...options, params: { ...options.params, ...state, ...search } };
}
