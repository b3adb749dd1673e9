import { TOKEN_KEYS } from '../api/tokens';
import { app } from '../app';
import { BrowserStore } from './browser-store';

declare module '../app' {
  interface Services {
    cache: Cache;
    /** The class, exposed for extensions. */
    Cache: typeof Cache;
  }
}

/** Where the cache keeps its values. If a value can't be stored, the store throws and keeps the other values. */
export interface CacheStore {
  has(key: string): boolean;
  get(key: string): unknown;
  /** Returns a function that parses the current value. It returns the same value after a change. */
  defer(key: string): () => unknown;
  set(key: string, value: unknown): void;
  cut(key: string): void;
  cutAll(): void;
  getAll(): Record<string, unknown>;
  /** For stores that write in the background: rejects if one of the changes made so far can't be stored. */
  whenStored?(): Promise<void>;
}

/** Stores values that survive a restart. Their keys start with the environment and the app id. */
export class Cache {
  store: CacheStore;
  #prefix = '';

  constructor(store: CacheStore = new BrowserStore()) {
    this.store = store;
  }

  /** Sets the prefix of the keys. The entry marks the store as in use. */
  init(): void {
    this.#prefix = `${app.config.env}:${app.config.appId}:`;
    this.set('uniqueKey', 1);
  }

  has(key: string): boolean {
    return this.store.has(this.#prefix + key);
  }

  get(key: string): unknown {
    return this.store.get(this.#prefix + key);
  }

  /** For large values that may not be needed: returns a function that parses the value as it is now. */
  defer(key: string): () => unknown {
    return this.store.defer(this.#prefix + key);
  }

  /**
   * Stores a value. If the store is full or broken, the error reaches the caller. The cache never deletes values to
   * make room.
   */
  set(key: string, value: unknown): void {
    this.store.set(this.#prefix + key, value);
  }

  /** Resolves once all changes made so far are stored. Rejects if one of them can't be. */
  async whenStored(): Promise<void> {
    await this.store.whenStored?.();
  }

  cut(key: string): void {
    if (this.has(key)) this.store.cut(this.#prefix + key);
  }

  #cutOwn(): void {
    const own = Object.keys(this.store.getAll()).filter((key) => key.startsWith(this.#prefix));
    for (const key of own) this.store.cut(key);
  }

  // For extensions

  /** Deletes all values of this app and its session, or everything in the store if `isWholeStore` is set. */
  cutAll(isWholeStore = false): void {
    if (isWholeStore === true) this.store.cutAll();
    else this.#cutOwn();
    for (const key of Object.values(TOKEN_KEYS)) app.keychain?.cut(key);
  }

  /** Does nothing: the cache holds the user's settings and unsaved work, so no value may be deleted to make room. */
  clean(): void {}
}
