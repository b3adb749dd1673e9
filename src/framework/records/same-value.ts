import { isEmpty, isNil, isObject } from 'lodash-es';

/** A time with a time zone, which servers write in different ways. */
const MOMENT = /^\d{4}-\d\d-\d\dT[\d:.]+(Z|[+-]\d\d:?\d\d)$/;

/**
 * Whether two values are equal, even if only one has been to the server and back. That can turn numbers and flags into
 * text, change time zones, and add members to objects.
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
