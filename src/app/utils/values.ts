import { isEmpty } from 'lodash-es';

const LARGEST_INT64 = 2n ** 63n - 1n;

/** A record with the members of both; where both have one, the resolver decides, by default for the second's. */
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

/** Whether the value says nothing: absent, an empty text, list or record, a boolean, or no finite number. */
export function isEmptyValue(value: unknown): boolean {
  return typeof value === 'number' ? !Number.isFinite(value) : isEmpty(value);
}

export function isValidDate(value: unknown): value is Date {
  return value instanceof Date && !Number.isNaN(value.getTime());
}

/** Whether the value is a whole number that a database can hold in 64 bits. */
export function isInt64(value: string | number | bigint): boolean {
  try {
    return BigInt(value) <= LARGEST_INT64;
  } catch {
    return false;
  }
}
