import { isLongTextType, isRecordNameType, isTextType } from '../../framework/metadata/field-types';
import type { FieldDefinition, ModuleMetadata } from '../../framework/metadata/metadata-types';
import { membersOf } from '../../framework/utils/members';
import type { SqlValue } from '../../plugins/platform-calls';
import { anyOf, type Condition } from './statement';

/*
 * Searches, filters and sort orders ignore case and accents, as on the server. The database only ignores the case of English
 * letters, so a text with any others is stored a second time, next to it, in its folded form. Most texts don't need that.
 */

/** Without accents, in lower case. */
export function fold(text: string): string {
  return text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();
}

/** Texts that the database can compare by itself. */
const isPlain = (text: string) => /^[\0-\x7f]*$/.test(text);

/** The folded form to store next to a text; null if it isn't needed. */
export function toFolded(text: SqlValue | undefined): string | null {
  return typeof text !== 'string' || isPlain(text) ? null : fold(text);
}

/** Whether texts of this field can get a folded form. Long texts only get one if users can search or filter by them. */
export function isFolded({ name, type, ...field }: FieldDefinition, { filters }: ModuleMetadata): boolean {
  if (!isLongTextType(type)) return isTextType(type) || isRecordNameType(type);
  const isOffered = Object.values(filters ?? {}).some((group) => name in membersOf(group?.meta?.fields));
  return isOffered || Boolean(field.unified_search || field.full_text_search);
}

/** The forms in which a text is looked for. Keys have no folded form, and are compared as they are. */
export function listForms(text: string): string[] {
  return isPlain(text) ? [text] : [fold(text), text];
}

/** Finds a text, by default anywhere in the column. `toPattern` gets it with the wildcards of `LIKE` escaped. */
export function matchText(column: string, text: string, toPattern?: (part: string) => string): Condition {
  const conditions = listForms(text).map((form) => contains(column, form, toPattern));
  return anyOf(conditions) ?? contains(column, text, toPattern);
}

/** Finds a part of a text as it is, except for the case of English letters. */
export function contains(column: string, text: string, toPattern = (part: string) => `%${part}%`): Condition {
  const part = text.replace(/[\\%_]/g, '\\$&');
  return { sql: `${column} LIKE ? ESCAPE '\\'`, params: [toPattern(part)] };
}

/** Characters between the digits of phone numbers, with a space and a protected one. */
const SEPARATORS = [' ', '\u00a0', '(', ')', '/', '.', '-'];

/** More words than any name has. */
const MOST_WORDS = 20;

/** The words of a search text. A comma alone is searched as it is. */
export function splitWords(text: string): string[] {
  const words = text.split(/[\s,]+/, MOST_WORDS).filter(Boolean);
  return words.length ? words : [text.trim()];
}

/** Finds a word. A number is also found if it is written with other separators. */
export function matchWord(column: string, word: string): Condition {
  const isNumber = /\d/.test(word) && !/[^\d+()/.-]/.test(word);
  if (!isNumber) return matchText(column, word);
  const joined = SEPARATORS.reduce((sql, separator) => `REPLACE(${sql}, '${separator}', '')`, column);
  return matchText(joined, word.replace(/\D/g, ''));
}
