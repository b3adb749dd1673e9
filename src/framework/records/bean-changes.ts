import { isEqual, isObject, omit, union } from 'lodash-es';
import { membersOf } from '../utils/members';
import { deepCopy } from '../utils/objects';
import { MixedBeanCollection } from './mixed-bean-collection';
import type { Attributes } from './model';

/**
 * Copies a record's values, so that later changes don't affect the copy. The related records in a collection-type field
 * are copied in the server's format.
 */
export function copyAttributes(attributes: Attributes): Attributes {
  return Object.fromEntries(Object.entries(attributes).map(([name, value]) => [name, copyValue(value)]));
}

function copyValue(value: unknown): unknown {
  // Most values are strings, which don't need a deep copy.
  if (!isObject(value)) return value;
  if (!(value instanceof MixedBeanCollection)) return deepCopy(value);
  const records = value.map((record) => copyAttributes(record.attributes));
  return value.next_offset === undefined ? { records } : { records, next_offset: value.next_offset };
}

/** Compares a record's own access rights: which fields have changed, and whether anything has. */
export function getAccessChanges(before: unknown, after: unknown): { fields: string[]; hasChanged: boolean } {
  const [old, present] = [membersOf(before), membersOf(after)];
  const [oldFields, presentFields] = [membersOf(old.fields), membersOf(present.fields)];
  const names = union(Object.keys(oldFields), Object.keys(presentFields));
  const fields = names.filter((name) => !isEqual(oldFields[name], presentFields[name]));
  return { fields, hasChanged: fields.length > 0 || !isEqual(omit(old, 'fields'), omit(present, 'fields')) };
}
