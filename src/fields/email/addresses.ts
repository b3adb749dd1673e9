import { isPlainObject, sortBy } from 'lodash-es';
import { isOn } from '../is-on';

/** One address of a person or company. Further members belong to the server. */
export interface EmailEntry {
  email_address: string;
  primary_address: boolean;
  /** The person doesn't want mail there. */
  opt_out: boolean;
  /** The address is known not to work. */
  invalid_email: boolean;
  [member: string]: unknown;
}

/** The addresses of a field's value, the primary one first. */
export function readAddresses(value: unknown): EmailEntry[] {
  // Some records have a single address as a text.
  const list = typeof value === 'string' && value ? [{ email_address: value, primary_address: true }] : value;
  const entries = Array.isArray(list) ? list.filter(isPlainObject).map(readEntry) : [];
  return sortBy(entries, (entry) => !entry.primary_address);
}

function readEntry(entry: Record<string, unknown>): EmailEntry {
  return {
    ...entry,
    email_address: String(entry.email_address ?? ''),
    primary_address: isOn(entry.primary_address),
    opt_out: isOn(entry.opt_out),
    invalid_email: isOn(entry.invalid_email),
  };
}

export function getPrimaryAddress(entries: EmailEntry[]): string {
  return entries.find((entry) => entry.primary_address)?.email_address ?? '';
}

/** The first address is the primary one. */
export function addAddress(entries: EmailEntry[], address: string): EmailEntry[] {
  const isFirst = !entries.length;
  const entry = { email_address: address, primary_address: isFirst, opt_out: false, invalid_email: false };
  return [...entries, entry];
}

export function changeEntry(entries: EmailEntry[], index: number, change: Partial<EmailEntry>): EmailEntry[] {
  return entries.map((entry, place) => (place === index ? { ...entry, ...change } : entry));
}

export function makePrimary(entries: EmailEntry[], index: number): EmailEntry[] {
  return entries.map((entry, place) => ({ ...entry, primary_address: place === index }));
}

/** Without the primary address the first one that is left takes its place. */
export function removeEntry(entries: EmailEntry[], index: number): EmailEntry[] {
  const rest = entries.toSpliced(index, 1);
  return entries[index]?.primary_address ? makePrimary(rest, 0) : rest;
}
