import type { ListStrings } from './metadata-types';

/** The entries of an option list in their order. If the list has no keys, the index is the key. */
export function toPairs(list: ListStrings): [key: string, text: string][] {
  if (!Array.isArray(list)) return Object.entries(list);
  return list.map((entry, index) =>
    Array.isArray(entry) ? [String(entry[0]), entry[1]] : [String(index), entry],
  );
}
