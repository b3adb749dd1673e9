import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import type { ModuleAccess, SampleUser } from '../data/index.ts';
import { firstStates } from '../data/reports.ts';
import { hashOf } from './hash.ts';

/** A user who can sign in, with the data that isn't in their record in the module Users. */
export interface CrmUser {
  id: string;
  isAdministrator: boolean;
  preferences: Record<string, unknown>;
  acl: Record<string, ModuleAccess>;
  /** Whether the user has accepted cookies. */
  cookieConsent: boolean;
  /** The accounts from which the user can send emails: id to the sender that recipients see. */
  mailAccounts: Record<string, string>;
  /** Data that the user's clients store on the server between visits. */
  lastStates: Record<string, unknown>;
}

/** Changes with the user's preferences and rights, so that clients know when to fetch them again. */
export function hashOfUser({ preferences, acl }: CrmUser): string {
  return hashOf([preferences, acl]);
}

/** Converts an amount from the company's currency to the one that the user prefers. */
export function toOwnCurrency({ preferences }: CrmUser, amount: number): number {
  return amount * (Number(preferences.currency_rate) || 1);
}

/** The users who can sign in. Passwords are only stored as hashes. */
export class Users {
  readonly #key = randomBytes(32);
  readonly #byId = new Map<string, CrmUser>();
  readonly #idByName = new Map<string, string>();
  readonly #digests = new Map<string, Buffer>();

  constructor(samples: SampleUser[]) {
    for (const {
      id,
      user_name,
      password,
      type,
      preferences,
      acl,
      cookie_consent,
      mail_accounts = {},
    } of samples) {
      this.#idByName.set(user_name, id);
      this.#digests.set(id, this.#digest(password));
      this.#byId.set(id, {
        id,
        isAdministrator: type === 'admin',
        preferences: { ...preferences },
        acl,
        cookieConsent: cookie_consent === true,
        mailAccounts: mail_accounts,
        lastStates: firstStates(id),
      });
    }
  }

  ids(): Iterable<string> {
    return this.#byId.keys();
  }

  find(id: string): CrmUser | undefined {
    return this.#byId.get(id);
  }

  /** Finds the user with this name and password. */
  identify(name: unknown, password: unknown): CrmUser | undefined {
    const user = this.#byId.get(this.#idByName.get(String(name)) ?? '');
    return user && this.hasPassword(user, password) ? user : undefined;
  }

  hasPassword(user: CrmUser, password: unknown): boolean {
    const digest = this.#digests.get(user.id);
    return typeof password === 'string' && !!digest && timingSafeEqual(digest, this.#digest(password));
  }

  setPassword(user: CrmUser, password: string): void {
    this.#digests.set(user.id, this.#digest(password));
  }

  #digest(password: string): Buffer {
    return createHmac('sha256', this.#key).update(password).digest();
  }
}
