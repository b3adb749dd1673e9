import { isPlainObject } from 'lodash-es';
import { membersOf } from '../utils/members';
import type { Metadata } from './metadata-types';

/**
 * Merges metadata into the stored metadata. Tables are merged entry by entry. Everything else, and the members in
 * `_override_values`, is replaced.
 */
export function mergeMetadata(stored: Metadata, { _override_values = [], ...incoming }: Metadata): Metadata {
  const members = Object.entries(incoming).map(([name, value]) => {
    const isMerged = name in stored && isPlainObject(value) && !_override_values.includes(name);
    return [name, isMerged ? { ...membersOf(stored[name]), ...membersOf(value) } : value];
  });
  return { ...stored, ...Object.fromEntries(members) };
}
