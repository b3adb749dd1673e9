import { memoize, range, uniq } from 'lodash-es';
import type { Condition } from './statement';

/** The database refuses patterns that are too long, and each letter becomes a list of letters. */
const MOST_LETTERS = 200;

/** The accented letters of European languages. */
const ACCENTED = [0xc0, 0x250] as const;

/**
 * Compares a column with a pattern for `LIKE`, but ignores case and accents like the server. `LIKE` itself only ignores
 * the case of English letters, so texts with other letters are compared letter by letter.
 */
export function matchText(column: string, pattern: string): Condition {
  const like: Condition = { sql: `${column} LIKE ?`, params: [pattern] };
  if (pattern.length > MOST_LETTERS) return like;
  // Most values are plain, and this finds out faster.
  const isOther = isPlain(pattern) ? `${column} GLOB '*[^ -~]*' AND ` : '';
  return {
    sql: `(${like.sql} OR (${isOther}${column} GLOB ?))`,
    params: [pattern, [...pattern].map(toGlob).join('')],
  };
}

function isPlain(text: string): boolean {
  return /^[ -~]*$/.test(text);
}

function toGlob(character: string): string {
  if (character === '%') return '*';
  if (character === '_') return '?';
  if (/[*?[]/.test(character)) return `[${character}]`;
  return /\p{L}/u.test(character) ? `[${listVariants(character)}]` : character;
}

/** The letter in both cases, with and without accents. */
const listVariants = memoize((letter: string): string => {
  const base = removeAccent(letter);
  const others = range(...ACCENTED).map((code) => String.fromCodePoint(code));
  const same = others.filter((other) => removeAccent(other) === base);
  const cases = [base, letter].flatMap((each) => [each.toLowerCase(), each.toUpperCase()]);
  // Some letters have no single capital: that of "ß" is "SS".
  return uniq([...cases.filter((each) => [...each].length === 1), ...same]).join('');
});

function removeAccent(letter: string): string {
  return (letter.normalize('NFD')[0] ?? letter).toLowerCase();
}
