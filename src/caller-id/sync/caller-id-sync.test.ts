import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type MemoryDatabase, openMemoryDatabase } from '../../../phone/memory-database';
import type { AccessMap } from '../../framework/access/access-map';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { CallerId } from '../caller-id';
import { forgetSyncState, readSyncState, saveSyncState } from '../sync-state';
import { toContact } from './caller-id-contact';
import { CallerIdStorage } from './caller-id-storage';
import { CallerIdSync } from './caller-id-sync';

let network: FakeNetwork;
let database: MemoryDatabase;
let sync: CallerIdSync;
let isEnabled: boolean;
const refreshCallerIdData = vi.fn(async (_params: { command: string }) => {});

beforeEach(async () => {
  network = startApp({ config: { callerId: { syncEnabled: false } } });
  app.augment('callerId', new CallerId());
  isEnabled = true;
  refreshCallerIdData.mockClear();
  const deviceServices = {
    isCallerIdEnabled: async () => isEnabled,
    refreshCallerIdData,
    setDbEncryption: vi.fn(),
  };
  Object.assign(app, { deviceServices, analyticsPendo: { trackEvent: vi.fn() } });
  database = await openMemoryDatabase();
  sync = new CallerIdSync(new CallerIdStorage(async () => database));
});

afterEach(() => database.close());

const read = async (sql: string) =>
  (await database.transaction([{ sql }]))[0]?.map((row) => Object.values(row));
const readCallers = () =>
  read('SELECT number, name FROM phones JOIN contacts ON id = contact_id ORDER BY number');

const person = (id: string, full_name: string, phone_work = '', more = {}) => ({
  id,
  _module: 'Contacts',
  full_name,
  phone_work,
  date_modified: '2024-05-01T08:00:00+00:00',
  ...more,
});

const ann = person('1', "Ann O'Hara", '+49 (30) 1-2; 007');
const bob = person('2', 'Bob', '7, 55');

/** The parameters of the last request for the module. */
function getQuery(module: string) {
  const { searchParams } = new URL(network.last(`${module}?`).url, 'https://crm.example');
  return {
    offset: searchParams.get('offset'),
    filter: [...searchParams].join(' '),
    deleted: searchParams.get('deleted'),
  };
}

/** Answers the request for the server's time, which a new sync starts with. */
const tellTime = (time = '2024-05-02T08:00:00Z') => network.answer('ping/whattimeisit', JSON.stringify(time));

async function syncAll(): Promise<void> {
  const run = sync.start();
  await tellTime();
  await network.answer('Contacts?', { records: [ann, bob], next_offset: -1 });
  await network.answer('Leads?', { records: [], next_offset: -1 });
  await run;
}

test('all contacts with a number are fetched page by page, and a number keeps its first owner', async () => {
  const runs = [sync.start(), sync.synchronize()];
  await tellTime();
  await network.next('Contacts?');
  expect(getQuery('Contacts')).toMatchObject({
    offset: '0',
    deleted: 'false',
    filter: expect.stringContaining('$not_empty'),
  });
  await network.answer('Contacts?', { records: [ann], next_offset: 40 });
  await network.next('Contacts?');
  expect(getQuery('Contacts').offset).toBe('39');
  await network.answer('Contacts?', { records: [ann, bob], next_offset: -1 });
  await network.answer('Leads?', { records: [] });
  await Promise.all(runs);
  expect(await readCallers()).toEqual([
    [7, "Ann O'Hara"],
    [55, 'Bob'],
    [493012, "Ann O'Hara"],
  ]);
  expect(refreshCallerIdData.mock.calls).toEqual([[{ command: 'sync' }]]);
  expect(app.callerId?.status).toBe('complete');
  expect(network.sent).toEqual([]);
});

test('an update replaces changed records, and iPhones get the differences', async () => {
  app.platform.ios = true;
  await syncAll();
  // A minute before the first sync, in the time of the server.
  const since = '2024-05-02T07:59:00+00:00';
  let changes: unknown;
  refreshCallerIdData.mockImplementationOnce(async () => {
    changes = await read('SELECT action, number, name FROM patch ORDER BY id');
  });
  const run = sync.synchronize({ isUpdate: true });
  await tellTime('2024-05-02T08:05:00Z');
  await network.next('Contacts?');
  const { filter, deleted } = getQuery('Contacts');
  expect([filter.includes('$not_empty'), filter.includes(since), deleted]).toEqual([false, true, 'true']);
  const records = [person('1', 'Ann', '9'), { id: '2', _module: 'Contacts', deleted: true }];
  await network.answer('Contacts?', { records });
  await network.answer('Leads?', { records: [] });
  await run;
  expect(await readCallers()).toEqual([[9, 'Ann']]);
  expect(changes).toEqual([
    ['DELETE', 7, null],
    ['DELETE', 55, null],
    ['DELETE', 493012, null],
    ['INSERT', 9, 'Ann'],
  ]);
  expect(await read('SELECT * FROM patch')).toEqual([]);
  expect(app.callerId?.syncDate).toBe('2024-05-02T08:05:00Z');
});

test('a phone that could not read the changes reads everything the next time', async () => {
  await syncAll();
  refreshCallerIdData.mockRejectedValueOnce(new Error('busy'));
  for (const status of ['error', 'complete']) {
    const run = sync.synchronize({ isUpdate: true });
    // The second one continues the first.
    if (status === 'error') await tellTime();
    await network.answer('Contacts?', { records: [bob] });
    await network.answer('Leads?', { records: [] });
    await run;
    expect(app.callerId?.status).toBe(status);
  }
  expect(refreshCallerIdData.mock.calls.map(([{ command }]) => command)).toEqual(['sync', 'patch', 'sync']);
});

test('an interrupted sync continues after the stored records, and the next update includes the changes since its start', async () => {
  const first = sync.start();
  await tellTime();
  await network.answer('Contacts?', { records: [ann], next_offset: 1 });
  await network.answer('Contacts?', {}, 500);
  await first;
  expect(app.callerId?.status).toBe('error');
  saveSyncState({ status: 'started', fullSyncStart: '2024-05-01T08:00:00+00:00' });
  const second = sync.start();
  await network.next('Contacts?');
  expect(getQuery('Contacts').offset).toBe('0');
  await network.answer('Contacts?', { records: [ann, bob] });
  await network.answer('Leads?', { records: [] });
  await second;
  expect(readSyncState()).toMatchObject({ status: 'complete', syncDate: '2024-05-01T08:00:00+00:00' });
});

test('no contact is skipped when others are deleted during the sync', async () => {
  app.config.callerId.pageSize = 2;
  const [first, second, ...left] = ['5', '4', '3', '2', '1'].map((id) =>
    person(id, `Person ${id}`, id, { date_modified: `2024-05-0${id}T08:00:00+00:00` }),
  );
  const run = sync.start();
  await tellTime();
  await network.answer('Contacts?', { records: [first, second], next_offset: 2 });
  // The first two are gone now. Each row is the offset of a request, and the answer.
  for (const [offset, records, next_offset] of [
    ['1', left.slice(1), -1],
    ['0', left.slice(0, 2), 2],
    ['1', left.slice(1), -1],
  ] as const) {
    await network.next('Contacts?');
    expect(getQuery('Contacts').offset).toBe(offset);
    await network.answer('Contacts?', { records, next_offset });
  }
  await network.answer('Leads?', { records: [] });
  await run;
  expect(await readCallers()).toHaveLength(5);
});

test('contacts with the same date may change places between two pages', async () => {
  const run = sync.start();
  await tellTime();
  await network.answer('Contacts?', { records: [ann], next_offset: 1 });
  await network.answer('Contacts?', { records: [bob], next_offset: -1 });
  await network.answer('Leads?', { records: [] });
  await run;
  expect(await readCallers()).toContainEqual([55, 'Bob']);
});

test('the first sync deletes callers that an interrupted reset has left', async () => {
  await syncAll();
  forgetSyncState();
  const run = sync.start();
  await tellTime();
  await network.next('Contacts?');
  expect(getQuery('Contacts').offset).toBe('0');
  await network.answer('Contacts?', { records: [] });
  await network.answer('Leads?', { records: [] });
  await run;
  expect(await readCallers()).toEqual([]);
});

test.each(['waits for new metadata', 'is refused during the reset'])(
  'a reset stops a sync that %s, and deletes all callers',
  async (state) => {
    app.error.handleHttpError = vi.fn();
    const onEnd = vi.fn(() => app.callerId?.status);
    app.events.on('callerid:sync:complete', onEnd);
    const run = sync.start();
    await tellTime();
    await network.answer('Contacts?', { records: [ann], next_offset: 1 });
    const refuse = () => network.answer('Contacts?', {}, 412);
    const isWaiting = state === 'waits for new metadata';
    await (isWaiting ? refuse() : network.next('Contacts?'));
    const reset = sync.reset({ isHardReset: true });
    if (!isWaiting) await refuse();
    await Promise.all([reset, run]);
    expect(onEnd).toHaveReturnedWith('notStarted');
    expect(refreshCallerIdData.mock.calls).toEqual([[{ command: 'wipe' }]]);
    expect(await read('SELECT name FROM sqlite_master')).toEqual([]);
  },
);

test.each<{ closed: string; acl: AccessMap; modules: string[] }>([
  { closed: 'a module', acl: { Contacts: { access: 'no' } }, modules: ['Leads'] },
  {
    closed: 'all phone numbers of a module',
    acl: { Contacts: { fields: { phone_work: { read: 'no' }, phone_mobile: { read: 'no' } } } },
    modules: ['Leads'],
  },
  {
    closed: 'one phone number',
    acl: { Contacts: { fields: { phone_work: { read: 'no' } } } },
    modules: ['Contacts', 'Leads'],
  },
  {
    closed: 'everything',
    acl: { Contacts: { list: 'no' }, Leads: { access: 'no' } },
    modules: [],
  },
])('the phone no longer names callers when $closed is closed to the user', async ({ acl, modules }) => {
  await syncAll();
  await sync.start();
  expect([(await readCallers())?.length, network.sent]).toEqual([3, []]);
  refreshCallerIdData.mockClear();

  app.user.set({ acl });
  const run = sync.start();
  if (modules.length) await tellTime();
  for (const module of modules) {
    await network.next(`${module}?`);
    if (module === 'Contacts') expect(getQuery(module).filter).not.toContain('phone_work');
    await network.answer(`${module}?`, { records: [] });
  }
  await run;
  expect(await readCallers().catch(() => [])).toEqual([]);
  expect(refreshCallerIdData.mock.calls[0]).toEqual([{ command: 'wipe' }]);

  // The right comes back.
  app.user.set({ acl: {} });
  await syncAll();
  expect(await readCallers()).toHaveLength(3);
});

test('when the user turns the feature off, the callers are deleted and no others are fetched', async () => {
  await syncAll();
  isEnabled = false;
  await sync.start();
  expect(await read('SELECT name FROM sqlite_master')).toEqual([]);
  expect(network.sent).toEqual([]);
});

test.each([
  ['+49 (30) 12-3; 0171 5', ['4930123', '01715']],
  ['9223372036854775807, 9223372036854775808', ['9223372036854775807']],
  ['ask Ann', []],
])('the phone text "%s" is stored as %j', (phone_work, numbers) => {
  expect(toContact(person('1', 'Ann', phone_work), ['phone_work', 'phone_home']).phoneNumbers).toEqual(
    numbers,
  );
});
