import { isFunction, isString } from 'lodash-es';
import { membersOf } from '../utils/members';

/** Where the tokens are kept: the device's keychain, or memory that ends with the page. */
export interface TokenStore {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
  cut(key: string): void;
}

/** The keys under which every store keeps the tokens. */
export const TOKEN_KEYS = {
  access: 'AuthAccessToken',
  refresh: 'AuthRefreshToken',
  download: 'DownloadToken',
};

/** The tokens of the current sign-in. */
export class Tokens {
  readonly #store: TokenStore;

  constructor(store: TokenStore) {
    if (![store.get, store.set, store.cut].every(isFunction)) {
      throw new Error('Failed to initialize Korvel API: key/value store provider is invalid');
    }
    this.#store = store;
  }

  get(kind: keyof typeof TOKEN_KEYS): string | null {
    const token = this.#store.get(TOKEN_KEYS[kind]);
    return isString(token) && token ? token : null;
  }

  /** Takes the tokens out of the server's answer; false when it holds no access token. */
  save(answer: unknown): boolean {
    const {
      access_token: access,
      refresh_token: refresh,
      download_token: download = access,
    } = membersOf(answer);
    if (!isString(access) || !access) return false;
    this.#store.set(TOKEN_KEYS.access, access);
    this.#store.set(TOKEN_KEYS.download, download);
    // An answer without a refresh token leaves the one in force.
    if (refresh) this.#store.set(TOKEN_KEYS.refresh, refresh);
    return true;
  }

  forget(): void {
    for (const key of Object.values(TOKEN_KEYS)) this.#store.cut(key);
  }
}

/** Keeps values as long as the page lives. */
export function createMemoryStore(): TokenStore {
  const values = new Map<string, unknown>();
  return {
    get: (key) => values.get(key),
    set: (key, value) => values.set(key, value),
    cut: (key) => values.delete(key),
  };
}
