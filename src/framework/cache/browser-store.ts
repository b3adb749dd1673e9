import type { CacheStore } from './cache';

/** Stores values as JSON in the browser's storage. */
export class BrowserStore implements CacheStore {
  has(key: string): boolean {
    return localStorage.getItem(key) !== null;
  }

  get(key: string): unknown {
    return this.defer(key)();
  }

  defer(key: string): () => unknown {
    const text = localStorage.getItem(key);
    return () => (text === null ? undefined : deserialize(text));
  }

  /** An undefined value can't be stored, so its key is removed. */
  set(key: string, value: unknown): void {
    if (value === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, JSON.stringify(value));
  }

  cut(key: string): void {
    localStorage.removeItem(key);
  }

  cutAll(): void {
    localStorage.clear();
  }

  getAll(): Record<string, unknown> {
    return Object.fromEntries(Object.keys(localStorage).map((key) => [key, this.get(key)]));
  }
}

/** Other scripts on the page use the same storage, so a value may be text that isn't JSON. */
function deserialize(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
