import { uniqBy } from 'lodash-es';
import { isValidEmailAddress } from '../../../../framework/utils/text';

/** "Ann <ann@x.example>", where the parts of a name in quotes can contain any character, or only an address. */
const ENTRIES = /(?:[^<>;@"]*(?:"(?:\\.|[^"\\])*"[^<>;@",]*)*|'[^']*'\s*)<([^<>]*)>|[^\s;,<>]+/g;
const QUOTES = /^['"]|['"]$/g;

/**
 * Reads addresses as people copy them from other e-mails: with or without names, one or several. Returns nothing if the
 * text contains anything else, such as the beginning of a name.
 */
export function readAddressList(text: string): string[] {
  // A copied link starts like this.
  const entries = text.replaceAll('mailto:', '').matchAll(ENTRIES);
  const addresses = Array.from(entries, ([entry, address = entry]) => address.trim().replace(QUOTES, ''));
  return addresses.every(isValidEmailAddress) ? uniqBy(addresses, (address) => address.toLowerCase()) : [];
}
