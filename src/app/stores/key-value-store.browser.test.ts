/*
 * Runs the phone's SQL store and the browser's IndexedDB store through the same tests, and adds
 * tests for changes from another tab and for a damaged database. A restart is simulated by a new
 * store object that opens the same database name, so what it returns comes from stored data. Tests
 * therefore set `name` before they call `restart`, and call `written` before they rely on stored
 * changes, because memory buckets write in the background.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { database, startDatabaseWorker } from '../../../phone/database';
import { standInPhone } from '../../../phone/stand-in-phone';
import { app } from '../../framework/app';
import { openDatabase } from '../../plugins/sql-database';
import type { KeyValueStore } from './key-value-store';
import { LocalStorageKeyValueStore } from './local-storage-key-value-store';
import { SqlKeyValueStore } from './sql-key-value-store';

let worker: Worker | undefined;
let store: KeyValueStore;
let name: string;

/**
 * The browser store sends this id with each change and compares it again when a change arrives.
 */
const signIn = (id: string) => Object.assign(app, { user: { id } });
beforeEach(() => signIn('ann'));

/** Simulates a new page, which only has the stored data. */
async function restart(Store: new () => KeyValueStore): Promise<void> {
  worker?.terminate();
  const startWorker = () => {
    worker = startDatabaseWorker();
    return worker;
  };
  window.nativeBridge = standInPhone({ Database: database(startWorker) });
  store = new Store();
  await store.open({ name });
}

/** Waits until all earlier changes are written. The store writes in order. */
async function written(): Promise<void> {
  const bucket = await store.initBucket({ name: 'dashlet_data', async: true });
  // Removing a missing key changes no data, but unlike a memory bucket, this one returns a promise
  // that waits for the store.
  await bucket.cut('none');
}

/**
 * Without a size, this ends the override, and the browser's own quota applies again.
 */
const setFreeSpace = (quotaSize?: number) =>
  cdp().send('Storage.overrideQuotaForOrigin', { origin: location.origin, quotaSize });

/** Simulates a full disk. Shrinking the quota isn't enough, because the browser checks it too rarely. */
function refuseWrites(): void {
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('No space', 'QuotaExceededError');
  });
}

test('loads changes of the same user from another tab, but not those of other users', async () => {
  name = `test-${crypto.randomUUID()}`;
  const tabs = [new LocalStorageKeyValueStore(), new LocalStorageKeyValueStore()];
  await Promise.all(tabs.map((tab) => tab.open({ name })));
  const [here, there] = await Promise.all(tabs.map((tab) => tab.initBucket({ name: 'ac' })));
  if (!here || !there) throw new Error('The buckets could not be opened');
  here.set('theme', 'dark');
  // The change of "theme" already carries the id "ann", although its transaction ends later. When
  // the message arrives, "ben" is signed in, so the other tab ignores it.
  signIn('ben');
  here.set('start', 'Contacts');
  await expect.poll(() => there.getAll()).toEqual({ start: 'Contacts' });
  there.cut('start');
  there.set('size', 'large');
  // Only the changed keys are read again, so "theme" stays in this tab's copy.
  await expect.poll(() => here.getAll()).toEqual({ theme: 'dark', size: 'large' });
});

/** The stand-in phone only has room for a few databases. */
async function removeDatabases(): Promise<void> {
  worker?.terminate();
  const storage = await navigator.storage.getDirectory();
  // The browser only releases the files after a moment.
  await expect
    .poll(() => storage.removeEntry('.opfs-sahpool', { recursive: true }).then(() => 'removed'))
    .toBe('removed');
}

/** Lets entries of the database's own list of tables and indexes point to a wrong page. */
async function damage(entries: string, page: string): Promise<void> {
  // The page goes into the SQL as text, so it can be a number or a subquery such as the one from
  // `pageOf`.
  const change = `UPDATE sqlite_master SET rootpage = ${page} WHERE ${entries}`;
  // SQLite refuses to update its own list of tables unless `writable_schema` is on.
  await (await openDatabase({ name })).transaction([{ sql: 'PRAGMA writable_schema = ON' }, { sql: change }]);
}

const pageOf = (type: string) => `(SELECT rootpage FROM sqlite_master WHERE type = '${type}' LIMIT 1)`;

test.each([
  { what: 'everything', entries: 'true', page: '9999', kept: {} },
  { what: 'other data', entries: "name = 'dashlet_data'", page: pageOf('index'), kept: { theme: 'dark' } },
  { what: 'an index', entries: "type = 'index'", page: pageOf('table'), kept: { theme: 'dark' } },
])(
  'after damage to $what, the phone starts with $kept and stores new settings',
  async ({ kept, ...fault }) => {
    onTestFinished(removeDatabases);
    name = `test-${crypto.randomUUID()}`;
    const open = async () => {
      await restart(SqlKeyValueStore);
      const settings = await store.initBucket({ name: 'ac' });
      const dashlets = await store.initBucket({ name: 'dashlet_data', async: true });
      // Nothing is ever stored in this bucket. The check is that its table can be read, also after
      // the damage.
      expect(await dashlets.getAll()).toEqual({});
      return settings;
    };
    (await open()).set('theme', 'dark');
    // `set` returns before the value is stored, and the damage has to come after that.
    await written();
    await damage(fault.entries, fault.page);
    const settings = await open();
    expect(settings.getAll()).toEqual(kept);
    settings.set('size', 'large');
    await written();
    // Opens the store once more to show that the new setting was really stored, and not just kept
    // in memory.
    expect((await open()).getAll()).toEqual({ ...kept, size: 'large' });
  },
);

/**
 * `fill` makes large writes fail: on the phone through a quota of 1,000,000 bytes, in the browser
 * through a `put` that throws.
 */
const backEnds = [
  { Store: SqlKeyValueStore, fill: () => setFreeSpace(1_000_000) },
  { Store: LocalStorageKeyValueStore, fill: refuseWrites },
];

describe.each(backEnds)('$Store.name', ({ Store, fill }) => {
  beforeEach(async () => {
    name = `test-${crypto.randomUUID()}`;
    await restart(Store);
  });

  afterEach(async () => {
    vi.restoreAllMocks();
    // The quota applies to the whole origin, so it would also limit later tests if one failed
    // halfway.
    await setFreeSpace();
    worker?.terminate();
    worker = undefined;
  });

  test('returns bucket values at once and after a restart', async () => {
    const filters = await store.initBucket({ name: 'filters' });
    // The quote would end a string in SQL if the store pasted values into its statements.
    const filter = { name: "Robert'); DROP TABLE filters", ids: ['1'] };
    filters.set('007', filter);
    // "007" and "7" must remain two keys, which they wouldn't as numbers. The value `false` must
    // not be taken for a missing one.
    filters.set('7', false);
    filters.set('old', 1);
    filters.cut('old');
    // The bucket keeps JSON text, so neither this change nor the one to the returned object
    // reaches it, and `ids` stays at "1".
    filter.ids.push('2');
    (filters.get('007') as typeof filter).ids.push('3');
    (await store.initBucket({ name: 'ac' })).set('007', 'of another bucket');

    const expected = { '007': { name: "Robert'); DROP TABLE filters", ids: ['1'] }, '7': false };
    expect(filters.getAll()).toEqual(expected);

    await written();
    await restart(Store);
    const stored = await store.initBucket({ name: 'filters' });
    expect(stored.getAll()).toEqual(expected);
    expect(stored.has('old')).toBe(false);
    expect(stored.get('old')).toBeUndefined();
  });

  test('reports a full store and keeps its data', async () => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {});
    const [settings, dashlets] = await Promise.all([
      store.initBucket({ name: 'ac' }),
      store.initBucket({ name: 'dashlet_data', async: true }),
    ]);
    settings.set('theme', 'dark');
    await dashlets.set('d1', { rows: 3 });

    await fill();
    const large = 'x'.repeat(5_000_000);
    await expect(dashlets.set('d1', large)).rejects.toBeTruthy();
    // Doesn't throw, unlike the stored bucket above. The failure only shows up in the log, and the
    // large value stays readable in memory.
    settings.set('theme', large);
    await written();
    expect(log.mock.calls.flat().join()).toContain('theme');
    expect(settings.get('theme')).toBe(large);

    vi.restoreAllMocks();
    await setFreeSpace();
    await restart(Store);
    // The large value was only in memory, so the restart brings back the last one that was stored.
    expect((await store.initBucket({ name: 'ac' })).getAll()).toEqual({ theme: 'dark' });
    const stored = await store.initBucket({ name: 'dashlet_data', async: true });
    expect(await stored.getAll()).toEqual({ d1: { rows: 3 } });
    expect([await stored.has('d1'), await stored.has('d2'), await stored.get('d2')]).toEqual([
      true,
      false,
      undefined,
    ]);
  });
});
