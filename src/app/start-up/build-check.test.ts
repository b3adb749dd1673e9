import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { checkAppBuild } from './build-check';

const cache = new Map<string, unknown>();

beforeEach(() => {
  cache.clear();
  Object.assign(app, {
    baseMetadata: { _hash: '_base_' },
    cache: {
      get: (key: string) => cache.get(key),
      set: (key: string, value: unknown) => cache.set(key, value),
      cut: (key: string) => cache.delete(key),
    },
    loginManager: { handleAppUpgrade: vi.fn() },
    metadata: { getHash: () => 'h1', clearCache: vi.fn(), set: vi.fn() },
  });
});

test.each([
  { start: 'with the metadata of the last run', isSynced: true },
  { start: 'after a sync that did not end', synced: '0', isSynced: false },
  { start: 'in another build', build: '735', isSynced: false, rebuiltAs: '_base_' },
  { start: 'without a cache', cacheMeta: false, isSynced: false, rebuiltAs: 'h1' },
  { start: 'whose metadata got lost', isCached: false, isSynced: false, rebuiltAs: 'h1' },
  { start: 'after a sign-out', isLoggedOut: true, isSynced: false, syncedAfter: '0' },
])('a start $start: synced is $isSynced', (row) => {
  const { build = '736', synced = '1', cacheMeta = true, isLoggedOut, isSynced, rebuiltAs } = row;
  Object.assign(app, { config: { appBuild: '736', cacheMeta } });
  app.metadata.isCached = () => row.isCached ?? true;
  cache.set('app:build', build).set('app:synced', synced).set('user', { id: 'u1' });
  const onUpgrade = vi.fn();
  app.on('app:upgraded', onUpgrade);

  checkAppBuild({ isLoggedOut });
  app.off('app:upgraded', onUpgrade);

  expect(app.isSynced).toBe(isSynced);
  expect(cache.get('app:synced')).toBe(row.syncedAfter ?? (rebuiltAs ? '0' : synced));
  expect(cache.has('user')).toBe(!rebuiltAs);
  expect(onUpgrade).toHaveBeenCalledTimes(rebuiltAs ? 1 : 0);
  if (rebuiltAs) expect(app.metadata.set).toHaveBeenCalledWith({ _hash: rebuiltAs }, false, true);
  else expect(app.metadata.set).not.toHaveBeenCalled();
});
