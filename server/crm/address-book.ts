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

/** Every email address that the server has seen: one address is the same for everybody who has it. */
export class AddressBook {
  readonly #addresses = new Map<string, EmailAddress>();

  /** Enters the addresses of the first data. */
  constructor(schema: Schema, records: RecordStore) {
    for (const module of schema.modules.keys()) {
      for (const record of records.all(module)) {
        if (Array.isArray(record.email)) record.email = this.readList(record.email);
      }
    }
  }

  /** The address as the server knows it; a new one is entered. */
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

  /** The address that a client names by its id. */
  find(id: unknown): EmailAddress | undefined {
    return [...this.#addresses.values()].find((address) => address.id === id);
  }

  /** Brings a list of addresses into the stored form: without empty ones, and exactly one is the primary one. */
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

/** The list after its primary address was replaced; an empty text takes it away. */
export function withPrimary(list: unknown, address: string): Record<string, unknown>[] {
  const entries = (Array.isArray(list) ? list : []).filter(isObject);
  const others = entries.filter((entry) => !entry.primary_address && entry.email_address !== address);
  return address === '' ? others : [{ email_address: address, primary_address: true }, ...others];
}
