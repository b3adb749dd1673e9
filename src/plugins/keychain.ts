import type { TokenStore } from '../framework/api/tokens';
import { app } from '../framework/app';
import { callNative } from './native-bridge';

declare module '../framework/app' {
  interface Services {
    /** Keeps the sign-in safe on a phone; a browser has none. */
    keychain?: Keychain;
  }
}

/**
 * The phone's safe place for secrets, with those in use also in memory: a request finds its token at once.
 * Writing isn't waited for, and what the phone answers to it changes nothing.
 */
export class Keychain implements TokenStore {
  /** Tokens and hashes that requests carry. */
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

  /** Brings a stored secret into memory; there may be none. */
  async fetch(key: string): Promise<void> {
    const value = await this.fetchWithNoCache(key);
    if (value !== undefined) this.oauth[key] = value;
  }

  /** Reads a stored secret past the memory. */
  async fetchWithNoCache(key: string): Promise<string | undefined> {
    return callNative('Keychain', 'getForKey', key, app.config.keychainService).catch(() => undefined);
  }
}
