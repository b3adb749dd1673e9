import { isFunction, isString } from 'lodash-es';

/** Where the tokens are kept: the device's keychain, or memory that ends with the page. */
export interface TokenStore {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
  cut(key: string): void;
}

const STORE_KEYS = { access: 'AuthAccessToken', refresh: 'AuthRefreshToken', download: 'DownloadToken' };

/** The tokens of the current sign-in. */
export class Tokens {
  readonly #store: TokenStore;

  constructor(store: TokenStore) {
    if (![store.get, store.set, store.cut].every(isFunction)) {
      throw new Error('Failed to initialize Korvel API: key/value store provider is invalid');
    }
    this.#store = store;
  }

  get(kind: keyof typeof STORE_KEYS): string | null {
    const token = this.#store.get(STORE_KEYS[kind]);
    return isString(token) && token ? token : null;
  }

  /** Takes the tokens out of the server's answer; false when it holds no access token. */
  save(answer: unknown): boolean {
    const {
      access_token: access,
      refresh_token: refresh,
      download_token: download = access,
    } = Object(answer);
    if (!isString(access) || !access) return false;
    this.#store.set(STORE_KEYS.access, access);
    this.#store.set(STORE_KEYS.download, download);
    // An answer without a refresh token leaves the one in force.
    if (refresh) this.#store.set(STORE_KEYS.refresh, refresh);
    return true;
  }

  forget(): void {
    for (const key of Object.values(STORE_KEYS)) this.#store.cut(key);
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
