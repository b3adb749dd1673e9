import { isPlainObject } from 'lodash-es';
import { isEmptyOrBoolean } from '../../app/utils/values';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { FilterClause } from '../../framework/records/filter-clause';
import { membersOf } from '../../framework/utils/members';
import type { SavedFilter } from './saved-filter';

/** The initial filter of a record picker, and the record whose values complete it. */
export interface InitialFilter
  extends Pick<ViewField, 'initial_filter' | 'initial_filter_label' | 'filter_populate' | 'filter_relate'> {
  relatedModel?: { get(name: string): unknown };
}

/** Completes the filter. Returns undefined if the related record lacks the necessary values. */
export function populateFilter(filter: SavedFilter, initial: InitialFilter): SavedFilter | undefined {
  const { filter_populate, filter_relate = {}, relatedModel, initial_filter_label } = initial;
  const related = Object.entries(filter_relate).map(([name, field]) => ({
    field,
    value: relatedModel?.get(name),
  }));
  if (related.some(({ value }) => isEmptyOrBoolean(value))) return undefined;
  const values = {
    ...filter_populate,
    ...Object.fromEntries(related.map(({ field, value }) => [field, { $in: [value] }])),
  };
  const clauses = [filter.filter_definition ?? []].flat();
  return {
    ...filter,
    name: initial_filter_label ?? filter.name,
    filter_definition: clauses.map((clause) => populateClause(clause, values)),
  };
}

function populateClause(clause: FilterClause, values: Record<string, unknown>): FilterClause {
  const fields = Object.entries(clause).map(([name, condition]) => [name, fillGap(condition, values[name])]);
  return Object.fromEntries(fields);
}

function fillGap(condition: unknown, value: unknown): unknown {
  if (value === undefined) return condition;
  if (!isPlainObject(condition)) return isEmptyOrBoolean(condition) ? value : condition;
  const [operator = '$equals', present] = Object.entries(membersOf(condition))[0] ?? [];
  if (!isEmptyOrBoolean(present)) return condition;
  // A value from a related record may include its own operator.
  return isPlainObject(value) ? value : { ...membersOf(condition), [operator]: value };
}
