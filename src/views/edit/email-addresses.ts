import { isPlainObject } from 'lodash-es';
import { findMainAddress, getMainAddress } from '../../framework/records/main-address';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isOn } from '../../framework/utils/is-on';

interface AddressEntry {
  email_address?: string;
  primary_address?: boolean | string;
}

/**
 * Removes entries without an address. Makes sure that one address is the primary one, and that the separate field for
 * it matches the list.
 */
export function tidyEmailAddresses(record: TarvoBean): void {
  const list = record.get('email');
  if (!Array.isArray(list)) return;
  const entries: AddressEntry[] = list.filter((entry) => isPlainObject(entry) && entry.email_address);
  const primary = findMainAddress(entries);
  record.set({
    email: entries.map((entry) =>
      entry === primary && !isOn(entry.primary_address) ? { ...entry, primary_address: true } : entry,
    ),
    ...(record.has('email1') && { email1: getMainAddress(entries) }),
  });
}
