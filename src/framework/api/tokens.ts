import { isFunction, isString } from 'lodash-es';
import { membersOf } from '../utils/members';

/** Stores the tokens: the device's keychain, or memory that is lost with the page. */
export interface TokenStore {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
  cut(key: string): void;
}

/** The keys of the tokens in every store, of the server that has issued them, and of their user. */
export const TOKEN_KEYS = {
  access: 'AuthAccessToken',
  refresh: 'AuthRefreshToken',
  download: 'DownloadToken',
  issuer: 'AuthServer',
  user: 'AuthUser',
};

/** The keys of the hashes that tell the server which metadata and preferences the app has. */
export const HASH_KEYS = ['meta:hash', 'userpref:hash'];

/** Stands for the user until the server has named them. */
const UNNAMED = '?';

/** The tokens of the current session. */
export class Tokens {
  /** Changes with each sign-in and sign-out, but not when the tokens are renewed. */
  session = 0;
  /** The stored tokens aren't used before the next sign-in or start of the app. */
  #isPaused = false;
  readonly #store: TokenStore;

  constructor(store: TokenStore) {
    if (![store.get, store.set, store.cut].every(isFunction)) {
      throw new Error('Failed to initialize Korvel API: key/value store provider is invalid');
    }
    this.#store = store;
  }

  get(kind: keyof typeof TOKEN_KEYS): string | null {
    if (this.#isPaused) return null;
    const token = this.#store.get(TOKEN_KEYS[kind]);
    return isString(token) && token ? token : null;
  }

  /** Stores the tokens of a new sign-in. Returns false if there is no access token. */
  start(answer: unknown, issuer: string): boolean {
    this.forget();
    // Stored first: if the app is closed now, there must be no token without its server.
    this.#store.set(TOKEN_KEYS.issuer, issuer);
    this.#store.set(TOKEN_KEYS.user, UNNAMED);
    return this.save(answer);
  }

  /** Notes whose tokens these are. */
  nameUser(userId: string): void {
    if (this.get('access') && this.get('user') !== userId) this.#store.set(TOKEN_KEYS.user, userId);
  }

  /** Stores the tokens from the server's answer. Returns false if there is no access token. */
  save(answer: unknown): boolean {
    const {
      access_token: access,
      refresh_token: refresh,
      download_token: download = access,
    } = membersOf(answer);
    if (!isString(access) || !access) return false;
    this.#isPaused = false;
    this.#store.set(TOKEN_KEYS.access, access);
    this.#store.set(TOKEN_KEYS.download, download);
    // If the answer has no refresh token, the current one stays valid.
    if (refresh) this.#store.set(TOKEN_KEYS.refresh, refresh);
    return true;
  }

  /** Ends the session, but keeps the tokens for the next start of the app: they may still be valid. */
  pause(): void {
    this.session += 1;
    this.#isPaused = true;
  }

  forget(): void {
    this.session += 1;
    for (const key of Object.values(TOKEN_KEYS)) this.#store.cut(key);
  }
}

/** Keeps values as long as the page is open. */
export function createMemoryStore(): TokenStore {
  const values = new Map<string, unknown>();
  return {
    get: (key) => values.get(key),
    set: (key, value) => values.set(key, value),
    cut: (key) => values.delete(key),
  };
}
