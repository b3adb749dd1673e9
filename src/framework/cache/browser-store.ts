import type { CacheStore } from './cache';

/** Keeps values as JSON text in the browser's storage. */
export class BrowserStore implements CacheStore {
  has(key: string): boolean {
    return localStorage.getItem(key) !== null;
  }

  get(key: string): unknown {
    const text = localStorage.getItem(key);
    return text === null ? undefined : deserialize(text);
  }

  /** No value is stored as none: the key goes. */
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

/** The storage is shared with whatever else runs on the page: text that is no JSON is a value too. */
function deserialize(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
