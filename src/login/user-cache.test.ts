/*
 * Checks how `saveUser` and `restoreUser` work together through the cache, which is new in each
 * test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../framework/app';
import { setUpLogin } from './test-app';
import { restoreUser, saveUser } from './user-cache';

beforeEach(() => {
  setUpLogin();
});

// Nothing was saved, so the restored user has no id and `restoreUser` withdraws both sync marks.
test('a start whose stored user is damaged needs a sync first', () => {
  app.isSynced = true;
  app.cache.set('app:synced', '1');
  restoreUser();
  expect([app.isSynced, app.cache.get('app:synced')]).toEqual([false, '0']);
});

// The first save finds no stored rights to compare, the second finds equal ones, and the third
// goes from "yes" to "no" and cuts once.
test('the answers of dashlets are only stored as long as the user has the same rights', () => {
  const cutAll = vi.fn(async () => {});
  Object.assign(app.tarvo.stores, { dashlets: { cutAll } });
  for (const [access, times] of [
    ['yes', 0],
    ['yes', 0],
    ['no', 1],
  ] as const) {
    app.user.set({ acl: { Leads: { access } } });
    saveUser();
    expect(cutAll).toHaveBeenCalledTimes(times);
  }
});

test.each([
  { metadata: 'the same', hash: 'first', userHash: 'ann' },
  { metadata: 'newer', hash: 'second', userHash: 'incomplete' },
])('a start with $metadata metadata restores the user with the hash "$userHash"', ({ hash, userHash }) => {
  app.metadata.getHash = () => 'first';
  app.user.set({ id: 'ann', _hash: 'ann' });
  saveUser();
  // Without this, the expected values could be left over in memory instead of coming from the
  // cache.
  app.user.clear();
  app.metadata.getHash = () => hash;
  restoreUser();
  expect(app.user.attributes).toMatchObject({ id: 'ann', _hash: userHash });
});
