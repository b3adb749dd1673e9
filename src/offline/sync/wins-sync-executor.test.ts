/*
 * Runs pulls against a test storage and a fake server, and checks which names the records on the
 * device end up with. The shared variables describe the server: the changed ids, their name, the
 * page size and a refusal. `beforeEach` resets them, and tests alter them before or between pulls.
 * `answer` turns them into pages, by period while changes are marked and by id while records are
 * read. Each call of `pull` creates a new executor, which knows of earlier pulls only through what
 * the storage keeps.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { openMemoryDatabase } from '../../../phone/memory-database';
import { createRefusal, HttpError } from '../../framework/api/http-error';
import type { HttpRequest } from '../../framework/api/http-request';
import type { QueryParams } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { ServerCalls } from '../requests/server-calls';
import { SqlStorage } from '../storage/sql-storage';
import { createTestStorage, SERVER_TIME, type TestStorage } from '../storage/test-storage';
import { WinsSyncExecutor } from './wins-sync-executor';

/**
 * The date of every record that the fake server sends. It lies before the default server time of
 * 2024-05-03, so a first pull finds the change. The next period starts at 2024-05-03T07:59, so a
 * later pull finds it only if an earlier start was kept.
 */
const LATER = '2024-05-02T08:00:00+00:00';

let device: TestStorage;
/** The ids of the changed records by module. */
let changed: Record<string, string[]>;
/** How the server refuses the accounts, which come before the tags. */
let refusal: HttpError | undefined;
/** The most records that the server sends at once. */
let largestPage: number;
/** Their name on the server, and a callback that runs while they are read. */
let name: string;
let onRead: () => Promise<void>;

beforeEach(async () => {
  device = await createTestStorage();
  app.api.isAuthenticated = () => true;
  refusal = undefined;
  largestPage = 1000;
  [changed, name, onRead] = [{ Accounts: ['a1'] }, 'Masts', async () => {}];
  const account = { id: 'a1', name: 'Sails', date_modified: SERVER_TIME };
  await device.storage.copies.saveRecords({ module: 'Accounts', records: [account] });
  vi.spyOn(app.api.recordRequests, 'records').mockImplementation(
    (_method, module, _data, params = {}, callbacks) => {
      const request = { uid: 1, aborted: false, abort() {} };
      if (refusal && module === 'Accounts') callbacks?.error?.(refusal);
      else answer(module, params).then((page) => callbacks?.success?.(page, request));
      return request;
    },
  );
});

async function answer(module: string, { filter, fields, offset, max_num }: QueryParams): Promise<object> {
  const [wanted] = [filter].flat() as {
    date_modified?: { $gte: string; $lt: string };
    id?: { $in: string[] };
  }[];
  // A request by id has no period. The defaults then let `LATER` pass, as '' sorts before it and
  // '9' after it.
  const { $gte = '', $lt = '9' } = wanted?.date_modified ?? {};
  const all = wanted?.id?.$in ?? changed[module] ?? [];
  const start = Number(offset ?? 0);
  const end = start + Math.min(Number(max_num), largestPage);
  const ids = all.slice(start, end);
  if (!ids.length || LATER < $gte || LATER >= $lt) return { records: [], next_offset: -1 };
  const readable = ids.filter((id) => id !== 'unreadable');
  const records = readable.map((id) => ({ id, name, date_modified: LATER }));
  if (fields !== 'id') await onRead();
  return { records, next_offset: end < all.length ? end : -1 };
}

/** Starts a new pull, as after a restart of the app. */
const pull = (serverTime?: string): Promise<unknown> => createExecutor({ serverTime }).sync();

function createExecutor({ serverTime = '2024-05-03T08:00:00+00:00', interval = 0 }): WinsSyncExecutor {
  const server = new ServerCalls(app.api.recordRequests, (_action, callbacks) => {
    const request = { uid: 1, aborted: false, abort() {} };
    queueMicrotask(() => callbacks.success?.(serverTime, request));
    return request;
  });
  const options = { enabled: true, interval, priority: 1, preSyncMaxRecords: 1, syncPageSize: 20 };
  return new WinsSyncExecutor(options, device.storage, server);
}

const run = (sql: string) => device.database.transaction([{ sql }]);
const readName = async () => (await device.storage.records.read('Accounts', 'a1'))?.name;

test('after a failure at any point, the next pull reads what is missing', async () => {
  const { transaction } = device.database;
  let failures = 0;
  for (let hasFailed = true; hasFailed; failures += 1) {
    hasFailed = false;
    // Lets this many transactions through and fails the next one: the first in round 0, the second
    // in round 1. Those after it work again. The loop ends with the first round in which the pull
    // gets by without reaching the failure.
    let rest = failures;
    name = `Masts ${failures}`;
    // Otherwise the progress of the previous round would make the period start after `LATER`, and
    // the new name would not be found.
    await run('DELETE FROM _progress');
    device.database.transaction = async (statements) => {
      rest -= 1;
      if (rest !== -1) return transaction.call(device.database, statements);
      hasFailed = true;
      throw Object.assign(new Error('Not now'), { code: 0 });
    };
    await pull().catch(() => {});
    device.database.transaction = transaction;
    await pull();
    expect(await readName(), `after failure ${failures}`).toBe(name);
  }
  expect(failures).toBeGreaterThan(5);
});

test('a phone whose records were restored from a backup gets what has changed since', async () => {
  // The copy is older than the pull, so restoring it also takes back the progress, which is in the
  // same database. If the progress were kept elsewhere, the next pull would start after `LATER`
  // and miss the change.
  const backup = await device.database.copy();
  await pull();
  const database = await openMemoryDatabase(backup);
  const storage = new SqlStorage({ database, cache: app.cache, files: device.files });
  await storage.setup.check(device.metadata);
  device = { ...device, database, storage };
  expect(await readName()).toBe('Sails');
  await pull('2024-05-04T08:00:00+00:00');
  expect(await readName()).toBe('Masts');
});

test.each([
  ['', 1000],
  [', also if the server only sends one at a time', 1],
])(
  'the newest records are added, and all others updated, only of modules that others refer to%s',
  async (_when, most) => {
    largestPage = most;
    const old = { id: 't2', name: 'Sails', date_modified: SERVER_TIME };
    await device.storage.copies.saveRecords({ module: 'Tags', records: [old] });
    // `preSyncMaxRecords` is 1. Of the accounts, only a2 is asked for and it isn't added, so a1
    // keeps its name. All four tags are asked for: t1 is added as the newest, t2 is updated, t3 is
    // left out. With pages of one record, the unreadable one gives an empty page, which must not
    // end the paging.
    changed = { Accounts: ['a2', 'a1'], Tags: ['t1', 'unreadable', 't2', 't3'] };
    await pull();
    expect(await readName()).toBe('Sails');
    const { records, space } = device.storage;
    expect((await space.getStats(['Accounts', 'Tags'])).count).toEqual({ Accounts: 1, Tags: 2 });
    expect(await records.read('Tags', 't2')).toMatchObject({ name: 'Masts' });
  },
);

test.each([
  ['has no right to a module', createRefusal(403), true],
  ['asks for a module that the server does not have', createRefusal(404), true],
  ['gets the answer of a proxy', new HttpError({ xhr: { status: 403, responseText: '<html>' } }), false],
])('when the user %s, the pull goes on if the CRM itself has refused it', async (_what, error, goesOn) => {
  changed = { Accounts: ['a1'], Tags: ['t1'] };
  vi.spyOn(app.api, 'me').mockImplementation((_method, _data, _params, callbacks) => {
    const request = { uid: 1, aborted: false, abort() {} } as HttpRequest;
    callbacks?.success?.({}, request);
    return request;
  });
  const hasTag = async () => Boolean(await device.storage.records.read('Tags', 't1'));
  await run("INSERT INTO _to_be_synced VALUES ('a1', 'Accounts', 'update')");
  refusal = error;
  await pull().catch(() => {});
  expect([await readName(), await hasTag()]).toEqual(['Sails', goesOn]);
  // What was marked before is still marked. Without it, the next pull has to ask for the whole time since.
  expect(await device.storage.marks.read('Accounts', 9)).toHaveLength(1);
  await run("DELETE FROM _to_be_synced WHERE bean_module = 'Accounts'");

  refusal = undefined;
  // After a 403 or 404, the first pull was completed and the next period starts after `LATER`. The
  // account still arrives because the start of its missed period was stored. After the answer of
  // the proxy, the first pull broke off while marking, and this one resumes it.
  await pull('2024-05-04T08:00:00+00:00');
  expect([await readName(), await hasTag()]).toEqual(['Masts', true]);
});

test('what has changed while the user had no right to a module arrives when they have it again', async () => {
  const rights = vi
    .spyOn(app.acl, 'hasAccess')
    .mockImplementation((_action, module) => module !== 'Accounts');
  await pull();
  expect(await readName()).toBe('Sails');
  rights.mockRestore();
  await pull('2024-05-04T08:00:00+00:00');
  expect(await readName()).toBe('Masts');
});

test('a record that changes while it is read is read again', async () => {
  onRead = async () => {
    // Runs only once. Otherwise each read would leave a new mark, and the pull would never run out
    // of marks.
    onRead = async () => {};
    name = 'Oars';
    // The answer on its way was built before and still says Masts. Removing the handled marks
    // after it is stored must spare this newer one, or the second read would not happen.
    await run("REPLACE INTO _to_be_synced VALUES ('a1', 'Accounts', 'update')");
  };
  await pull();
  expect(await readName()).toBe('Oars');
});

test('what the user saves while the record is read stays on the device', async () => {
  // Has the same date as the server's record, so the dates can't decide. What counts is that this
  // save comes after the pull has noted the change count and asked.
  const saved = { id: 'a1', name: 'Oars', date_modified: LATER };
  onRead = async () => {
    await device.storage.copies.saveRecords({ module: 'Accounts', records: [saved], isChange: true });
  };
  await pull();
  expect(await readName()).toBe('Oars');
});

test('records with hundreds of fields are read without naming them', async () => {
  const fields = Array.from({ length: 400 }, (_, index) => `custom_field_${index}_c`);
  vi.spyOn(device.storage.records, 'getStoredFields').mockReturnValue({ fields, collectionFields: [] });
  await pull();
  const lists = vi.mocked(app.api.recordRequests.records).mock.calls.map(([, , , params]) => params?.fields);
  expect(new Set(lists)).toEqual(new Set(['id', undefined]));
  expect(await readName()).toBe('Masts');
});

// Periods overlap by a minute, so 08:00 becomes 07:59. A time in the second form is stored
// unchanged.
test.each([
  ['2024-05-03T08:00:00+00:00', '2024-05-03T07:59:00+00:00'],
  ['2024-05-03 08:00:00', '2024-05-03 08:00:00'],
])('after a pull up to %s, the next one starts at %s', async (end, start) => {
  await pull(end);
  expect(await device.storage.progress.read('pull')).toMatchObject({ minDate: start });
});

test('a record is read again between two pulls, or with the next one, which then comes early', async () => {
  const executor = createExecutor({ interval: 180 });
  await executor.sync();
  name = 'Oars';
  await executor.readAgain('Accounts', 'a1');
  expect([await readName(), executor.shouldRun()]).toEqual(['Oars', false]);
  // Status 0 isn't taken as a refusal by the CRM, so the error gets through to `readAgain`, which
  // then ends the rest before the next pull.
  refusal = new HttpError({ xhr: { status: 0 } });
  await executor.readAgain('Accounts', 'a1');
  expect(executor.shouldRun()).toBe(true);
});

test('a record that the user may no longer see leaves the device when it is read again', async () => {
  const { copies, records } = device.storage;
  await copies.saveRecords({ module: 'Accounts', records: [{ id: 'unreadable', name: 'Keels' }] });
  // The server leaves this id out of its answer, and the count of 0 makes `readAgain` remove the
  // copy.
  await createExecutor({}).readAgain('Accounts', 'unreadable');
  expect(await records.read('Accounts', 'unreadable')).toBeUndefined();
});
