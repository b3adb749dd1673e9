import { isEmpty } from 'lodash-es';

const LARGEST_INT64 = 2n ** 63n - 1n;

/** Merges two records. If both have a member, the resolver decides. By default, the second record wins. */
export function merge<Value>(
  first: Record<string, Value> | null | undefined,
  second: Record<string, Value> | null | undefined,
  resolve: (first: Value, second: Value) => Value = (_first, value) => value,
): Record<string, Value> {
  const merged = new Map(Object.entries(first ?? {}));
  for (const [key, value] of Object.entries(second ?? {})) {
    const present = merged.get(key);
    merged.set(key, present === undefined ? value : resolve(present, value));
  }
  return Object.fromEntries(merged);
}

/**
 * Returns whether a value counts as empty: missing, an empty text, list or object, a boolean, or not a finite number.
 */
export function isEmptyOrBoolean(value: unknown): boolean {
  return typeof value === 'number' ? !Number.isFinite(value) : isEmpty(value);
}

export function isValidDate(value: unknown): value is Date {
  return value instanceof Date && !Number.isNaN(value.getTime());
}

/** Returns whether the value is an integer that fits into 64 bits, as databases store it. */
export function isInt64(value: string | number | bigint): boolean {
  try {
    return BigInt(value) <= LARGEST_INT64;
  } catch {
    return false;
  }
}
