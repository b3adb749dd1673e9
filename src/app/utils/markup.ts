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

/** Punctuation after an address, and everything from an escaped quote or tag on. */
const AFTER_LINK = /(?:&(?:quot|#39|lt|gt);.*|[.,:!?)\]]|(?<!&[a-z]+);)+$/i;

/** Makes an anchor of every web address in text whose markup characters are escaped. */
export function formatLinks(text: string): string {
  return (text || '').replace(LINK, (match) => {
    const link = match.replace(AFTER_LINK, '');
    const target = urlHasProtocolRegExp.test(link) ? link : `http://${link}`;
    return `<a href="${target}">${link}</a>${match.slice(link.length)}`;
  });
}
