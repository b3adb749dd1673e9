import { toDecimal } from '../framework/utils/decimals.ts';
import { parseDate } from './dates.ts';

/** A date and time, or a whole day if its kind says so. */
export interface DateValue extends Date {
  kind?: 'date' | 'datetime';
}

/** The result of an expression. True and false are the texts "true" and "false". */
export type Value = undefined | number | string | DateValue | Value[];

/** An expression is invalid or can't be evaluated. The message names the function. */
export class ExpressionError extends Error {
  override name = 'ExpressionError';
}

export function toBoolean(condition: unknown): 'true' | 'false' {
  return condition ? 'true' : 'false';
}

/** Whether a value counts as true. Among texts, only "1" and "true" do. */
export function isTruthy(value: Value | boolean): boolean {
  return typeof value === 'string' ? value === '1' || value === 'true' : Boolean(value);
}

/** Whether the value is a number, or a text that is one without its group separators. */
export function isNumeric(value: Value): boolean {
  const number = toDecimal(typeof value === 'string' ? value.replaceAll(',', '') : value);
  return number !== undefined && Number.isFinite(number.toNumber());
}

/**
 * Compares loosely: a text equals the number or the date that it contains. A list equals itself or a text that reads
 * the same. A date also equals another date with the same time.
 */
export function isEqualLoosely(a: Value, b: Value): boolean {
  if (a instanceof Date && b instanceof Date) return a.getTime() === b.getTime();
  if (a instanceof Date && typeof b === 'string') return isEqualLoosely(a, parseDate(b) || undefined);
  if (typeof a === 'string' && b instanceof Date) return isEqualLoosely(b, a);
  if (a === undefined || b === undefined || typeof a === typeof b) return a === b;
  if (typeof a !== 'number' && typeof b !== 'number') return String(a) === String(b);
  return !(a instanceof Date || b instanceof Date) && Number(a) === Number(b);
}

export function includesLoosely(list: Value[], value: Value): boolean {
  return list.some((element) => isEqualLoosely(element, value));
}

export function toList(value: Value): Value[] {
  return Array.isArray(value) ? value : [value];
}

/**
 * Reads the number at the start of a text and skips group separators. Without a decimal point it is an integer, which
 * can be hexadecimal.
 */
export function readNumber(value: Value): number {
  const text = String(value ?? '').replaceAll(',', '');
  const number = text.includes('.')
    ? Number.parseFloat(text)
    : Number.parseInt(text, /^\s*[+-]?0x/i.test(text) ? 16 : 10);
  if (Number.isNaN(number)) throw new ExpressionError(`Error: '${text}' is not a number`);
  return number;
}
