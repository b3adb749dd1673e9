import { lookUp } from '../../framework/metadata/look-up';

/** Stands for a field or an operator that isn't chosen yet. */
export const EMPTY_KEY = '_empty';

/** Field types that have the operators of another one. */
export const fieldTypeMap = { datetime: 'date', datetimecombo: 'date' };

/** The type under which the operators for a field are listed. */
export function getOperatorType({ type = EMPTY_KEY }: { type?: string }): string {
  return lookUp(fieldTypeMap, type) ?? type;
}

/** Named spans of days. The server knows which days they are. */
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

// What the value of a condition is follows from its operator, and from the type of its field.

/** The value is a list. */
export const isMultiselectOperator = oneOf('$in', '$not_in', '$not_contains', 'one_of', 'not_one_of');
/** The value has a start and an end. */
export const isBetweenOperator = oneOf('$dateBetween', '$between', 'between_dates');
export const isOperatorWithoutValue = oneOf('$empty', '$not_empty', 'empty', 'not_empty');
export const isDateRangeOperator = oneOf(...DATE_RANGES);
/** The operator counts days, whose number is the value. */
export const isDayCountOperator = oneOf('tp_last_n_days', 'tp_next_n_days');

export const isDateType = oneOf('date', 'datetime', 'datetimecombo');
/** The value is a list of records. */
export const isFilterFieldType = oneOf('relate', 'teamset');

/** The name alone is the condition. */
export const isSingleFieldNameFilter = oneOf('$favorite', '$owner');
/** The field has a value to compare with, and no choice of operators. */
export const isFilterWithoutOperatorWithValue = oneOf('parent_name');

function oneOf(...members: string[]): (key: unknown) => boolean {
  const known = new Set<unknown>(members);
  return (key) => known.has(key);
}
