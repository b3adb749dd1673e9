import type { Town } from '../words/towns.ts';
import type { Random } from './random.ts';

/** The fields of an address in a town, with a random street and number. */
export function address(group: string, { name, region, postalCode, country }: Town, random: Random) {
  return {
    [`${group}_street`]: random.fill(random.pick(country.streets)),
    [`${group}_postalcode`]: random.fill(postalCode),
    [`${group}_city`]: name,
    [`${group}_state`]: region,
    [`${group}_country`]: country.name,
  };
}

/** An email address in the format of records. The first address of a record is the primary one. */
export function emailAddress(text: string, more: { [flag: string]: boolean } = {}) {
  return { email_address: text, primary_address: true, opt_out: false, invalid_email: false, ...more };
}
