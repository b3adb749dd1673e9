import { buildSearchTermFilter } from '../../app/utils/model-search';
import type { FilterClause } from '../../framework/records/filter-clause';
import type { SyncSettings } from '../../framework/records/sync-options';

/** What the search box, the filter and the tags above a list ask the server for. */
export interface ListState extends Facets {
  searchQuery?: string;
  /** The same for a search through all modules; an empty text asks for all records. */
  q?: string;
  filter?: FilterClause[];
  /** Field and direction, "date_modified:desc" for example. */
  order_by?: string;
  /** Ids of the tags that the records must have. */
  tagFilters?: string[];
  /** Further parameters of the chosen filter. */
  [parameter: string]: unknown;
}

/** Conditions that the server knows by name. */
interface Facets {
  my_items?: boolean;
  favorites?: boolean;
  created_by_me?: boolean;
  modified_by_me?: boolean;
  /** The modules to search, where it isn't all of them. */
  available_modules?: string[];
  /** What the user has seen lately. */
  recents?: boolean;
}

/** How a list is loaded. */
export interface ListLoadOptions extends SyncSettings {
  forceFetch?: boolean;
  /** The user has pulled the list down. */
  byPtr?: boolean;
  /** They have asked for more records, and hear of it when there are none to be had. */
  byUser?: boolean;
  /** "query" sends the text of the search by itself, and not as a part of the filter. */
  searchQueryAttribute?: string;
}

/** Whether a filter, a search or tags keep records out of the list. */
export function hasConditions({ order_by, ...conditions }: ListState): boolean {
  return Object.values(conditions).some((condition) =>
    Array.isArray(condition) ? condition.length : condition,
  );
}

/** The options with what the list's state asks for. Neither of the two is changed. */
export function applyState(
  { searchQuery, q, ...state }: ListState,
  options: ListLoadOptions,
  module: string,
): ListLoadOptions {
  // Records of several modules have no fields in common that could be searched.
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
