const MOST_REMEMBERED = 200_000;

/**
 * Cache, because folding thousands of names takes longer than filtering and sorting them, and lists need the same names
 * again.
 */
const remembered = new Map<string, string>();

/** Converts a text for searching and sorting: without accents, in lower case. */
export function fold(text: string): string {
  const known = remembered.get(text);
  if (known !== undefined) return known;
  const folded = text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();
  if (remembered.size >= MOST_REMEMBERED) remembered.clear();
  remembered.set(text, folded);
  return folded;
}
