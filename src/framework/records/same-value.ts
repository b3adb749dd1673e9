import { isEmpty, isNil, isObject } from 'lodash-es';

/** A moment with its time zone, which servers write in more than one way. */
const MOMENT = /^\d{4}-\d\d-\d\dT[\d:.]+(Z|[+-]\d\d:?\d\d)$/;

/**
 * Whether both say the same, although one went to the server and the other came back: numbers and flags as text, times
 * of other zones, and objects to which the server has added members.
 */
export function isSameValue(own: unknown, other: unknown): boolean {
  if (isBlank(own) && isBlank(other)) return true;
  if (Array.isArray(own) && Array.isArray(other)) {
    return own.length === other.length && own.every((entry, index) => isSameValue(entry, other[index]));
  }
  if (isObject(own) && isObject(other)) {
    const members = new Map(Object.entries(other));
    return Object.entries(own).every(
      ([name, value]) => isNil(value) || isSameValue(value, members.get(name)),
    );
  }
  return toText(own) === toText(other);
}

function isBlank(value: unknown): boolean {
  return isNil(value) || value === '' || value === false || (isObject(value) && isEmpty(value));
}

function toText(value: unknown): string {
  if (typeof value === 'boolean') return String(Number(value));
  const text = String(value ?? '');
  return MOMENT.test(text) ? String(Date.parse(text)) : text;
}
