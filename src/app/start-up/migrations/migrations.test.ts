/*
 * Runs MigrationManager and the conversion of list settings against a SettingsStore whose storage,
 * `app.cache`, is a map. The tests put stored settings into the map, run the code and read the
 * result from the map again. Clearing it before each test keeps stored versions and lists out of
 * the next one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../../framework/app';
import { SettingsStore } from '../../stores/settings-store';
import { listConfigMigration } from './list-config-migration';
import { type Migration, MigrationManager } from './migration-manager';

const cache = new Map<string, unknown>();

beforeEach(() => {
  cache.clear();
  Object.assign(app, {
    cache: {
      get: (key: string) => cache.get(key),
      set: (key: string, value: unknown) => cache.set(key, value),
      cut: (key: string) => cache.delete(key),
    },
    config: { appVersion: '61.0' },
    settingsStore: new SettingsStore(),
  });
});

// A missing version counts as 1. From 55 to 61.0, the migrations 56 and 60 are due, but 62 is too
// new. From 60, none is, since START_VERSION must be greater than the stored version.
test.each([
  { from: undefined, run: ['56', '60'] },
  { from: '55', run: ['56', '60'] },
  { from: '60', run: [] },
  { from: '61.0', run: [] },
])('runs the migrations $run in order from version $from, even if one fails', async (row) => {
  const done: string[] = [];
  const createMigration = (version: string): Migration => ({
    START_VERSION: version,
    NAME: `to ${version}`,
    async start() {
      done.push(version);
      if (version === '56') throw new Error('broken');
    },
  });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  if (row.from) cache.set('settings', { 'app-version': row.from });

  // The descending order shows that the manager sorts. 56 throws first, yet 60 still runs and 61.0
  // is stored.
  await new MigrationManager(['62', '60', '56'].map(createMigration)).start();

  expect(done).toEqual(row.run);
  expect(cache.get('settings')).toEqual({ 'app-version': '61.0' });
});

const panels = [{ label: 'LBL_LIST' }];
const old = { panels, fields: [{ name: 'name', type: 'name' }], _hash: 'h1', isSavedByUser: true };
const converted = { list: { panels, fields: [{ name: 'name' }], isSavedByUser: true }, _hash: 'h1' };

// In the second row, the migration looks at the first list alone, finds `list` in it and leaves
// Leads as it is.
test.each([
  ['are converted', { Accounts: old, Leads: old }, { Accounts: converted, Leads: converted }],
  [
    'stay unchanged if they are already converted',
    { Accounts: converted, Leads: old },
    { Accounts: converted, Leads: old },
  ],
])('settings of lists %s', async (_what, before, after) => {
  cache.set('listSettings', before);
  await listConfigMigration.start();
  expect(cache.get('listSettings')).toEqual(after);
});

test('removes the settings of all lists when one of them is incomplete', async () => {
  // Without `_hash`, Leads makes `convert` throw before anything is written, so the complete
  // Accounts entry is removed as well.
  const { _hash, ...incomplete } = old;
  cache.set('listSettings', { Accounts: old, Leads: incomplete });
  await expect(listConfigMigration.start()).rejects.toThrow();
  expect(cache.has('listSettings')).toBe(false);
});
