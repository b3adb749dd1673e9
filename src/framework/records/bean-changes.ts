import { isEqual, isObject, omit, union } from 'lodash-es';
import { membersOf } from '../utils/members';
import { deepCopy } from '../utils/objects';
import { MixedBeanCollection } from './mixed-bean-collection';
import type { Attributes } from './model';

/**
 * A copy of a record's values that later changes don't reach. The related records of a collection-type field
 * are copied as the server would send them.
 */
export function copyAttributes(attributes: Attributes): Attributes {
  return Object.fromEntries(Object.entries(attributes).map(([name, value]) => [name, copyValue(value)]));
}

function copyValue(value: unknown): unknown {
  // Most values are texts: no need to walk through them.
  if (!isObject(value)) return value;
  if (!(value instanceof MixedBeanCollection)) return deepCopy(value);
  const records = value.map((record) => copyAttributes(record.attributes));
  return value.next_offset === undefined ? { records } : { records, next_offset: value.next_offset };
}

/** What changed in a record's own access rights: the fields, and whether anything changed at all. */
export function getAccessChanges(before: unknown, after: unknown): { fields: string[]; hasChanged: boolean } {
  const [old, present] = [membersOf(before), membersOf(after)];
  const [oldFields, presentFields] = [membersOf(old.fields), membersOf(present.fields)];
  const names = union(Object.keys(oldFields), Object.keys(presentFields));
  const fields = names.filter((name) => !isEqual(oldFields[name], presentFields[name]));
  return { fields, hasChanged: fields.length > 0 || !isEqual(omit(old, 'fields'), omit(present, 'fields')) };
}
