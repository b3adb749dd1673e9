import { buildSearchTermFilter } from '../../app/utils/model-search';
import type { FilterClause } from '../../framework/records/filter-clause';
import type { SyncSettings } from '../../framework/records/sync-options';

/** The conditions that the search box, filter and tags above a list send to the server. */
export interface ListState extends Facets {
  searchQuery?: string;
  /** The search text for all modules. An empty text matches all records. */
  q?: string;
  filter?: FilterClause[];
  /** Field and direction, for example "date_modified:desc". */
  order_by?: string;
  /** Ids of the tags that the records must have. */
  tagFilters?: string[];
  /** Other parameters of the selected filter. */
  [parameter: string]: unknown;
}

/** Conditions with a name on the server. */
interface Facets {
  my_items?: boolean;
  favorites?: boolean;
  created_by_me?: boolean;
  modified_by_me?: boolean;
  /** The modules to search. By default all of them. */
  available_modules?: string[];
  /** Only records that the user has viewed recently. */
  recents?: boolean;
}

/** Options for loading a list. */
export interface ListLoadOptions extends SyncSettings {
  forceFetch?: boolean;
  /** The user has pulled the list down to refresh it. */
  byPtr?: boolean;
  /** The user has asked for more records. Tell them if there are none. */
  byUser?: boolean;
  /** "query" sends the search text as its own parameter instead of as part of the filter. */
  searchQueryAttribute?: string;
}

/** True if a filter, a search or tags hide records. */
export function hasConditions({ order_by, ...conditions }: ListState): boolean {
  return Object.values(conditions).some((condition) =>
    Array.isArray(condition) ? condition.length : condition,
  );
}

/** Combines the options with the conditions of the list. Returns a new object. */
export function applyState(
  { searchQuery, q, ...state }: ListState,
  options: ListLoadOptions,
  module: string,
): ListLoadOptions {
  // Records of several modules have no common fields to search.
  const isPlainQuery = !module || options.searchQueryAttribute === 'query';
  const search = !searchQuery
    ? {}
    : isPlainQuery
      ? { query: searchQuery }
      : { filter: [...(state.filter ?? []), ...buildSearchTermFilter(module, searchQuery)] };
  return {
    ...options,
    ...(q !== undefined && { query: q }),
    params: { ...options.params, ...state, ...search },
  };
}
