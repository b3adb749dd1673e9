import { isObject, mapValues } from 'lodash-es';

/**
 * Reads data from outside, such as a server's answer. Returns the members of an object with unknown types, or an empty
 * object for any other value.
 *
 *     const { error } = membersOf(answer);
 */
export function membersOf(value: unknown): Record<string, unknown> {
  return hasMembers(value) ? value : {};
}

/** The members of each object in a list, or an empty list for any other value. */
export function listOf(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.map(membersOf) : [];
}

/** The records in a server's answer, or an empty list. */
export function recordsOf(answer: unknown): Record<string, unknown>[] {
  return listOf(membersOf(answer).records);
}

/** The texts in a server's answer, such as the labels of options. */
export function textsOf(answer: unknown): Record<string, string> {
  return mapValues(membersOf(answer), (text) => String(text ?? ''));
}

function hasMembers(value: unknown): value is Record<string, unknown> {
  return isObject(value);
}
