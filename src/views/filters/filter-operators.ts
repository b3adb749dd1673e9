import { lookUp } from '../../framework/metadata/look-up';

/** Represents a field or operator that isn't selected yet. */
export const EMPTY_KEY = '_empty';

/** Field types that use the operators of another type. */
export const fieldTypeMap = { datetime: 'date', datetimecombo: 'date' };

/** The field type whose operators apply to the field. */
export function getOperatorType({ type = EMPTY_KEY }: { type?: string }): string {
  return lookUp(fieldTypeMap, type) ?? type;
}

/** Named date ranges. The server determines their dates. */
const DATE_RANGES = [
  'yesterday',
  'today',
  'tomorrow',
  'last_7_days',
  'next_7_days',
  'last_30_days',
  'next_30_days',
  'last_month',
  'this_month',
  'next_month',
  'last_year',
  'this_year',
  'next_year',
  'tp_yesterday',
  'tp_today',
  'tp_tomorrow',
  'tp_last_7_days',
  'tp_next_7_days',
  'tp_last_month',
  'tp_this_month',
  'tp_next_month',
  'tp_last_30_days',
  'tp_next_30_days',
  'tp_last_quarter',
  'tp_this_quarter',
  'tp_next_quarter',
  'tp_last_year',
  'tp_this_year',
  'tp_next_year',
  'tp_previous_fiscal_year',
  'tp_previous_fiscal_quarter',
  'tp_current_fiscal_year',
  'tp_current_fiscal_quarter',
  'tp_next_fiscal_year',
  'tp_next_fiscal_quarter',
];

// The operator and the field type determine what kind of value a condition has.

/** The value is an array. */
export const isMultiselectOperator = oneOf('$in', '$not_in', '$not_contains', 'one_of', 'not_one_of');
/** The value has a start and an end. */
export const isBetweenOperator = oneOf('$dateBetween', '$between', 'between_dates');
export const isOperatorWithoutValue = oneOf('$empty', '$not_empty', 'empty', 'not_empty');
export const isDateRangeOperator = oneOf(...DATE_RANGES);
/** The value is a number of days. */
export const isDayCountOperator = oneOf('tp_last_n_days', 'tp_next_n_days');

/** The field name alone is the condition. */
export const isSingleFieldNameFilter = oneOf('$favorite', '$owner');
/** The field has a value but no choice of operators. */
export const isFilterWithoutOperatorWithValue = oneOf('parent_name');

function oneOf(...members: string[]): (key: unknown) => boolean {
  const known = new Set<unknown>(members);
  return (key) => known.has(key);
}
