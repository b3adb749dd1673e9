import { maxBy } from 'lodash-es';
import { app } from '../../framework/app';
import type { FilterClause } from '../../framework/records/filter-clause';

/** A field to search, or two fields that are searched together, such as first and last name. */
type SearchField = string | string[];

interface QuickSearchMetadata {
  fieldNames: SearchField[];
}

/** Cached search fields by module. Rebuilt when the metadata changes. */
let known = { hash: '', modules: new Map<string, QuickSearchMetadata>() };

/** Builds the filter for a search term. Empty if there is no term. */
export function buildSearchTermFilter(module: string, text?: string | null): FilterClause[] {
  const term = (text ?? '').trim();
  if (!term) return [];
  const conditions = buildTermConditions(module, term);
  const found = conditions.length > 1 ? [{ $or: conditions }] : conditions;
  if (module === 'Users' || module === 'Employees') return [buildActiveFilter(found)];
  return found;
}

function buildTermConditions(module: string, term: string): FilterClause[] {
  const { fieldNames } = getModuleQuickSearchMeta(module);
  const plain = fieldNames.filter((field) => typeof field === 'string');
  const split = fieldNames
    .filter((field) => Array.isArray(field))
    .map((fields) => buildSplitTermFilter(fields, '$starts', term))
    .filter((condition) => condition !== undefined);
  if (split.length > 1) app.logger.error('Cannot have more than 1 split term filter');
  const conditions = plain.map((field) => buildFilterDef(field, '$starts', term)).concat(split.slice(0, 1));
  return conditions.length ? conditions : getDefaultFilter(module, term);
}

/** Excludes users who have left the company. */
function buildActiveFilter(found: FilterClause[]): FilterClause {
  return { $and: [buildFilterDef('status', '$not_equals', 'Inactive'), ...found] };
}

/** Returns the fields for the module's quick search: those of the filter with the highest priority. */
export function getModuleQuickSearchMeta(module: string): QuickSearchMetadata {
  const hash = app.metadata.getHash();
  if (known.hash !== hash) known = { hash, modules: new Map() };
  const present = known.modules.get(module) ?? { fieldNames: findQuickSearchFields(module) };
  known.modules.set(module, present);
  return present;
}

function findQuickSearchFields(module: string): SearchField[] {
  const groups = Object.values(app.metadata.getModule(module, 'filters') ?? {}).map(
    (group) => group?.meta ?? {},
  );
  const getPriority = (group?: Record<string, unknown>) => Number(group?.quicksearch_priority) || 0;
  const best = maxBy(
    groups.filter((group) => group.quicksearch_field),
    getPriority,
  );
  // The server sends the fields in this format.
  return getPriority(best) > 0 ? (best?.quicksearch_field as SearchField[]) : [];
}

export function buildFilterDef(field: string, operator: string, value: unknown): FilterClause {
  return { [field]: { [operator]: value } };
}

/** Finds records by a single field or by a name in two fields. */
function buildSplitTermFilter(fields: string[], operator: string, term: string): FilterClause | undefined {
  const [first = '', second] = fields;
  if (fields.length > 2) {
    app.logger.error('Cannot have more than 2 fields in a complex filter');
    return undefined;
  }
  if (!second) return buildFilterDef(first, operator, term);
  return buildNameFilter([first, second], operator, term);
}

/** Finds Teresa Lopes by "Ter", "Lop", "Te Lo", "Lo Te" and "Lopes, T", because users see and type names in any order. */
export function buildNameFilter(fields: [string, string], operator: string, term: string): FilterClause {
  const typed = term.split(/[\s,]+/).filter(Boolean);
  // Every name starts with an empty text, but none with a comma.
  const words = typed.length ? typed : [term.trim()];
  const match = (parts: string[][]) =>
    parts.map((part, index) => buildFilterDef(fields[index] ?? '', operator, part.join(' ')));
  const cuts = words.slice(1).flatMap((_word, index) => {
    const [front, back] = [words.slice(0, index + 1), words.slice(index + 1)];
    return [{ $and: match([front, back]) }, { $and: match([back, front]) }];
  });
  return { $or: [...cuts, ...match([words, words])] };
}

function getDefaultFilter(module: string, term: string): FilterClause[] {
  const hasName = Boolean(app.metadata.getField({ module, name: 'name' }));
  return hasName ? [buildFilterDef('name', '$starts', term)] : [];
}

/** Builds filters for search terms, and single conditions. */
export const modelSearchUtils = {
  buildSearchTermFilter,
  getModuleQuickSearchMeta,
  _buildFilterDef: buildFilterDef,
};
