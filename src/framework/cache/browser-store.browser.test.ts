/*
 * Runs the store against a browser's real localStorage, where another script's text and the quota
 * are real too.
 */
import { afterEach, expect, test } from 'vitest';
import { BrowserStore } from './browser-store';

// The storage is shared with tests in other tabs.
afterEach(() => localStorage.removeItem('neighbour'));

test("keeps values in the browser's storage and reads the values of other scripts", () => {
  const store = new BrowserStore();
  localStorage.setItem('neighbour', 'plain text');
  store.set('draft', { text: 'old' });
  // A setItem that exceeds the quota leaves the old item in place, so `draft` still reads as
  // before.
  expect(() => store.set('draft', 'x'.repeat(20_000_000))).toThrow(/quota/i);
  expect(store.getAll()).toMatchObject({ neighbour: 'plain text', draft: { text: 'old' } });
  store.set('draft', undefined);
  expect([store.has('draft'), store.get('draft')]).toEqual([false, undefined]);
});
