import { escapeRegExp, isEmpty, isPlainObject } from 'lodash-es';
import type { FilterClause } from '../../framework/records/filter-clause';
import { membersOf } from '../../framework/utils/members';

/** A filter as shown in menus and stored on the device. */
export interface SavedFilter {
  /** "0" for a filter that is applied without being saved. */
  id: string;
  name: string;
  module_name?: string;
  /** When the server's filter was last changed, as far as the device knows. */
  date_modified?: string;
  filter_definition?: FilterClause[];
  /** The rows of the filter editor as clauses, including incomplete ones. */
  filter_template?: FilterClause[];
  /** Additional request parameters. */
  params?: Record<string, unknown>;
  /** The type of the bar that lists the filter, if it isn't the bar above lists. */
  view?: string;
  /** Only stored on the device. */
  local?: boolean;
  /** Created by the user. */
  custom?: boolean;
  temporary?: boolean;
  requiresCurrentLocation?: boolean;
  /** Provided by the surrounding screen. */
  predefined?: boolean;
  editable?: boolean;
  /** Has gaps that a record picker fills. */
  is_template?: boolean;
  active?: boolean;
}

/** Reads the conditions of a server's filter. Some filters hold a single clause instead of a list. */
export function readClauses(definition: unknown): FilterClause[] | undefined {
  if (Array.isArray(definition)) return definition;
  // The cast is safe: the server only saves clauses here.
  return isPlainObject(definition) && !isEmpty(definition) ? [definition as FilterClause] : undefined;
}

/**
 * The fields and links that the conditions name: "contacts.last_name" only names the link. Conditions such as "$owner" name
 * none.
 */
export function listNames(clauses: unknown): string[] {
  if (!Array.isArray(clauses)) return [];
  return clauses.flatMap((clause) =>
    Object.entries(membersOf(clause)).flatMap(([name, argument]) =>
      name.startsWith('$') ? listNames(argument) : name.replace(/\..*/, ''),
    ),
  );
}

/** The id of the filter that is applied without being saved. */
export const FILTER_TEMP_ID = '0';

export function isTemporaryFilterId(id: unknown): boolean {
  return id === FILTER_TEMP_ID;
}

export function getTemporaryFilter(filters: SavedFilter[]): SavedFilter | undefined {
  return filters.find(({ id }) => isTemporaryFilterId(id));
}

/** Creates an unused name: "My filter", then "My filter 1" and so on. */
export function getDefaultFilterName(filters: SavedFilter[], base: string): string {
  const pattern = new RegExp(`${escapeRegExp(base)}(?: (\\d+))?$`);
  const numbers = filters.flatMap(({ name }) => {
    const match = pattern.exec(name);
    return match ? Number(match[1] ?? 0) : [];
  });
  return numbers.length ? `${base} ${Math.max(...numbers) + 1}` : base;
}
