import { unescape as unescapeMarkup } from 'lodash-es';
import { escapeHtml } from '../../framework/utils';
import { urlHasProtocolRegExp } from '../../framework/utils/urls';

interface TextOptions {
  stringToTransform: string;
  /** No character of an address needs an entity, so links stay recognisable either way. */
  allowUrlChars?: boolean;
}

/** Text that a user wrote, safe to stand in markup. */
export function stringToHtmlEntities({ stringToTransform }: TextOptions): string {
  return escapeHtml(stringToTransform);
}

/** One character, for text that is put together piece by piece. */
export const charToHtmlEntity: (character: string) => string = escapeHtml;

/** The text as the user wrote it. Servers write the apostrophe with a zero in front. */
export function htmlEntitiesToString({ stringToTransform }: TextOptions): string {
  return unescapeMarkup(stringToTransform.replaceAll('&#039;', '&#39;'));
}

/** Addresses as people write them. Neither blanks nor quotes nor tags are part of one. */
const LINK = /\b(?:https?:\/\/|ftp:\/\/|www\.)[^\s<>"'`]+/gi;

/** An escaped quote or tag: an address ends before it. */
const ESCAPED_END = /&(?:quot|#39|lt|gt);/i;
const PUNCTUATION = /[.,:;!?)\]]/;
/** The semicolon of an escaped character is no punctuation. */
const ENTITY = /&[a-z]{2,6};$/i;

/** Where an address ends in a text that goes on behind it: punctuation there belongs to the sentence. */
function findLinkEnd(text: string): number {
  let end = text.search(ESCAPED_END);
  if (end < 0) end = text.length;
  while (PUNCTUATION.test(text.charAt(end - 1)) && !ENTITY.test(text.slice(Math.max(0, end - 8), end)))
    end -= 1;
  return end;
}

/** Makes an anchor of every web address in text whose markup characters are escaped. */
export function formatLinks(text: string): string {
  return (text || '').replace(LINK, (match) => {
    const link = match.slice(0, findLinkEnd(match));
    const target = urlHasProtocolRegExp.test(link) ? link : `http://${link}`;
    return `<a href="${target}">${link}</a>${match.slice(link.length)}`;
  });
}
