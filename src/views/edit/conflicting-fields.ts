import type { Attributes } from '../../framework/records/model';
import { isSameValue } from '../../framework/records/same-value';

/**
 * Names of the fields that the user and somebody else have changed to different values. What the server had before, and
 * what this app has sent itself, is nobody else's change.
 */
export function findConflictingFields(own: Attributes, server: Attributes, known: Attributes[]): string[] {
  return Object.keys(own).filter(
    (name) => name in server && ![own, ...known].some((version) => isSameValue(version[name], server[name])),
  );
}
