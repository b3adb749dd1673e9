import { toDecimal } from '../framework/utils/decimals.ts';

/** A moment, or a whole day when its kind says so. */
export interface DateValue extends Date {
  kind?: 'date' | 'datetime';
}

/** What an expression yields. True and false are the texts "true" and "false". */
export type Value = undefined | number | string | DateValue | Value[];

/** Something an expression can't be made or computed from. Its message names the function. */
export class ExpressionError extends Error {
  override name = 'ExpressionError';
}

export function toBoolean(condition: unknown): 'true' | 'false' {
  return condition ? 'true' : 'false';
}

/** The language's test of truth: of texts, only "1" and "true" are true. */
export function isTruthy(value: Value): boolean {
  return typeof value === 'string' ? value === '1' || value === 'true' : Boolean(value);
}

/** Whether the value is a number, or a text that is one once its group separators are gone. */
export function isNumeric(value: Value): boolean {
  const number = toDecimal(typeof value === 'string' ? value.replaceAll(',', '') : value);
  return number !== undefined && Number.isFinite(number.toNumber());
}

/** Texts equal the numbers that they read as; lists and dates are compared by their texts, or are the same. */
export function isEqualLoosely(a: Value, b: Value): boolean {
  if (a instanceof Date && b instanceof Date) return a.getTime() === b.getTime();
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
 * The number that a text begins with. Group separators are skipped; without a decimal point it is a whole number,
 * which can be hexadecimal.
 */
export function readNumber(value: Value): number {
  const text = String(value ?? '').replaceAll(',', '');
  const number = text.includes('.')
    ? Number.parseFloat(text)
    : Number.parseInt(text, /^\s*[+-]?0x/i.test(text) ? 16 : 10);
  if (Number.isNaN(number)) throw new ExpressionError(`Error: '${text}' is not a number`);
  return number;
}
