import { uniqBy } from 'lodash-es';
import { isValidEmailAddress } from '../../../../framework/utils/text';

/** Text in quotes. Only double ones can contain spaces, brackets, and escaped quotes. */
const QUOTED = /"((?:\\.|[^"\\])*)"|'([^'\s<>]+)'/g;
/** A name in quotes, before its address in brackets. */
const QUOTED_NAME = new RegExp(`(?:${QUOTED.source})\\s*(?=<)`, 'g');

/** An address in brackets, with the name before it. */
const NAMED = /[^<>;@]*<([^<>]*)>/;
const PLAIN = /[^\s;,<>]+/;
const ENTRY = new RegExp(`${NAMED.source}|${PLAIN.source}`, 'g');

/**
 * Reads addresses as people copy them from other e-mails: with or without names, one or several. Returns nothing if the
 * text contains anything else, such as the beginning of a name.
 */
export function readAddressList(text: string): string[] {
  const unquoted = text
    .replace(QUOTED_NAME, '')
    .replace(QUOTED, (_match, double?: string, single?: string) => {
      const content = double ?? single ?? '';
      return isValidEmailAddress(content) ? content : '';
    });
  // A copied link starts like this.
  const entries = unquoted.replaceAll('mailto:', '').matchAll(ENTRY);
  const addresses = Array.from(entries, ([entry, address = entry]) => address.trim());
  return addresses.every(isValidEmailAddress) ? uniqBy(addresses, (address) => address.toLowerCase()) : [];
}
