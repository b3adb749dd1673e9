import { TOKEN_KEYS } from '../api/tokens';
import { app } from '../app';
import { BrowserStore } from './browser-store';

declare module '../app' {
  interface Services {
    cache: Cache;
    /** The class as extensions reach it. */
    Cache: typeof Cache;
  }
}

/** Where the cache keeps its values. A store that can't keep one raises an error and leaves the others alone. */
export interface CacheStore {
  has(key: string): boolean;
  get(key: string): unknown;
  set(key: string, value: unknown): void;
  cut(key: string): void;
  cutAll(): void;
  getAll(): Record<string, unknown>;
}

/** Values that survive a restart, under keys that begin with the environment and the app. */
export class Cache {
  store: CacheStore;
  #prefix = '';

  constructor(store: CacheStore = new BrowserStore()) {
    this.store = store;
  }

  /** From now on the keys are the app's own. The entry marks the store as in use. */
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

  /** Stores the value. When the store is full or broken its error reaches the caller: nothing makes room. */
  set(key: string, value: unknown): void {
    this.store.set(this.#prefix + key, value);
  }

  cut(key: string): void {
    if (this.has(key)) this.store.cut(this.#prefix + key);
  }

  /** Forgets everything of this app and its sign-in; with true, everything that is in the store. */
  cutAll(isWholeStore = false): void {
    if (isWholeStore === true) this.store.cutAll();
    else this.#cutOwn();
    for (const key of Object.values(TOKEN_KEYS)) app.keychain?.cut(key);
  }

  /** Keeps everything: settings and pending work of the user live here, so nothing is thrown away to make room. */
  clean(): void {}

  #cutOwn(): void {
    const own = Object.keys(this.store.getAll()).filter((key) => key.startsWith(this.#prefix));
    for (const key of own) this.store.cut(key);
  }
}
