import { map } from 'lodash-es';
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { OfflineStorage } from './offline-storage';
import { createTestStorage, keepQuotes, SERVER_TIME, type TestStorage } from './test-storage';

let device: TestStorage;
let storage: OfflineStorage;

beforeEach(async () => {
  device = await createTestStorage();
  ({ storage } = device);
});

test('a write on a full device fails with a message and changes nothing, until there is room again', async () => {
  const failures: string[] = [];
  app.events.on('offline:failure', ({ code }) => failures.push(code));
  device.database.isFull = true;
  const save = () =>
    storage.changes.create('Accounts', { id: 'a1', name: 'Sails', description: 'x'.repeat(100_000) });
  await expect(save()).rejects.toMatchObject({ code: 'out_of_space', label: 'ERR_OFFLINE_OUT_OF_SPACE' });
  expect([storage.space.isOutOfSpace, failures]).toEqual([true, ['out_of_space']]);
  expect(await storage.log.countTransactions()).toMatchObject({ totalTransactions: 0 });

  device.database.isFull = false;
  expect((await save()).description).toHaveLength(100_000);
  expect(storage.space.isOutOfSpace).toBe(false);
});

test.each([
  'Tags',
  // These have no deal.
  'RevenueLineItems',
])(
  'a clean-up of %s removes those viewed least recently, and keeps those with waiting changes',
  async (module) => {
    app.config.offline.dbLimits.default = 100;
    const sql =
      `WITH RECURSIVE numbers(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM numbers WHERE n < 5199)` +
      ` INSERT INTO ${module} (id, name, date_modified) SELECT 'a' || n, 'One', '${SERVER_TIME}' FROM numbers`;
    await device.database.transaction([{ sql }]);
    await storage.changes.update(module, { id: 'a0', name: 'Waiting' });
    await storage.changes.favorite(module, 'a1', true);
    const [row] = await storage.log.readTransactions({ limit: 1 });
    await storage.log.resolve(row as never, { kind: 'accepted', record: { id: 'a1', my_favorite: true } });
    await storage.records.updateLastViewed([{ module, id: 'a2' }]);

    const { count } = await storage.space.getStats([module]);
    expect(count).toEqual({ [module]: 5200 });
    const modules = [{ moduleName: module, recordsCount: count[module] ?? 0 }];
    await storage.space.compact({ modules, expirationDate: SERVER_TIME });
    // A tenth of the limit is freed for new records.
    expect((await storage.space.getStats([module])).count).toEqual({ [module]: 90 });
    const kept = await storage.records.readRecordsByIds(module, ['a0', 'a1', 'a2']);
    expect(kept.map(({ id }) => id).sort()).toEqual(['a0', 'a1', 'a2']);
  },
);

test.each([
  {
    module: 'Products',
    document: 'Quotes',
    store: async (quote_id: string, parts: string[]) => {
      const bundle_id = `${quote_id}-group`;
      const { copies } = storage;
      await copies.saveRecords({ module: 'ProductBundles', records: [{ id: bundle_id, quote_id }] });
      const records = parts.map((id) => ({ id, quote_id, bundle_id }));
      await copies.saveRecords({ module: 'Products', records });
    },
  },
  {
    module: 'EmailParticipants',
    document: 'Emails',
    store: async (email_id: string, parts: string[]) => {
      const records = parts.map((id) => ({ id, email_id, address_type: 'to' }));
      await storage.copies.saveRecords({ module: 'EmailParticipants', records });
    },
  },
])(
  'a clean-up of $module removes $document as a whole or not at all',
  async ({ module, document, store }) => {
    await keepQuotes(storage);
    app.config.offline.dbLimits.default = 10;
    const documents = ['waiting', 'seen', 'old', 'older', 'oldest'];
    const partsOf = (id: string) => ['1', '2', '3'].map((part) => `${id}-${part}`);
    for (const id of documents) {
      await storage.copies.saveRecords({ module: document, records: [{ id }] });
      await store(id, partsOf(id));
    }
    await storage.changes.update(module, { id: 'waiting-1', name: 'Mine' });
    const views = ['oldest', 'older', 'old', 'seen'].map((id, day) => ({ id, time: `2024-01-0${day + 1}` }));
    await storage.records.updateLastViewed(views.map((view) => ({ module: document, ...view })));

    const modules = [document, module].map((moduleName) => ({ moduleName, recordsCount: 15 }));
    await storage.space.compact({ modules, expirationDate: SERVER_TIME });
    const list = async (name: string) => map(await storage.records.list(name, { max_num: 99 }), 'id').sort();
    const kept = ['old', 'seen', 'waiting'];
    expect([await list(document), await list(module)]).toEqual([kept, kept.flatMap(partsOf)]);
    // The next one first removes parts whose quote or mail isn't stored.
    await store('lost', partsOf('lost'));
    await storage.space.compact({ modules, expirationDate: SERVER_TIME });
    expect(await list(module)).toEqual(kept.flatMap(partsOf));
  },
);

test('calls that wait or come after offline mode has ended fail', async () => {
  const calls = [storage.records.list('Tags', {}), storage.changes.create('Tags', { name: 'Sails' })];
  storage.close();
  for (const call of [...calls, storage.log.countTransactions()]) {
    await expect(call).rejects.toMatchObject({ code: 'offline_disabled' });
  }
});
