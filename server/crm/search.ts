import { escape as escapeMarkup, escapeRegExp } from 'lodash-es';
import { mayField } from './access.ts';
import { readerOf } from './field-readers.ts';
import { fold } from './fold.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';

/** A search result. */
export interface Hit {
  scope: Scope;
  record: StoredRecord;
  /** The texts that contain one of the words, by field. */
  found: Record<string, string>;
  /** How well the record matches: the beginning of the name counts most. */
  rank: number;
}

/**
 * The words of a search text, such as "Lopes, Teresa". A record has to contain all of them. A comma alone is searched as
 * it is.
 */
export function wordsOf(text: string): string[] {
  const words = fold(text).split(/[\s,]+/);
  return (words.some(Boolean) ? words : [text.trim()]).filter(Boolean);
}

/** Phone numbers are written in many ways, so a number is also found with other characters between its digits. */
function patternOf(word: string): string {
  const isNumber = /\d/.test(word) && !/[^\d+()/.-]/.test(word);
  return isNumber ? word.replace(/\D/g, '').split('').join('[\\s()/.-]*') : escapeRegExp(word);
}

/** The fields of a module that can be searched. */
export function searchFieldsOf({ crm, module }: Scope): string[] {
  const fields = [...crm.schema.module(module).fields];
  const isSearched = ([name, field]: (typeof fields)[number]) =>
    field.unified_search === true || name === 'name' || name === 'email1';
  return fields.filter(isSearched).map(([name]) => name);
}

/** The records that contain every word in one of the fields. Without words, all records match. */
export function findHits(
  scope: Scope,
  records: StoredRecord[],
  words: string[],
  fieldNames: string[],
): Hit[] {
  const { crm, user, module } = scope;
  const readers = fieldNames.flatMap((name) => {
    const read = mayField(user, 'read', module, name) && readerOf(crm, user, module, name);
    return read ? [{ name, read }] : [];
  });
  const patterns = words.map((word) => new RegExp(patternOf(word)));
  return records.flatMap((record) => {
    const texts = readers
      .filter(({ name }) => !record._acl || mayField(user, 'read', module, name, record))
      .map(({ name, read }) => ({ name, text: String(read(record) ?? '') }));
    const folded = texts.map(({ text }) => fold(text));
    if (!patterns.every((pattern) => folded.some((text) => pattern.test(text)))) return [];
    const found = texts.filter((_, index) => patterns.some((pattern) => pattern.test(folded[index] ?? '')));
    const name = folded[texts.findIndex((text) => text.name === 'name')] ?? '';
    const rank = words.some((word) => name.startsWith(word))
      ? 2
      : words.some((word) => name.includes(word))
        ? 1
        : 0;
    return [{ scope, record, rank, found: Object.fromEntries(found.map(({ name, text }) => [name, text])) }];
  });
}

/** Converts a text to markup that highlights the found words. */
export function highlight(text: string, words: string[]): string {
  const folded = fold(text);
  // If folding has changed the length, positions in the folded text don't fit the original.
  if (words.length === 0 || folded.length !== text.length) return escapeMarkup(text);
  let markup = '';
  let end = 0;
  for (const { 0: word, index } of folded.matchAll(new RegExp(words.map(patternOf).join('|'), 'g'))) {
    markup += `${escapeMarkup(text.slice(end, index))}<strong>${escapeMarkup(text.slice(index, index + word.length))}</strong>`;
    end = index + word.length;
  }
  return markup + escapeMarkup(text.slice(end));
}
