/*
 * Checks how settings are merged into, and removed from, the cache entry of one store.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { Cache } from '../../framework/cache/cache';
import { SettingsStore, Stores } from './settings-store';
import { createBucket } from './test-bucket';

const settings = new SettingsStore();
const store = Stores.CALENDAR;

beforeEach(() => {
  // The tests share one `SettingsStore`, so they need a new cache to start without settings.
  app.augment('cache', new Cache(createBucket()));
});

test('stores one setting or several', () => {
  expect(settings.getCachedItem(store)).toEqual({});
  settings.setSetting({ store, name: 'view', value: 'day' });
  // Replaces "view" and adds "start". The next call must keep both.
  settings.setSetting({ store, name: { view: 'week', start: 1 } });
  settings.setSetting({ store, name: 'end', value: 5 });
  expect(settings.getCachedItem(store)).toEqual({ view: 'week', start: 1, end: 5 });
  expect(settings.getSetting({ store, name: 'none' })).toBeUndefined();
});

test('removes one setting, several, or all', () => {
  settings.setSetting({ store, name: { a: 1, b: 2, c: 3, d: 4 } });
  settings.removeSetting({ store, name: 'a' });
  settings.removeSetting({ store, name: ['b', 'c'] });
  // Without a name, nothing is removed, so "d" remains. Only `cleanStore` removes everything.
  settings.removeSetting({ store, name: undefined });
  expect(settings.getCachedItem(store)).toEqual({ d: 4 });
  settings.cleanStore({ store });
  // Asks the cache itself, because `getCachedItem` also returns an empty object when nothing was
  // set.
  expect(app.cache.has(store)).toBe(false);
});
