import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { SyncActions } from '../sql/log-row';
import type { RecordListParameters } from './offline-storage';
import { createTestStorage, SERVER_TIME, type TestStorage } from './test-storage';

let device: TestStorage;

beforeEach(async () => {
  device = await createTestStorage();
});

/** The waiting changes in the order in which they will be sent, as action and record. */
async function listWaiting(): Promise<string[]> {
  const rows = await device.storage.log.readTransactions({ limit: 100 });
  const name = (code: number) => Object.entries(SyncActions).find(([, value]) => value === code)?.[0];
  return rows.reverse().map((row) => `${name(row._tx_action)} ${row._tx_bean_module}/${row._tx_bean_id}`);
}

test('a contact created from an account keeps its id, shows the account and waits to be sent', async () => {
  const { storage } = device;
  const told: unknown[] = [];
  app.events.on('offline:tx:create', (event) => told.push(event));
  await storage.changes.create('Accounts', { id: 'a1', name: 'Sails' });
  const path = { module: 'Accounts', id: 'a1', link: 'contacts' };
  await storage.changes.createRelated(path, { id: 'c1', first_name: 'Ann', last_name: 'Lee' });

  expect(await storage.records.read('Contacts', 'c1')).toMatchObject({
    name: 'Ann Lee',
    account_id: 'a1',
    account_name: 'Sails',
  });
  expect(await storage.records.listRelated(path, {})).toMatchObject([{ id: 'c1' }]);
  expect(await storage.records.readRecents(['Contacts'], 5)).toMatchObject([{ id: 'c1' }]);
  for (const q of ['ann lee', 'Lee, Ann']) {
    expect(await storage.records.search(['Contacts'], { q })).toMatchObject([{ id: 'c1' }]);
  }
  expect(await listWaiting()).toEqual(['CREATE Accounts/a1', 'CREATE Contacts/c1']);
  expect(told).toMatchObject([
    { txOptions: { module: 'Accounts', relate: false, data: { id: 'a1', name: 'Sails' } } },
    {
      txOptions: { module: 'Accounts', relate: true, data: { id: 'a1', link: 'contacts', relatedId: 'c1' } },
    },
  ]);
});

test('a record that the device lacks does not look like an empty one after the user has starred it', async () => {
  const { changes, records } = device.storage;
  await changes.favorite('Accounts', 'a1', true);
  expect([await records.read('Accounts', 'a1'), await listWaiting()]).toEqual([
    undefined,
    ['FAVORITE Accounts/a1'],
  ]);
});

test('a new record names the user as its owner, even if the form only sends the id', async () => {
  const { changes, records } = device.storage;
  await changes.create('Accounts', { id: 'a1', name: 'Sails', assigned_user_id: 'sally' });
  expect(await records.read('Accounts', 'a1')).toMatchObject({ assigned_user_name: 'Sally' });
  await changes.update('Accounts', { id: 'a1', assigned_user_id: 'max', assigned_user_name: 'Max' });
  expect(await records.read('Accounts', 'a1')).toMatchObject({ assigned_user_name: 'Max' });
});

test('a record and its comments are read with a single call of the database', async () => {
  const { database, storage } = device;
  const records = [{ _link: 'commentlog_link', id: 'c1', entry: 'Call back', date_entered: SERVER_TIME }];
  const account = { id: 'a1', name: 'Sails', commentlog: { records, next_offset: -1 } };
  await storage.copies.saveRecords({ module: 'Accounts', records: [account] });
  const calls = vi.spyOn(database, 'transaction');
  expect(await storage.records.read('Accounts', 'a1')).toMatchObject({
    commentlog: [{ entry: 'Call back' }],
  });
  expect(calls).toHaveBeenCalledOnce();
});

test.each([
  ['özgür', ['Özgür Café']],
  ['OZGUR CAFE', ['Özgür Café']],
  ['bäck', ['Backwater [Bio]']],
  ['r [b', ['Backwater [Bio]']],
  ['йог', ['Йога']],
  ['ozgurt', []],
])('a search and a filter for "%s" ignore case and accents', async (text, found) => {
  const names = ['Özgür Café', 'Backwater [Bio]', 'Йога'];
  const records = names.map((name) => ({ id: name, name }));
  await device.storage.copies.saveRecords({ module: 'Accounts', records });
  const list = async (parameters: RecordListParameters) =>
    (await device.storage.records.list('Accounts', parameters)).map(({ name }) => name);
  expect(await list({ q: text })).toEqual(found);
  expect(await list({ filter: [{ name: { $contains: text } }] })).toEqual(found);
});

test('the records that the user viewed last come from several modules, without deleted ones', async () => {
  const { records, changes, copies } = device.storage;
  const viewed = [
    { module: 'Accounts', id: 'a1', time: '2026-05-04T08:00:00+00:00' },
    { module: 'Contacts', id: 'c1', time: '2026-05-03T08:00:00+00:00' },
    { module: 'Accounts', id: 'a2', time: '2026-05-02T08:00:00+00:00' },
    { module: 'Contacts', id: 'c2', time: '2026-05-01T08:00:00+00:00' },
  ];
  for (const { module, id } of viewed) await copies.saveRecords({ module, records: [{ id }] });
  await records.updateLastViewed(viewed);
  await changes.delete('Accounts', 'a1');
  const recents = await records.readRecents(['Accounts', 'Contacts'], 2);
  expect(recents.map(({ id, _last_viewed_date }) => [id, _last_viewed_date])).toEqual([
    ['c1', '2026-05-03T08:00:00+00:00'],
    ['a2', '2026-05-02T08:00:00+00:00'],
  ]);
});

test('flags and lists stay what they are in a field whose type only an extension knows', async () => {
  const { metadata, storage } = device;
  const types = { gift: 'switch', days: 'weekdays', rooms: 'rooms', memo: 'memo' };
  const fields = Object.entries(types).map(([name, type]) => [name, { name, type }]);
  Object.assign(metadata.modules?.Accounts?.fields ?? {}, Object.fromEntries(fields));
  await storage.setup.migrate(metadata, { serverTime: SERVER_TIME });
  const values = { gift: false, days: ['Mon', 'Wed'], rooms: { top: 2 }, memo: '["Mon"]' };
  await storage.changes.create('Accounts', { id: 'a1', ...values });
  expect(await storage.records.read('Accounts', 'a1')).toMatchObject(values);
});
