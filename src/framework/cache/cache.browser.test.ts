/*
 * Checks the cache together with its default store in a browser, so that the stored texts and the
 * quota error come from the real localStorage. It is emptied before each test, because its entries
 * would otherwise outlive the test that wrote them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import { Cache } from './cache';

let cache: Cache;

beforeEach(() => {
  localStorage.clear();
  cache = new Cache().configure({ env: 'prod', appId: 'crm' });
  cache.init();
});

test('keeps values under keys of its own', () => {
  cache.set('lang', 'de_DE');
  cache.set('columns', ['name', { width: 2 }]);
  expect(localStorage.getItem('prod:crm:lang')).toBe('"de_DE"');
  expect(cache.get('columns')).toEqual(['name', { width: 2 }]);
  cache.cut('lang');
  expect([cache.has('lang'), cache.get('lang')]).toEqual([false, undefined]);
});

test('a full store is an error for the caller, and everything stored before is still there', () => {
  cache.set('draft', 'old text');
  expect(() => cache.set('draft', 'x'.repeat(20_000_000))).toThrow(/quota/i);
  expect(cache.get('draft')).toBe('old text');
});

test('a store that fails is an error for the caller', () => {
  const broken = () => {
    throw new Error('disk I/O error');
  };
  // The spread copies own properties only, and a BrowserStore has its methods on the prototype, so
  // the methods that should fail are listed.
  cache.store = {
    ...cache.store,
    has: broken,
    get: broken,
    set: broken,
    cut: broken,
    cutAll: broken,
    getAll: broken,
  };
  expect(() => cache.set('draft', 'text')).toThrow('disk I/O error');
  expect(() => cache.get('draft')).toThrow('disk I/O error');
});

test('forgets what is its own with the sign-in, and the whole store only when told to', () => {
  const keychain = { get: vi.fn(), set: vi.fn(), cut: vi.fn() };
  Object.assign(app, { keychain });
  localStorage.setItem('neighbour', 'plain text');
  cache.set('lang', 'de_DE');
  cache.cutAll();
  expect(Object.keys(localStorage)).toEqual(['neighbour']);
  // The names are written out, so a renamed token key fails here. This must come before
  // `cutAll(true)`, which cuts the tokens again and would double the calls.
  expect(keychain.cut.mock.calls.flat()).toEqual(['AuthAccessToken', 'AuthRefreshToken', 'DownloadToken']);
  cache.cutAll(true);
  expect(localStorage).toHaveLength(0);
});
