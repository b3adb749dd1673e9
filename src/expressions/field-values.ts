import dayjs from 'dayjs';
import { isNoDate } from '../framework/format/date-parsing.ts';
import { isAmountType, isDateType, isMomentType, isNumberType } from '../framework/metadata/field-types.ts';
import { type Expression, ValueExpression } from './expression.ts';
import { type DateValue, includesLoosely, toBoolean, type Value } from './values.ts';

/** Flags in lists of the device, and on some servers, are numbers. */
const FLAGS = new Map<unknown, 'true' | 'false'>([
  [0, 'false'],
  ['0', 'false'],
  [1, 'true'],
  ['1', 'true'],
]);

/**
 * Turns a field's value into an expression. Text stays text even if it looks like a number, so a postal code keeps its
 * leading zeros. Functions that expect a number convert it.
 */
export function toExpression(value: unknown, fieldType = ''): Expression {
  const flag = fieldType === 'bool' ? FLAGS.get(value) : undefined;
  if (flag) return new ValueExpression('boolean', flag);
  if (typeof value === 'number') return new ValueExpression('number', value);
  if (typeof value === 'boolean') return new ValueExpression('boolean', toBoolean(value));
  if (value instanceof Date) return new ValueExpression('date', value);
  if (Array.isArray(value)) return new ValueExpression('enum', value);
  const text = typeof value === 'string' ? value.replaceAll('\n', '') : '';
  if (text.trim() === '') return new ValueExpression('string', '');
  if (isDateType(fieldType)) {
    if (isNoDate(text)) return new ValueExpression('string', '');
    return toDate(text, isMomentType(fieldType) ? 'datetime' : 'date');
  }
  const isNumber = isNumberType(fieldType) && !isAmountType(fieldType) && Number.isFinite(Number(text));
  return isNumber ? new ValueExpression('number', Number(text)) : new ValueExpression('string', text);
}

/** Users can empty these amounts: then there is none. */
const OPTIONAL_AMOUNTS = ['discount_amount', 'shipping'];

/** The value of a record's field in its formulas. */
export function readField(name: string, value: unknown, type?: string): Expression {
  const isNone = OPTIONAL_AMOUNTS.includes(name) && (value ?? '') === '';
  return toExpression(isNone ? 0 : value, type);
}

/** Whether a field has one of the values in a condition, which may write a flag as "1". */
export function hasOneOf(wanted: Value[], value: unknown, fieldType?: string): boolean {
  const read = (each: unknown) => toExpression(each, fieldType).evaluate();
  return includesLoosely(wanted.map(read), read(value));
}

function toDate(text: string, kind: DateValue['kind']): Expression {
  // A date is the same everywhere, so this drops any time and time zone that the server adds.
  const date: DateValue = dayjs(kind === 'date' ? text.slice(0, 10) : text).toDate();
  if (Number.isNaN(date.getTime())) return new ValueExpression('string', text);
  date.kind = kind;
  return new ValueExpression('date', date);
}
