const WORD_START = /^[\p{L}\p{N}_]+/u;
const WORD_END = /[\p{L}\p{N}_]$/u;
const ENTITY = /&#?\w+;/g;
const OPEN_TAG = /<([a-z]+)[^<>]*>[^<]*$/i;
const NAME_PARTS = /[\p{L}\p{N}][\p{L}\p{N}\p{M}'’]*/gu;

/** Escapes text for use in a regular expression. */
export { escapeRegExp } from 'lodash-es';

/** Removes empty lines at the end. */
export function stripLastEmptyStrings(text: string): string {
  return text.replace(/[\r\n]+$/, '');
}

/** Replaces the first id of the form 8-4-4-4-12 in the text. */
export function replaceGuid(text: string, replacement: string): string {
  return text.replace(/\w{8}(?:-\w{4}){3}-\w{12}/, () => replacement);
}

export function truncateString(given?: string | null, length = 20): string {
  const text = given ?? '';
  return text.length > length ? `${text.slice(0, length)}...` : text;
}

/** Shortens a comment without cutting through a tag, a word or an escaped character. */
export function truncateComment(text: string, limit?: number): string {
  if (!limit || text.length <= limit) return text;
  const cutEntity = [...text.matchAll(ENTITY)].find(({ 0: entity, index }) => {
    return index < limit && index + entity.length > limit;
  });
  const end = cutEntity ? cutEntity.index + cutEntity[0].length : limit;
  const kept = text.slice(0, end);
  const tagStart = kept.lastIndexOf('<');
  if (tagStart > kept.lastIndexOf('>')) {
    const tagged = text.slice(tagStart).match(/^.*?\/[a-z]+>/is)?.[0] ?? text.slice(tagStart);
    return (text.slice(0, tagStart) + tagged).trim();
  }
  const endOfWord = WORD_END.test(kept) ? text.slice(end).match(WORD_START)?.[0] : '';
  return closeTag((kept + (endOfWord ?? '')).trim());
}

/** Closes a tag that is still open at the end. Otherwise a link would include everything that follows. */
function closeTag(markup: string): string {
  const [, name] = markup.match(OPEN_TAG) ?? [];
  return name ? `${markup}</${name}>` : markup;
}

/** Returns a file name that is valid on every file system. */
export function sanitizeFileName(name?: string | null): string {
  return (name ?? '').replace(/[^\w.\s-]/g, '_');
}

/** Returns a signed 32-bit hash of the text. */
export function getHashCode(text: string): number {
  let hash = 0;
  for (let index = 0; index < text.length; index++) hash = (Math.imul(31, hash) + text.charCodeAt(index)) | 0;
  return hash;
}

/** Returns the first letters of the first two words of a name. */
export function getInitials(name: string): string {
  const words = name.match(NAME_PARTS) ?? [];
  const letters = words.slice(0, 2).map((word) => String.fromCodePoint(word.codePointAt(0) ?? 0));
  return letters.join('').toUpperCase();
}
