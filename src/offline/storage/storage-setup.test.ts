import { map } from 'lodash-es';
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { OfflineError } from './offline-error';
import { SqlStorage } from './sql-storage';
import { createTestStorage, SERVER_TIME, type TestStorage } from './test-storage';

let device: TestStorage;

beforeEach(async () => {
  device = await createTestStorage();
  device.metadata._hash = 'first';
  await device.storage.copies.saveRecords({
    module: 'Accounts',
    records: [{ id: 'a1', name: 'Sails' }],
    isWhole: true,
  });
  await device.storage.changes.update('Accounts', { id: 'a1', name: 'Masts' });
});

/** The storage after a restart of the app. */
function restart(): SqlStorage {
  device.storage.close();
  return new SqlStorage({ database: device.database, cache: app.cache, files: device.files });
}

const migrate = (storage: SqlStorage) =>
  storage.setup.migrate(device.metadata, { serverTime: '2030-01-01T00:00:00+00:00' });
const readName = async (storage: SqlStorage) => (await storage.records.read('Accounts', 'a1'))?.name;
const { fields = {} } = {} as { fields?: Record<string, object> };

const CHANGES: [change: string, make: () => void, state: string, isKept: boolean][] = [
  ['nothing', () => {}, 'ready', true],
  ['a cleared cache', () => app.cache.cutAll(), 'ready', true],
  [
    'the address in another form',
    () => Object.assign(app.config, { siteUrl: 'http://CRM.example/' }),
    'ready',
    true,
  ],
  ['another server', () => Object.assign(app.config, { siteUrl: 'https://other.example' }), 'missing', false],
  ['another user', () => app.user.set('id', 'max'), 'missing', false],
  [
    'a new field',
    () => {
      device.metadata._hash = 'second';
      Object.assign(device.metadata.modules?.Accounts?.fields ?? fields, {
        ovens_c: { name: 'ovens_c', type: 'int' },
      });
    },
    'outdated',
    true,
  ],
  [
    'a removed module',
    () => {
      device.metadata._hash = 'second';
      delete device.metadata.modules?.Leads;
    },
    'outdated',
    true,
  ],
];

test.each(CHANGES)('the tables match the metadata again after %s', async (_name, change, state, isKept) => {
  expect(await restart().setup.check(device.metadata)).toBe('ready');
  change();
  const storage = restart();
  expect(await storage.setup.check(device.metadata)).toBe(state);
  expect(await storage.setup.hasForeignChanges()).toBe(!isKept);
  if (!isKept) {
    await expect(migrate(storage)).rejects.toBe(OfflineError.UnsentChangesError);
    expect(await storage.setup.drop({ withChanges: true })).toBe(true);
  }
  if (state !== 'ready') expect(await migrate(storage)).toEqual({ storageRebuilt: !isKept });
  expect(await storage.setup.check(device.metadata)).toBe('ready');
  expect(await readName(storage)).toBe(isKept ? 'Masts' : undefined);
  expect((await storage.log.countTransactions()).totalTransactions).toBe(isKept ? 1 : 0);
  expect((await storage.setup.initializedTime()) === SERVER_TIME).toBe(isKept);
});

test('only the user can give up unsent changes, and their question comes without an error', async () => {
  const tell = vi.fn();
  app.events.on('offline:failure', tell);
  const options = { serverTime: SERVER_TIME, startOver: {} };
  await expect(restart().setup.migrate(device.metadata, options)).rejects.toBe(
    OfflineError.UnsentChangesError,
  );
  expect(tell).not.toHaveBeenCalled();
});

test.each([{ fts: { enabled: true } }, { fts: undefined, ftsEnabled: true }])(
  'a new field can be stored and searched on a server with %j, and existing records stay',
  async (search) => {
    const { metadata } = device;
    Object.assign(metadata.server_info ?? {}, search);
    const ovens = { name: 'ovens_c', type: 'varchar', full_text_search: { searchable: true } };
    Object.assign(metadata.modules?.Accounts?.fields ?? fields, { ovens_c: ovens, 'od"d': { name: 'od"d' } });
    const storage = restart();
    expect(await storage.setup.check(metadata)).toBe('outdated');
    await migrate(storage);
    // The device doesn't know the field's value yet.
    expect(await storage.records.read('Accounts', 'a1')).toMatchObject({ _is_whole: 0 });
    await storage.changes.update('Accounts', { id: 'a1', ovens_c: `O'Neill "4"`, 'od"d': 'x' });
    expect(await storage.records.list('Accounts', { q: `'Neill "4` })).toMatchObject([
      { id: 'a1', 'od"d': 'x' },
    ]);
    expect(await storage.records.list('Accounts', { q: 'x'.repeat(100_000) })).toEqual([]);
  },
);

test('a server with a new address is recognised by the id that it had last', async () => {
  vi.spyOn(app.metadata, 'getServerInfo').mockReturnValue({ site_id: 'second' });
  expect(await restart().setup.check(device.metadata)).toBe('ready');
  app.config.siteUrl = 'https://new.example';
  expect(await restart().setup.findFormerAddress()).toBe('crm.example');
});

test('records can lack fields after the rights of the user have changed', async () => {
  const { metadata } = device;
  const changes = [
    { acl: {}, _is_whole: 1 },
    { acl: { Accounts: { fields: { industry: { read: 'no' } } } }, _is_whole: 0 },
  ] as const;
  for (const { acl, _is_whole } of changes) {
    app.user.set({ acl });
    const storage = restart();
    await storage.setup.check(metadata);
    expect(await storage.records.read('Accounts', 'a1')).toMatchObject({ _is_whole });
  }
});

test('what the user may no longer see leaves the phone', async () => {
  const { copies, changes } = device.storage;
  const save = (module: string, ...some: Attributes[]) => copies.saveRecords({ module, records: some });
  await save(
    'Accounts',
    { id: 'a2', name: 'Ropes', phone_office: '030 1 (Büro)' },
    { id: 'a3', phone_office: '030 2' },
  );
  await save('Leads', { id: 'l1', last_name: 'Rope' }, { id: 'l2', last_name: 'Roper' });
  await changes.update('Accounts', { id: 'a3', phone_office: '030 3' });
  await changes.update('Leads', { id: 'l2', last_name: 'Ropery' });
  const search = async (from: SqlStorage, q: string) =>
    map(await from.records.search(['Accounts', 'Leads'], { q }), 'id').sort();
  expect([await search(device.storage, '030'), await search(device.storage, 'rope')]).toEqual([
    ['a2', 'a3'],
    ['a2', 'l1', 'l2'],
  ]);

  app.user.set({ acl: { Accounts: { fields: { phone_office: { read: 'no' } } }, Leads: { access: 'no' } } });
  const readAll = () =>
    device.database.transaction([
      // Texts with accents are stored in a second form.
      {
        sql: `SELECT id, COALESCE(phone_office, _folded_phone_office) AS phone_office FROM Accounts
          WHERE id <> 'a1' ORDER BY id`,
      },
      { sql: 'SELECT id FROM Leads' },
    ]);
  const storage = restart();
  await storage.setup.check(device.metadata);
  expect([await search(storage, '030'), await search(storage, 'rope')]).toEqual([[], ['a2']]);
  // Changes that wait keep what they need.
  const phones = [
    { id: 'a2', phone_office: null },
    { id: 'a3', phone_office: '030 3' },
  ];
  expect(await readAll()).toEqual([phones, [{ id: 'l2' }]]);
  expect((await storage.log.countTransactions()).totalTransactions).toBe(3);

  for (const { _tx_uid } of await storage.log.readTransactions({ limit: 3 })) {
    await storage.log.rollbackTransaction(_tx_uid);
  }
  await restart().setup.check(device.metadata);
  expect(await readAll()).toEqual([phones.map(({ id }) => ({ id, phone_office: null })), []]);
});

test('a full phone can be used after the rights have changed, and follows them once it has space', async () => {
  const phone = { id: 'a2', phone_office: '030 1' };
  await device.storage.copies.saveRecords({ module: 'Accounts', records: [phone], isWhole: true });
  app.user.set({ acl: { Accounts: { fields: { phone_office: { read: 'no' } } } } });
  for (const isFull of [true, false]) {
    app.config.offline.debug.outOfSpace = isFull;
    const storage = restart();
    expect(await storage.setup.check(device.metadata)).toBe('ready');
    expect(await storage.records.list('Accounts', { q: '030' })).toEqual([]);
    const stored = isFull ? { ...phone, _is_whole: 1 } : { id: 'a2', phone_office: null, _is_whole: 0 };
    expect(await storage.records.read('Accounts', 'a2')).toMatchObject(stored);
  }
});

test('records can be read and changed until outdated tables are migrated', async () => {
  const { metadata, storage } = device;
  metadata._hash = 'second';
  Object.assign(metadata.modules?.Accounts?.fields ?? fields, { ovens_c: { name: 'ovens_c', type: 'int' } });
  expect(await storage.setup.check(metadata)).toBe('outdated');
  await storage.changes.update('Accounts', { id: 'a1', name: 'Ropes' });
  expect(await readName(storage)).toBe('Ropes');
});

test('the table of a module that the server has removed stays while changes of it wait', async () => {
  delete device.metadata.modules?.Accounts;
  await migrate(restart());
  const tables = () => device.database.transaction([{ sql: 'SELECT COUNT(*) AS count FROM Accounts' }]);
  expect(await tables()).toEqual([[{ count: 1 }]]);
  await device.database.transaction([{ sql: 'DELETE FROM _tx_log' }]);
  await migrate(restart());
  await expect(tables()).rejects.toMatchObject({ message: expect.stringContaining('no such table') });
});

test('a database of storage version 5 is updated and keeps its changes', async () => {
  const old = [
    'DROP TABLE _snapshot',
    'DROP TABLE _files_storage',
    'DROP TABLE _to_be_synced',
    'DROP TABLE _progress',
    'ALTER TABLE _tx_log DROP COLUMN _tx_sent',
    'ALTER TABLE Accounts DROP COLUMN _erased_fields',
    'ALTER TABLE Accounts DROP COLUMN _known_lists',
    'ALTER TABLE accounts_contacts DROP COLUMN primary_flag',
  ];
  await device.database.transaction(old.map((sql) => ({ sql })));
  app.cache.set('meta:hashes', { hash: 'x', userId: 'sally', siteUrl: 'crm.example', modules: {} });
  const storage = restart();
  expect(await storage.setup.check(device.metadata)).toBe('outdated');
  expect(await migrate(storage)).toEqual({ storageRebuilt: false });
  expect(await storage.records.read('Accounts', 'a1')).toMatchObject({ name: 'Masts', _is_whole: 1 });
  expect((await storage.log.next())?.row).toMatchObject({ _tx_bean_id: 'a1', _tx_sent: null });
  expect(await storage.setup.check(device.metadata)).toBe('ready');
});

test('a field that becomes a number is sorted and filtered like one, and nothing on the device gets lost', async () => {
  const { fields = {} } = device.metadata.modules?.Accounts ?? {};
  const setType = async (type: string) => {
    fields.ovens_c = { name: 'ovens_c', type };
    const storage = restart();
    expect(await storage.setup.check(device.metadata)).toBe('outdated');
    await migrate(storage);
    return storage;
  };
  const { changes, copies } = await setType('varchar');
  const values = { a2: '5', a3: '10', a4: '3', a5: '' };
  const records = Object.entries(values).map(([id, ovens_c]) => ({ id, ovens_c, website: id }));
  await copies.saveRecords({ module: 'Accounts', records });
  await changes.update('Accounts', { id: 'a2', ovens_c: '4' });

  delete fields.website;
  const { log, records: stored } = await setType('long');
  const parameters = { filter: [{ ovens_c: { $gt: 3 } }], order_by: 'ovens_c:asc' };
  expect(await stored.list('Accounts', parameters)).toMatchObject([{ ovens_c: 4 }, { ovens_c: 10 }]);
  expect((await log.countTransactions()).totalTransactions).toBe(2);
  // A waiting change may still need the value of a removed field.
  const websites = { sql: 'SELECT website FROM Accounts WHERE ovens_c = 10' };
  expect(await device.database.transaction([websites])).toEqual([[{ website: 'a3' }]]);

  await setType('currency');
  const { records: texts } = await setType('varchar');
  expect(await texts.list('Accounts', { order_by: 'ovens_c:asc' })).toMatchObject([
    ...[{ ovens_c: null }, { ovens_c: '' }, { ovens_c: '10' }, { ovens_c: '3' }, { ovens_c: '4' }],
  ]);
});

test('a day is found in a field that had times before', async () => {
  const { fields = {} } = device.metadata.modules?.Accounts ?? {};
  fields.opened_c = { name: 'opened_c', type: 'datetime' };
  const storage = restart();
  await migrate(storage);
  const records = [{ id: 'a2', opened_c: '2026-05-01T10:00:00+00:00' }];
  await storage.copies.saveRecords({ module: 'Accounts', records });
  fields.opened_c = { name: 'opened_c', type: 'date' };
  const next = restart();
  expect(await next.setup.check(device.metadata)).toBe('ready');
  for (const filter of [[{ opened_c: '2026-05-01' }], [{ opened_c: { $lte: '2026-05-01' } }]]) {
    expect(await next.records.list('Accounts', { filter })).toMatchObject([{ id: 'a2' }]);
  }
});

test('records stay usable while a full phone has no space to update their tables', async () => {
  const { fields = {} } = device.metadata.modules?.Accounts ?? {};
  const run = async (sql: string) => (await device.database.transaction([{ sql }])).flat()[0];
  const notes = 'x'.repeat(20_000);
  const records = Array.from({ length: 50 }, (_, index) => ({
    id: `a${index}`,
    name: 'Sails',
    website: notes,
  }));
  await device.storage.copies.saveRecords({ module: 'Accounts', records });
  Object.assign(fields.employees ?? {}, { type: 'varchar' });
  fields.ovens_c = { name: 'ovens_c', type: 'int' };
  const { page_count } = (await run('PRAGMA page_count')) ?? {};
  await run(`PRAGMA max_page_count = ${Number(page_count) + 10}`);

  const storage = restart();
  expect(await migrate(storage)).toEqual({ storageRebuilt: false });
  // With even less space, the phone can still read.
  app.config.offline.debug.outOfSpace = true;
  expect(await migrate(storage)).toEqual({ storageRebuilt: false });
  app.config.offline.debug.outOfSpace = false;
  await storage.changes.update('Accounts', { id: 'a2', ovens_c: 4 });
  expect(await storage.records.list('Accounts', { filter: [{ ovens_c: 4 }] })).toMatchObject([{ id: 'a2' }]);

  await run('PRAGMA max_page_count = 100000');
  const type = `SELECT type FROM pragma_table_info('Accounts') WHERE name = 'employees'`;
  expect(await run(type)).toEqual({ type: 'INTEGER' });
  const next = restart();
  expect(await next.setup.check(device.metadata)).toBe('outdated');
  await migrate(next);
  expect(await run(type)).toEqual({ type: 'TEXT' });
  expect(await next.setup.check(device.metadata)).toBe('ready');
});

test('after an update, stored records are found at once as they are written, and later without their accents', async () => {
  const records = Array.from({ length: 600 }, (_, index) => ({ id: `b${index}`, name: `Müller ${index}` }));
  await device.storage.copies.saveRecords({ module: 'Accounts', records });
  const run = async (sql: string) => (await device.database.transaction([{ sql }])).flat();
  for (const { name } of await run(`SELECT name FROM sqlite_master WHERE name LIKE 'Accounts_sorted_%'`)) {
    await run(`DROP INDEX "${name}"`);
  }
  for (const { name } of await run(
    `SELECT name FROM pragma_table_info('Accounts') WHERE name LIKE '_folded_%'`,
  )) {
    await run(`ALTER TABLE Accounts DROP COLUMN "${name}"`);
  }
  await run(`UPDATE _snapshot SET value = REPLACE(value, '"layout"', '"former"')`);
  const count = async ({ records: stored }: SqlStorage, q: string) =>
    (await stored.search(['Accounts'], { q, max_num: 1000 })).length;

  const full = restart();
  app.config.offline.debug.outOfSpace = true;
  await migrate(full);
  expect([await count(full, 'müller'), await count(full, 'muller')]).toEqual([600, 0]);
  app.config.offline.debug.outOfSpace = false;
  const storage = restart();
  expect(await storage.setup.check(device.metadata)).toBe('outdated');
  await migrate(storage);
  expect([await count(storage, 'müller'), await count(storage, 'muller')]).toEqual([600, 0]);
  app.config.offline.debug.outOfSpace = true;
  await storage.setup.finish();
  app.config.offline.debug.outOfSpace = false;
  const finishing = storage.setup.finish();
  // The app ends after the first step.
  expect(await count(storage, 'muller')).toBe(199);
  const next = restart();
  await finishing;

  expect(await next.setup.check(device.metadata)).toBe('ready');
  await next.changes.update('Accounts', { id: 'b599', name: 'Möller' });
  await next.setup.finish();
  expect([await count(next, 'muller'), await count(next, 'moller')]).toEqual([599, 1]);
  expect((await next.log.countTransactions()).totalTransactions).toBe(2);
});

test('a failed migration changes nothing', async () => {
  Object.assign(device.metadata.modules?.Accounts?.fields ?? fields, { 'new\0': { name: 'new\0' } });
  const storage = restart();
  await expect(migrate(storage)).rejects.toMatchObject({ code: '5' });
  expect(await device.database.transaction([{ sql: 'SELECT COUNT(*) AS count FROM _tx_log' }])).toEqual([
    [{ count: 1 }],
  ]);
});

test('the storage can be dropped when no changes wait, and is empty afterwards', async () => {
  expect(await device.storage.setup.drop()).toBe(false);
  expect(await readName(device.storage)).toBe('Masts');
  const [change] = await device.storage.log.readTransactions({ limit: 1 });
  await device.storage.log.rollbackTransaction(change?._tx_uid ?? '');
  device.database.isFull = true;
  await expect(device.storage.setup.drop()).rejects.toMatchObject({ code: 'out_of_space' });
  device.database.isFull = false;
  expect(app.cache.has('offline:version')).toBe(true);
  expect(await device.storage.setup.drop()).toBe(true);
  expect(app.cache.has('offline:version')).toBe(false);
  expect(await restart().setup.check(device.metadata)).toBe('missing');
});
