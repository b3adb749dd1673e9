import type { SyncSettings } from '../../framework/records/sync-options';

/** What the search box, the filter and the tags above a list ask the server for. */
export interface ListState {
  searchQuery?: string;
  filter?: Record<string, unknown>[];
  /** Field and direction, "date_modified:desc" for example. */
  order_by?: string;
  tagFilters?: string[];
  /** The parameters of the chosen filter. */
  [parameter: string]: unknown;
}

/** How a list is loaded. */
export interface ListLoadOptions extends SyncSettings {
  forceFetch?: boolean;
  /** The user pulled the list down. */
  byPtr?: boolean;
  /** The name under which the text of the search goes to the server, when it isn't part of the filter. */
  searchQueryAttribute?: string;
}
