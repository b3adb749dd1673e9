import { randomUUID } from 'node:crypto';
import { ApiError } from '../http/api-error.ts';
import { isObject } from '../http/api-request.ts';
import { toFlag } from './field-kinds.ts';
import type { RecordStore } from './record-store.ts';
import type { Schema } from './schema.ts';

export interface EmailAddress {
  id: string;
  email_address: string;
  opt_out: boolean;
  invalid_email: boolean;
}

/** An address in the list of one person or company. */
export interface AddressEntry {
  email_address: string;
  email_address_id: string;
  primary_address: boolean;
  opt_out: boolean;
  invalid_email: boolean;
}

/** All email addresses that the server knows. People who share an address share one entry. */
export class AddressBook {
  readonly #addresses = new Map<string, EmailAddress>();

  /** Adds the addresses of the initial data. */
  constructor(schema: Schema, records: RecordStore) {
    for (const module of schema.modules.keys()) {
      for (const record of records.all(module)) {
        if (Array.isArray(record.email)) record.email = this.readList(record.email);
      }
    }
  }

  /** Finds an address, or adds it if it's new. */
  enter(text: string, flags: Partial<EmailAddress> = {}): EmailAddress {
    const email_address = text.trim();
    if (!/^[^\s@]+@[^\s@]+$/.test(email_address)) {
      throw new ApiError('invalid_parameter', `Invalid email address: ${email_address}`);
    }
    const key = email_address.toLowerCase();
    const known = this.#addresses.get(key);
    if (known) return known;
    const address = { id: randomUUID(), email_address, opt_out: false, invalid_email: false, ...flags };
    this.#addresses.set(key, address);
    return address;
  }

  /** The address with the id that a client sent. */
  find(id: unknown): EmailAddress | undefined {
    return [...this.#addresses.values()].find((address) => address.id === id);
  }

  /** Converts a list of addresses to its stored form: without empty ones, and with exactly one primary address. */
  readList(value: unknown): AddressEntry[] {
    const entries = (Array.isArray(value) ? value : [])
      .filter(isObject)
      .filter((entry) => entry.email_address);
    const primary = Math.max(
      0,
      entries.findIndex((entry) => toFlag(entry.primary_address)),
    );
    return entries.map((entry, index) => {
      const flags = {
        opt_out: toFlag(entry.opt_out) ?? false,
        invalid_email: toFlag(entry.invalid_email) ?? false,
      };
      const { id, email_address } = this.enter(String(entry.email_address), flags);
      return { email_address, email_address_id: id, primary_address: index === primary, ...flags };
    });
  }
}

/** Returns the list with a new primary address; an empty text removes it. */
export function withPrimary(list: unknown, address: string): Record<string, unknown>[] {
  const entries = (Array.isArray(list) ? list : []).filter(isObject);
  const others = entries.filter((entry) => !entry.primary_address && entry.email_address !== address);
  return address === '' ? others : [{ email_address: address, primary_address: true }, ...others];
}
