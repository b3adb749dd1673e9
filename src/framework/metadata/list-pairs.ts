import type { ListStrings } from './metadata-types';

/** The entries of a list of texts in their order. A list without keys of its own is keyed by position. */
export function toPairs(list: ListStrings): [key: string, text: string][] {
  if (!Array.isArray(list)) return Object.entries(list);
  return list.map((entry, index) =>
    Array.isArray(entry) ? [String(entry[0]), entry[1]] : [String(index), entry],
  );
}
