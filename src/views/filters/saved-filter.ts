import { escapeRegExp } from 'lodash-es';
import type { FilterClause } from '../../framework/records/filter-clause';

/** A filter as menus list it and the device keeps it. */
export interface SavedFilter {
  /** "0" for the filter that is applied without being saved. */
  id: string;
  name: string;
  module_name?: string;
  filter_definition?: FilterClause[];
  /** The rows of the filter editor as clauses, also those that aren't complete. */
  filter_template?: FilterClause[];
  /** Further parameters of the request. */
  params?: Record<string, unknown>;
  /** The type of the bar that lists the filter, when it isn't the one above lists. */
  view?: string;
  /** Kept on the device only. */
  local?: boolean;
  /** Made by the user. */
  custom?: boolean;
  temporary?: boolean;
  requiresCurrentLocation?: boolean;
  /** Given by the screen around the bar. */
  predefined?: boolean;
  editable?: boolean;
  /** Has gaps that a record picker fills. */
  is_template?: boolean;
  active?: boolean;
  previouslyActive?: boolean;
}

/** The filter that is applied without being saved. */
export const FILTER_TEMP_ID = '0';

export function isTemporaryFilterId(id: unknown): boolean {
  return id === FILTER_TEMP_ID;
}

export function getTemporaryFilter(filters: SavedFilter[]): SavedFilter | undefined {
  return filters.find(({ id }) => isTemporaryFilterId(id));
}

/** A name that no filter has yet: "My filter", then "My filter 1" and so on. */
export function getDefaultFilterName(filters: SavedFilter[], base: string): string {
  const pattern = new RegExp(`${escapeRegExp(base)}(?: (\\d+))?$`);
  const numbers = filters.flatMap(({ name }) => {
    const match = pattern.exec(name);
    return match ? Number(match[1] ?? 0) : [];
  });
  return numbers.length ? `${base} ${Math.max(...numbers) + 1}` : base;
}
