import { isPlainObject } from 'lodash-es';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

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
  const primary = entries.find(({ primary_address }) => Number(primary_address ?? 0)) ?? entries[0];
  record.set({
    email: entries.map((entry) =>
      entry === primary && !Number(entry.primary_address ?? 0) ? { ...entry, primary_address: true } : entry,
    ),
    ...(record.has('email1') && { email1: primary?.email_address ?? '' }),
  });
}
