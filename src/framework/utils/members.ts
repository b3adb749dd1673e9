import { isObject } from 'lodash-es';

/**
 * Reads what comes from outside, such as an answer of the server: the members of an object, each to be looked at,
 * and none for any other value.
 *
 *     const { error } = membersOf(answer);
 */
export function membersOf(value: unknown): Record<string, unknown> {
  return hasMembers(value) ? value : {};
}

function hasMembers(value: unknown): value is Record<string, unknown> {
  return isObject(value);
}
