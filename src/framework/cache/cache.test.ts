/*
 * Tests the cache on a small in-memory store, so that prefixes, a full store and failing calls can
 * be checked without a browser. `init` builds the prefix `prod:crm:` from the app's config, which
 * therefore has to be set first. The tests act through the cache and look at the raw texts of the
 * store, or write to the store directly to plant entries that the cache wouldn't write.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { TOKEN_KEYS } from '../api/tokens';
import { app } from '../app';
import { Cache, type CacheStore } from './cache';

/** A store that only has room for short texts. */
class SmallStore implements CacheStore {
  texts = new Map<string, string>();
  has = (key: string) => this.texts.has(key);
  /**
   * A missing key is parsed as 'null' and becomes undefined, like in BrowserStore.
   */
  get = (key: string) => JSON.parse(this.texts.get(key) ?? 'null') ?? undefined;
  defer = (key: string) => () => this.get(key);
  cut = (key: string) => void this.texts.delete(key);
  cutAll = () => this.texts.clear();
  getAll = () => Object.fromEntries(this.texts);
  set(key: string, value: unknown): void {
    const text = JSON.stringify(value);
    // Counts the JSON text with its quotes: 'old text' takes 10 characters, the long draft 29.
    // Throwing before the map changes keeps the old value.
    if (text.length > 20) throw new DOMException('The store is full', 'QuotaExceededError');
    this.texts.set(key, text);
  }
}

let store: SmallStore;
let cache: Cache;

beforeEach(() => {
  Object.assign(app, { config: { env: 'prod', appId: 'crm' } });
  store = new SmallStore();
  cache = new Cache(store);
  cache.init();
});

test('prefixes the keys of its values', () => {
  cache.set('columns', ['name', 2]);
  expect(store.texts.get('prod:crm:columns')).toBe('["name",2]');
  expect(cache.get('columns')).toEqual(['name', 2]);
  cache.cut('columns');
  expect([cache.has('columns'), cache.get('columns')]).toEqual([false, undefined]);
});

test('setting a value in a full store throws and keeps everything that was stored before', () => {
  cache.set('draft', 'old text');
  cache.set('lang', 'de_DE');
  expect(() => cache.set('draft', 'a text that is far too long')).toThrow('The store is full');
  expect([cache.get('draft'), cache.get('lang')]).toEqual(['old text', 'de_DE']);
});

test('errors of the store reach the caller', () => {
  store.texts.set('prod:crm:draft', '{broken');
  expect(() => cache.get('draft')).toThrow(SyntaxError);
  vi.spyOn(store, 'set').mockImplementation(() => {
    throw new Error('disk I/O error');
  });
  expect(() => cache.set('draft', 'text')).toThrow('disk I/O error');
});

test('signing out clears the values of the app, and the whole store only on request', () => {
  const keychain = { get: vi.fn(), set: vi.fn(), cut: vi.fn() };
  Object.assign(app, { keychain });
  store.set('dev:crm:lang', 'fr_FR');
  cache.set('lang', 'de_DE');
  cache.cutAll();
  // `uniqueKey`, which `init` has stored, is gone as well, since it has the same prefix as `lang`.
  expect([...store.texts.keys()]).toEqual(['dev:crm:lang']);
  expect(keychain.cut.mock.calls.flat()).toEqual(Object.values(TOKEN_KEYS));
  cache.cutAll(true);
  expect(store.texts.size).toBe(0);
});
