const LETTER = /[\p{L}\p{N}_]/u;

/** Text that a regular expression takes literally. */
export { escapeRegExp } from 'lodash-es';

/** Drops empty lines at the end. */
export function stripLastEmptyStrings(text: string): string {
  return text.replace(/\n+$/, '');
}

/** Replaces the first identifier of the form 8-4-4-4-12 in the text. */
export function replaceGuid(text: string, replacement: string): string {
  return text.replace(/\w{8}(?:-\w{4}){3}-\w{12}/, () => replacement);
}

export function truncateString(text = '', length = 20): string {
  return text.length > length ? `${text.slice(0, length)}...` : text;
}

/** The first part of a comment, with the tag or word that the limit would cut through. */
export function truncateComment(text: string, limit?: number): string {
  if (!limit || text.length <= limit) return text;
  const [kept, rest] = [text.slice(0, limit), text.slice(limit)];
  return (kept + getEndOfUnit(kept, rest)).trim();
}

function getEndOfUnit(kept: string, rest: string): string {
  const isInTag = kept.lastIndexOf('<') > kept.lastIndexOf('>');
  if (isInTag) return rest.match(/^.*?\/[a-z]+>/is)?.[0] ?? rest;
  return LETTER.test(kept.slice(-1)) ? (rest.match(/^[\p{L}\p{N}_]+/u)?.[0] ?? '') : '';
}

/** A name under which every file system takes the file. */
export function sanitizeFileName(name = ''): string {
  return name.replace(/[^\w.\s-]/g, '_');
}

/** A signed 32-bit number that stands for the text. */
export function getHashCode(text: string): number {
  let hash = 0;
  for (let index = 0; index < text.length; index++) hash = (Math.imul(31, hash) + text.charCodeAt(index)) | 0;
  return hash;
}
