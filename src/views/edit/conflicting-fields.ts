import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import type { Attributes } from '../../framework/records/model';
import { isSameValue } from '../../framework/records/same-value';

/**
 * Names of the fields that the user and another user have changed to different values. Values that the server had
 * before, or that this app has sent itself, don't count as changes by others. Lists of records never conflict: a save
 * only links and unlinks what the user has added and removed.
 */
export function findConflictingFields(own: Attributes, server: Attributes, known: Attributes[]): string[] {
  return Object.keys(own).filter(
    (name) =>
      name in server &&
      !(own[name] instanceof MixedBeanCollection) &&
      ![own, ...known].some((version) => isSameValue(version[name], server[name])),
  );
}
