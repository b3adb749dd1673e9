import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { OfflineStorage } from './offline-storage';
import { createTestStorage, SERVER_TIME, type TestStorage } from './test-storage';

let device: TestStorage;
let storage: OfflineStorage;

beforeEach(async () => {
  device = await createTestStorage();
  ({ storage } = device);
});

test('on a full device a write fails in words and leaves no trace, until there is room again', async () => {
  const failures: string[] = [];
  app.events.on('offline:failure', ({ code }) => failures.push(code));
  const setLimit = (pages: number) =>
    device.database.transaction([{ sql: `PRAGMA max_page_count = ${pages}` }]);
  await setLimit(1);
  const save = () =>
    storage.changes.create('Accounts', { id: 'a1', name: 'Sails', description: 'x'.repeat(100_000) });
  await expect(save()).rejects.toMatchObject({ code: 'out_of_space', label: 'ERR_OFFLINE_OUT_OF_SPACE' });
  expect([storage.space.isOutOfSpace, failures]).toEqual([true, ['out_of_space']]);
  expect(await storage.log.count()).toMatchObject({ totalTransactions: 0 });

  await setLimit(100_000);
  expect((await save()).description).toHaveLength(100_000);
  expect(storage.space.isOutOfSpace).toBe(false);
});

test('a clean-up takes what nobody has viewed for longest, and spares what waits to be sent', async () => {
  const records = Array.from({ length: 8200 }, (_, index) => ({
    id: `a${index}`,
    name: `A${index}`,
    date_modified: SERVER_TIME,
  }));
  await storage.copies.save({ module: 'Accounts', records });
  await storage.changes.update('Accounts', { id: 'a0', name: 'Waiting' });
  await storage.changes.favorite('Accounts', 'a1', true);
  const [row] = await storage.log.list({ limit: 1 });
  await storage.log.resolve(row as never, { kind: 'accepted', record: { id: 'a1', my_favorite: true } });
  await storage.records.noteViews([{ module: 'Accounts', id: 'a2' }]);

  const { count } = await storage.space.getStats(['Accounts']);
  expect(count).toEqual({ Accounts: 8200 });
  const modules = [{ moduleName: 'Accounts', recordsCount: count.Accounts ?? 0 }];
  await storage.space.compact({ modules, expirationDate: SERVER_TIME });
  // The limit is 3,000, and a tenth of it makes room for new ones.
  expect((await storage.space.getStats(['Accounts'])).count).toEqual({ Accounts: 2700 });
  const kept = await storage.records.rows('Accounts', ['a0', 'a1', 'a2']);
  expect(kept.map(({ id }) => id).sort()).toEqual(['a0', 'a1', 'a2']);
});

test('calls that come after the end of offline mode, and those that wait, end too', async () => {
  const calls = [storage.records.list('Accounts', {}), storage.changes.create('Accounts', { name: 'Sails' })];
  storage.close();
  for (const call of [...calls, storage.log.count()]) {
    await expect(call).rejects.toMatchObject({ code: 'offline_disabled' });
  }
});
