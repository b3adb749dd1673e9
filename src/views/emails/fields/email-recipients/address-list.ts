import { uniqBy } from 'lodash-es';
import { isValidEmailAddress } from '../../../../framework/utils/text';

/** A name or an address in quotes, and the bracket behind a name. Only names in double quotes can contain any character. */
const QUOTED = /(?:"((?:\\.|[^"\\])*)"|'([^'\s<>]+)')(\s*<)?/g;

/** "Ann <ann@x.example>", or only an address. */
const ENTRIES = /[^<>;@]*<([^<>]*)>|[^\s;,<>]+/g;

/**
 * Reads addresses as people copy them from other e-mails: with or without names, one or several. Returns nothing if the
 * text contains anything else, such as the beginning of a name.
 */
export function readAddressList(text: string): string[] {
  const unquoted = text.replace(QUOTED, (_match, double?: string, single?: string, bracket?: string) => {
    const content = double ?? single ?? '';
    return bracket ?? (isValidEmailAddress(content) ? content : '');
  });
  // A copied link starts like this.
  const entries = unquoted.replaceAll('mailto:', '').matchAll(ENTRIES);
  const addresses = Array.from(entries, ([entry, address = entry]) => address.trim());
  return addresses.every(isValidEmailAddress) ? uniqBy(addresses, (address) => address.toLowerCase()) : [];
}
