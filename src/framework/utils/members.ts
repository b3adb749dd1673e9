import { isObject, mapValues } from 'lodash-es';

/**
 * Reads what comes from outside, such as an answer of the server: the members of an object, each to be looked at,
 * and none for any other value.
 *
 *     const { error } = membersOf(answer);
 */
export function membersOf(value: unknown): Record<string, unknown> {
  return hasMembers(value) ? value : {};
}

/** The records in an answer of the server; none where it has no list of them. */
export function recordsOf(answer: unknown): Record<string, unknown>[] {
  const { records } = membersOf(answer);
  return Array.isArray(records) ? records.map(membersOf) : [];
}

/** The texts in an answer of the server, such as the labels of what can be chosen. */
export function textsOf(answer: unknown): Record<string, string> {
  return mapValues(membersOf(answer), (text) => String(text ?? ''));
}

function hasMembers(value: unknown): value is Record<string, unknown> {
  return isObject(value);
}
