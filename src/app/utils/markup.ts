import { unescape as unescapeMarkup } from 'lodash-es';
import { escapeHtml } from '../../framework/utils';
import { urlHasProtocolRegExp } from '../../framework/utils/urls';

interface TextOptions {
  stringToTransform: string;
  /** Has no effect. Links are also recognized in escaped text. */
  allowUrlChars?: boolean;
}

/** Escapes a user's text for use in markup. */
export function stringToHtmlEntities({ stringToTransform }: TextOptions): string {
  return escapeHtml(stringToTransform);
}

/** Escapes a single character, for text that is built piece by piece. */
export const charToHtmlEntity: (character: string) => string = escapeHtml;

/** Entities that servers and templates write, in addition to those of `escapeHtml`. */
const OTHER_ENTITIES = new Map([
  ['&#039;', "'"],
  ['&#x27;', "'"],
  ['&#x60;', '`'],
  ['&#x3D;', '='],
]);

/** Restores the original text. */
export function htmlEntitiesToString({ stringToTransform }: TextOptions): string {
  const text = stringToTransform.replace(/&#\w+;/g, (entity) => OTHER_ENTITIES.get(entity) ?? entity);
  return unescapeMarkup(text);
}

/** Web addresses as people write them. They contain no spaces, quotes or tags. */
const LINK = /\b(?:https?:\/\/|ftp:\/\/|www\.)[^\s<>"'`]+/gi;

/** An escaped quote or tag, which ends an address. */
const ESCAPED_END = /&(?:quot|#39|lt|gt);/i;
const PUNCTUATION = /[.,:;!?)\]]/;
/** An escaped character. Its semicolon isn't punctuation. */
const ENTITY = /&[a-z]{2,6};$/i;

/** Returns where an address ends. Trailing punctuation belongs to the sentence around it. */
function findLinkEnd(text: string): number {
  let end = text.search(ESCAPED_END);
  if (end < 0) end = text.length;
  while (PUNCTUATION.test(text.charAt(end - 1)) && !ENTITY.test(text.slice(Math.max(0, end - 8), end)))
    end -= 1;
  return end;
}

/** Converts every web address to a link. The text must already be escaped. */
export function formatLinks(text: string): string {
  return (text || '').replace(LINK, (match) => {
    const link = match.slice(0, findLinkEnd(match));
    const target = urlHasProtocolRegExp.test(link) ? link : `http://${link}`;
    return `<a href="${target}">${link}</a>${match.slice(link.length)}`;
  });
}
