import type { TokenStore } from '../framework/api/tokens';
import { app } from '../framework/app';
import { callNative } from './native-bridge';

declare module '../framework/app' {
  interface Services {
    /** Stores the sign-in securely on a phone. Undefined in a browser. */
    keychain?: Keychain;
  }
}

/**
 * The phone's secure storage for secrets. Those in use are also kept in memory, so that requests can read their token
 * synchronously. Writes aren't awaited, and their results are ignored.
 */
export class Keychain implements TokenStore {
  /** Tokens and hashes that are sent with requests. */
  readonly oauth: Record<string, unknown> = {};

  get(key: string): unknown {
    return this.oauth[key];
  }

  set(key: string, value: unknown): void {
    this.oauth[key] = value;
    this.setWithNoCache(key, String(value));
  }

  /** Stores a secret without keeping it in memory. */
  setWithNoCache(key: string, value: string): void {
    callNative('Keychain', 'setForKey', key, value, app.config.keychainService).catch(() => {});
  }

  cut(key: string): void {
    delete this.oauth[key];
    callNative('Keychain', 'removeForKey', key, app.config.keychainService).catch(() => {});
  }

  /** Loads a stored secret into memory, if there is one. */
  async fetch(key: string): Promise<void> {
    const value = await this.fetchWithNoCache(key);
    if (value !== undefined) this.oauth[key] = value;
  }

  /** Reads a stored secret without keeping it in memory. */
  async fetchWithNoCache(key: string): Promise<string | undefined> {
    return callNative('Keychain', 'getForKey', key, app.config.keychainService).catch(() => undefined);
  }
}
