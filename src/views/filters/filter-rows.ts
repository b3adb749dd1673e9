import { findKey, isEqual } from 'lodash-es';
import { getFilterControl, isDateType } from '../../framework/metadata/field-types';
import { lookUp } from '../../framework/metadata/look-up';
import type {
  FieldDefinition,
  FieldDefinitions,
  FilterOperators,
} from '../../framework/metadata/metadata-types';
import type { FilterClause } from '../../framework/records/filter-clause';
import { membersOf } from '../../framework/utils/members';
import {
  EMPTY_KEY,
  getOperatorType,
  isBetweenOperator,
  isDateRangeOperator,
  isDayCountOperator,
  isOperatorWithoutValue,
  isSingleFieldNameFilter,
} from './filter-operators';
import type { SavedFilter } from './saved-filter';

/** Whether the value of a condition is a list of records. */
const isListOfRecords = (type = '') => getFilterControl(type) === 'records';

/** Attributes of a row in the filter editor. */
export const filterRowFields = {
  name: 'field_name',
  operator: 'field_operator',
  value: 'field_value',
  betweenFields: ['__start_', '__end_'],
  inRadiusFromZip: ['radius', 'countries', 'zipCode', 'unitType'],
  inRadiusFromCurrent: ['radius', 'unitType'],
} as const;

/** The other attributes of a row. The field and operator determine which of them matter. */
export const rowAttributes = [
  filterRowFields.value,
  ...filterRowFields.betweenFields,
  ...filterRowFields.inRadiusFromZip,
  'currency_id',
  'parent_id',
  'parent_type',
  'tp_n_days',
] as const;

type RowAttribute = (typeof rowAttributes)[number];

/** A single condition in the filter editor. */
export interface FilterRow extends Partial<Record<RowAttribute, unknown>> {
  field_name: string;
  field_operator?: string;
  /** Related records for relate fields, and objects with a name for tags. */
  field_value?: unknown;
  /** A condition that was created elsewhere and that the editor can't reproduce. The user can keep or remove it. */
  fixed_clause?: FilterClause;
}

const NEAR_DEVICE = '$in_radius_from_coords';

/** The part of a distance condition that is sent to the server. */
const DISTANCE_ATTRIBUTES: Record<string, readonly (keyof FilterRow)[]> = {
  $in_radius_from_zip: filterRowFields.inRadiusFromZip,
  [NEAR_DEVICE]: filterRowFields.inRadiusFromCurrent,
};

// From rows to the filter

/** Builds the filter from the rows. Incomplete rows are only kept for the editor. */
export function buildFilter(rows: FilterRow[], fields: FieldDefinitions): Partial<SavedFilter> {
  const chosen = rows.filter((row) => row.field_name !== EMPTY_KEY);
  const build = (row: FilterRow) => buildClause(row, lookUp(fields, row.field_name));
  return {
    filter_template: chosen.map(build),
    filter_definition: chosen.filter(isComplete).map(build),
    requiresCurrentLocation: chosen.some((row) => row.field_operator === NEAR_DEVICE),
  };
}

function isComplete(row: FilterRow): boolean {
  const { field_name, field_operator = EMPTY_KEY, parent_id, fixed_clause } = row;
  const isWhole = isSingleFieldNameFilter(field_name) || parent_id || fixed_clause;
  return Boolean(isWhole) || field_operator !== EMPTY_KEY;
}

function buildClause(row: FilterRow, field?: FieldDefinition): FilterClause {
  const { field_name: name, field_operator: operator = EMPTY_KEY } = row;
  const { type, id_name, dbFields }: Partial<FieldDefinition> = field ?? {};
  if (row.fixed_clause) return row.fixed_clause;
  if (isSingleFieldNameFilter(name)) return { [name]: '' };
  if (isDateType(type) && isDateRangeOperator(operator)) return { [name]: { $dateRange: operator } };
  if (type === 'parent') {
    return { $and: [{ parent_id: toText(row.parent_id) }, { parent_type: toText(row.parent_type) }] };
  }
  const compare = (key: string) => ({ [key]: { [operator]: getValue(row, type) } });
  if (dbFields) return { $or: dbFields.map(compare) };
  // Amounts in all currencies are empty or not.
  const isAmount = type === 'currency' && !isOperatorWithoutValue(operator);
  if (isAmount) return { $and: [{ currency_id: toText(row.currency_id) }, compare(name)] };
  return compare((isListOfRecords(type) && id_name) || name);
}

function getValue(row: FilterRow, type?: string): unknown {
  const { field_operator: operator = '', field_value: value } = row;
  const distance = lookUp(DISTANCE_ATTRIBUTES, operator);
  if (distance) return Object.fromEntries(distance.map((name) => [name, row[name] ?? '']));
  if (isOperatorWithoutValue(operator)) return '';
  if (isBetweenOperator(operator)) return [row.__start_ ?? '', row.__end_ ?? ''];
  if (isDayCountOperator(operator)) return row.tp_n_days ?? '';
  if (isListOfRecords(type)) return toList(value).map(({ id }) => id);
  if (type === 'tag') return toList(value).map(({ name }) => name);
  return value ?? '';
}

// From the filter to rows

/**
 * Converts a filter to rows of the editor. The rows only have the ids of related records. Filters also come from
 * elsewhere: a condition that the editor can't build, or would change, becomes a fixed row.
 */
export function readRows(
  template: FilterClause[],
  fields: FieldDefinitions,
  operators?: FilterOperators,
): FilterRow[] {
  return template.map((clause) => {
    const row = readClause(clause, fields);
    const field = lookUp(fields, row.field_name);
    const isOffered = field && (!operators || isOperatorOffered(row, operators[getOperatorType(field)]));
    const isSame = isOffered && (isBuiltAs(clause, row, field) || isWithoutOperator(clause));
    return isSame ? row : { field_name: Object.keys(clause)[0] ?? EMPTY_KEY, fixed_clause: clause };
  });
}

/** A filter from elsewhere can also name a currency where there is no amount. */
function isBuiltAs(clause: FilterClause, row: FilterRow, field: FieldDefinition): boolean {
  const built = buildClause(row, field);
  return isEqual(built, clause) || isEqual({ $and: [{ currency_id: row.currency_id }, built] }, clause);
}

function isOperatorOffered({ field_operator }: FilterRow, offered: FilterOperators[string] = {}): boolean {
  return !field_operator || field_operator === EMPTY_KEY || field_operator in offered;
}

/** Older editors stored a row without an operator in this form. */
function isWithoutOperator(clause: FilterClause): boolean {
  const [argument] = Object.values(clause);
  return 'undefined' in membersOf(argument);
}

function readClause(clause: FilterClause, fields: FieldDefinitions): FilterRow {
  const [key = EMPTY_KEY, argument] = Object.entries(clause)[0] ?? [];
  const findField = (test: (field: FieldDefinition) => boolean) => findKey(fields, test);
  if (key === '$or') {
    const names = toList(argument).flatMap(Object.keys);
    const field_name = findField(({ dbFields }) => isEqual(dbFields, names)) ?? EMPTY_KEY;
    return { ...readClause(toList(argument)[0] ?? {}, fields), field_name };
  }
  if (key === '$and') {
    const { currency_id, parent_id, parent_type, ...condition } = Object.assign({}, ...toList(argument));
    if (currency_id !== undefined) return { ...readClause(condition, fields), currency_id };
    const field_name = findField(({ type_name }) => type_name === 'parent_type') ?? EMPTY_KEY;
    return { field_name, parent_id, parent_type };
  }
  const isKnown = lookUp(fields, key) || isSingleFieldNameFilter(key);
  const field_name = isKnown ? key : (findField(({ id_name }) => id_name === key) ?? key);
  return { field_name, ...readOperator(argument, lookUp(fields, field_name)?.type) };
}

function readOperator(argument: unknown, type?: string): Partial<FilterRow> {
  const [operator, value] = Object.entries(membersOf(argument))[0] ?? [];
  if (!operator || operator === 'undefined') return {};
  if (operator === '$dateRange') return { field_operator: String(value) };
  return { field_operator: operator, ...readValue(operator, value, type) };
}

function readValue(operator: string, value: unknown, type?: string): Partial<FilterRow> {
  if (value === '') return {};
  const distance = lookUp(DISTANCE_ATTRIBUTES, operator);
  if (distance) return Object.fromEntries(distance.map((name) => [name, membersOf(value)[name]]));
  if (isBetweenOperator(operator)) {
    const [__start_, __end_] = toList(value);
    return { __start_, __end_ };
  }
  if (isDayCountOperator(operator)) return { tp_n_days: value };
  if (isListOfRecords(type)) return { field_value: toList(value).map((id) => ({ id })) };
  if (type === 'tag') return { field_value: toList(value).map((name) => ({ name })) };
  return { field_value: value };
}

function toList(value: unknown) {
  return Array.isArray(value) ? value : [];
}

function toText(value: unknown): string {
  return String(value ?? '');
}
