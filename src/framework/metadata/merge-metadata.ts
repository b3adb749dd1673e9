import { isPlainObject } from 'lodash-es';
import { membersOf } from '../utils/members';
import type { Metadata } from './metadata-types';

/** Lays metadata over what is stored: tables entry by entry, all else and the members that it names as a whole. */
export function mergeMetadata(stored: Metadata, { _override_values = [], ...incoming }: Metadata): Metadata {
  const members = Object.entries(incoming).map(([name, value]) => {
    const isTable = isPlainObject(value) && !_override_values.includes(name);
    return [name, isTable ? { ...membersOf(stored[name]), ...membersOf(value) } : value];
  });
  return { ...stored, ...Object.fromEntries(members) };
}
