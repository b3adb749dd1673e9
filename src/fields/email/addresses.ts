import { compact, isPlainObject, sortBy } from 'lodash-es';
import { app } from '../../framework/app';
import { isOn } from '../../framework/utils/is-on';

/** One e-mail address of a person or company. The server can add other members. */
export interface EmailEntry {
  email_address: string;
  primary_address: boolean;
  /** The person doesn't want to receive mail at this address. */
  opt_out: boolean;
  /** Mail to this address is known to fail. */
  invalid_email: boolean;
  [member: string]: unknown;
}

/** Returns the addresses in a field's value, the primary one first. */
export function readAddresses(value: unknown): EmailEntry[] {
  // Some records store a single address as text.
  const list = typeof value === 'string' && value ? [{ email_address: value, primary_address: true }] : value;
  const entries = Array.isArray(list) ? list.filter(isPlainObject).map(readEntry) : [];
  return sortBy(entries, (entry) => !entry.primary_address);
}

/** Whether mail may go to an address. */
export function canTakeMail({ invalid_email, opt_out }: EmailEntry): boolean {
  return !invalid_email && !opt_out;
}

/**
 * The address for an e-mail to somebody whose addresses the user hasn't seen: the first valid one, or the first one if
 * none is valid.
 */
export function chooseAddress(value: unknown): EmailEntry | undefined {
  const entries = readAddresses(value).filter(({ email_address }) => email_address);
  return entries.find(canTakeMail) ?? entries[0];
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

/** An address in a list of people, after a note if its owner has opted out. Lists cut off the end of long texts. */
export function describeAddress({ email_address, opt_out }: Partial<EmailEntry>): string {
  return compact([opt_out && app.lang.get('LBL_EMAIL_ACTION_SET_OPT_OUT'), email_address]).join(' · ');
}

/** Adds an address. The first one becomes the primary address. */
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

/** Removes an address. If it was the primary one, the first remaining address replaces it. */
export function removeEntry(entries: EmailEntry[], index: number): EmailEntry[] {
  const rest = entries.filter((_entry, place) => place !== index);
  return entries[index]?.primary_address ? makePrimary(rest, 0) : rest;
}
