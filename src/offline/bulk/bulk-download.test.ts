import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HttpError } from '../../framework/api/http-error';
import type { QueryParams } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { ServerCalls } from '../requests/server-calls';
import { createTestStorage, type TestStorage } from '../storage/test-storage';
import { BulkDownload } from './bulk-download';
import type { Bucket, ModuleOrder } from './download-state';

type Answer = { records: { id: string }[]; next_offset?: number } | HttpError;

let ground: TestStorage;
let answer: (module: string, parameters: QueryParams) => Answer;
let isServerLost: boolean;
let requests: string[];
let events: unknown[];
let downloads: BulkDownload[] = [];

const request = { uid: 1, aborted: false, abort() {} };
const failure = (status: number) => new HttpError({ xhr: { status } });
/** A page that isn't from the server, or an answer that was cut off. */
const unreadable = new HttpError({ xhr: { status: 200 } }, 'parsererror');
const order = (name: string, more?: Partial<ModuleOrder>) => ({ name, limit: 4, pageSize: 2, ...more });
const bucket = (...modules: ModuleOrder[]): Bucket => ({ name: 'complete', modules });

/** Starts as after a restart of the app. */
function startDownload(): BulkDownload {
  const server = new ServerCalls(app.api.recordRequests, (_action, { success, error }) => {
    queueMicrotask(() =>
      isServerLost ? error?.(failure(0)) : success?.('2024-05-06T08:00:00+00:00', request),
    );
    return request;
  });
  const download = new BulkDownload(ground.storage, server, { pause() {}, resume() {} });
  downloads.push(download);
  return download;
}
afterEach(async () => {
  for (const download of downloads) await download.stop();
  downloads = [];
});

/** Pages of the records 1 to 5 of each module. Each record is one day older than the one before. */
function answerPage(_module: string, { offset, max_num, filter }: QueryParams): Answer {
  const since = JSON.stringify(filter).match(/"\$gt":"([^"]+)"/)?.[1] ?? '';
  const all = [5, 4, 3, 2, 1].map((day) => ({
    id: `${_module}-${day}`,
    name: `Record ${day}`,
    date_modified: `2024-05-0${day}T08:00:00+00:00`,
  }));
  const found = all.filter(({ date_modified }) => date_modified > since);
  const end = Number(offset) + Number(max_num);
  return { records: found.slice(Number(offset), end), next_offset: end < found.length ? end : -1 };
}

beforeEach(async () => {
  ground = await createTestStorage();
  app.config.offline.bulkLoad.requestDelay = 0;
  [answer, isServerLost, requests, events] = [answerPage, false, [], []];
  vi.spyOn(app.api.recordRequests, 'records').mockImplementation(
    (_method, module, _data, params = {}, callbacks) => {
      requests.push(`${module} from ${params.offset}`);
      const result = answer(module, params);
      queueMicrotask(() => {
        if (result instanceof HttpError) callbacks?.error?.(result);
        else callbacks?.success?.(result, request);
      });
      return request;
    },
  );
  app.events.on('offline:bulkload:progress', (...event) => events.push(event));
});

const countStored = async () => (await ground.storage.space.getStats(['Accounts', 'Calls'])).count;
const waitForEnd = () => expect.poll(() => events.at(-1)).toEqual(['complete', 'complete']);

test('an interrupted download continues where it stopped, and later ones only read new records', async () => {
  const first = startDownload();
  first.enqueue(bucket(order('Accounts', { limit: 9 }), order('Calls')));
  const stopAfterPage = (step: string) => {
    if (step === 'page_finish') first.stop();
  };
  app.events.on('offline:bulkload:progress', stopAfterPage);
  first.start();
  await expect.poll(() => events.at(-1)).toEqual(['stop']);
  app.events.off('offline:bulkload:progress', stopAfterPage);
  expect([requests, await countStored()]).toEqual([['Accounts from 0'], { Accounts: 2, Calls: 0 }]);

  const second = startDownload();
  await second.load();
  second.start();
  await waitForEnd();
  expect(requests.slice(1)).toEqual([
    // Each page starts with the last record of the one before it.
    ...['Accounts from 1', 'Accounts from 3', 'Accounts from 0'],
    ...['Calls from 0', 'Calls from 1'],
  ]);
  // The calls have reached their limit, so their last page is still missing.
  expect(await countStored()).toEqual({ Accounts: 5, Calls: 4 });

  requests = [];
  second.enqueue(bucket(order('Accounts'), order('Calls')));
  second.start();
  await expect.poll(() => requests).toEqual(['Accounts from 0', 'Calls from 3', 'Calls from 0']);
  await expect.poll(countStored).toEqual({ Accounts: 5, Calls: 5 });
});

test('a download ends with a page that says nothing about a next one', async () => {
  const download = startDownload();
  answer = (...asked) => {
    const page = answerPage(...asked);
    return 'next_offset' in page && page.next_offset === -1 ? { records: page.records } : page;
  };
  download.enqueue(bucket(order('Accounts', { limit: 9 }), order('Calls')));
  download.start();
  await waitForEnd();
  expect(await countStored()).toEqual({ Accounts: 5, Calls: 4 });
});

test('a module that gets new fields is read from the start, also during its last page', async () => {
  const download = startDownload();
  const stored = vi.spyOn(ground.storage.records, 'getStoredFields');
  const addField = () => {
    const fields = [`field_${requests.length}`];
    stored.mockReturnValue({ fields, collectionFields: fields });
    download.followMetadata();
  };
  answer = (...asked) => {
    if (requests.length === 4) {
      answer = answerPage;
      addField();
    }
    return answerPage(...asked);
  };
  download.enqueue(bucket(order('Accounts', { limit: 9 })));
  download.start();
  await waitForEnd();
  const whole = ['Accounts from 0', 'Accounts from 1', 'Accounts from 3', 'Accounts from 0'];
  expect(requests).toEqual([...whole, ...whole]);
  expect(download.isOutdated('Accounts')).toBe(false);

  addField();
  expect(download.isOutdated('Accounts')).toBe(true);
  [requests, events] = [[], []];
  download.enqueue(bucket(order('Accounts', { limit: 9 })));
  download.start();
  await waitForEnd();
  expect(requests).toEqual(whole);
});

test('a module that is being downloaded ends with its own bucket, although a more urgent one has come', async () => {
  const download = startDownload();
  answer = (...asked) => {
    if (requests.length === 1) download.enqueue({ name: 'initial', modules: [order('Calls')] });
    return answerPage(...asked);
  };
  download.enqueue(bucket(order('Accounts')));
  download.start();
  await waitForEnd();
  expect(requests).toEqual(['Accounts from 0', 'Accounts from 1', 'Calls from 0', 'Calls from 1']);
});

test('no record is skipped when others are deleted during the download', async () => {
  const download = startDownload();
  const gone = ['Accounts-5', 'Accounts-4'];
  answer = (module, parameters) => {
    const all = answerPage(module, { ...parameters, offset: 0, max_num: 9 });
    if (all instanceof HttpError) return all;
    const left = all.records.filter(({ id }) => requests.length === 1 || !gone.includes(id));
    const [start, end] = [Number(parameters.offset), Number(parameters.offset) + Number(parameters.max_num)];
    return { records: left.slice(start, end), next_offset: end < left.length ? end : -1 };
  };
  download.enqueue(bucket(order('Accounts', { limit: 9 })));
  download.start();
  await waitForEnd();
  const stored = await ground.storage.records.list('Accounts', {});
  expect(stored.map(({ id }) => id)).toEqual(
    expect.arrayContaining(['Accounts-3', 'Accounts-2', 'Accounts-1']),
  );
});

test.each([
  { what: 'a server error', error: failure(500), tries: 1, status: 500, next: true },
  { what: 'a failure of one module', error: failure(503), tries: 4, status: 503, next: true },
  { what: 'an unreadable page', error: unreadable, tries: 4, status: 'unknown_error', next: true },
  {
    what: 'a Wi-Fi sign-in page',
    error: unreadable,
    isLost: true,
    tries: 4,
    status: 'in_progress',
    next: false,
  },
  { what: 'a timeout', error: new HttpError({}, 'timeout'), tries: 4, status: 0, next: true },
  { what: 'a lost connection', error: failure(0), tries: 4, status: 'in_progress', next: false },
  { what: 'an expired sign-in', error: failure(401), tries: 1, status: 'in_progress', next: false },
  { what: 'new metadata', error: failure(412), tries: 1, status: 'in_progress', next: false },
])(
  'after $what the download continues with the next module: $next',
  async ({ error, isLost = false, tries, status, next }) => {
    isServerLost = isLost;
    app.error.handleHttpError = vi.fn();
    const download = startDownload();
    answer = (module, parameters) => (module === 'Accounts' ? error : answerPage(module, parameters));
    download.enqueue(bucket(order('Accounts'), order('Calls')));
    download.start();
    await expect.poll(() => download.isWorking).toBe(false);
    expect(requests.filter((request) => request.startsWith('Accounts'))).toHaveLength(tries);
    expect(download.state.status.Accounts?.status).toBe(status);
    expect(download.state.queue).toHaveLength(next ? 0 : 1);
    expect(download.state.status.Calls?.status).toBe(next ? 200 : undefined);
    // What is no longer in the queue has to be downloaded later.
    expect(download.isOutdated('Accounts')).toBe(next);
  },
);

test('a module whose page always breaks off is left out once the server has answered other requests', async () => {
  const download = startDownload();
  answer = (module, parameters) => (module === 'Accounts' ? failure(0) : answerPage(module, parameters));
  download.enqueue(bucket(order('Accounts'), order('Calls')));
  const startAgain = async () => {
    download.start();
    await expect.poll(() => download.isWorking).toBe(false);
  };
  isServerLost = true;
  for (let outage = 0; outage < 5; outage++) await startAgain();
  expect(download.state.queue).toHaveLength(1);
  [isServerLost, requests] = [false, []];
  for (let start = 0; start < 3; start++) await startAgain();
  expect(requests.filter((request) => request.startsWith('Accounts'))).toHaveLength(6);
  expect(download.state).toMatchObject({
    queue: [],
    status: { Accounts: { status: 0 }, Calls: { status: 200 } },
  });
});

/** The parameters of the first request. */
async function readFirst(module = 'Accounts'): Promise<QueryParams | undefined> {
  const asked: QueryParams[] = [];
  answer = (module, parameters) => {
    asked.push(parameters);
    return answerPage(module, parameters);
  };
  const download = startDownload();
  download.enqueue(bucket(order(module)));
  download.start();
  await waitForEnd();
  return asked[0];
}

test('records are read with the values by which the device searches and filters them', async () => {
  vi.spyOn(ground.storage.records, 'getSearchFields').mockReturnValue(['employees']);
  const names = String((await readFirst())?.fields).split(',');
  expect(names).toEqual(expect.arrayContaining(['my_favorite', 'name', 'employees', 'date_entered']));
  expect(names).not.toContain('$owner');
});

test('records are read with the fields that only one of their screens has', async () => {
  vi.spyOn(app.metadata, 'getViewFields').mockImplementation(({ view }) => {
    const name = { list: 'employees', detail: 'annual_revenue' }[view] ?? 'website';
    return { [name]: { name } };
  });
  const names = String((await readFirst())?.fields).split(',');
  expect(names).toEqual(expect.arrayContaining(['employees', 'annual_revenue', 'website']));
});

test('records are read with the fields that formulas of other records read', async () => {
  const read = (module: string, field: string) => ({
    fields: { customer: { name: 'customer', type: 'relate', module } },
    dependencies: [
      {
        actions: [
          { action: 'SetValue', params: { target: 'size', value: `related($customer, "${field}")` } },
        ],
      },
    ],
  });
  vi.spyOn(app.metadata, 'getViewFields').mockReturnValue({});
  vi.spyOn(app.metadata, 'getModules').mockReturnValue({
    Quotes: read('Accounts', 'phone_office'),
    Calls: read('Leads', 'annual_revenue'),
  });
  const names = String((await readFirst())?.fields).split(',');
  expect(names).toContain('phone_office');
  expect(names).not.toContain('annual_revenue');
});

test('tags are read with the text by which users look for them', async () => {
  expect(String((await readFirst('Tags'))?.fields).split(',')).toContain('name_lower');
});

test('what the user saves while a page is on its way stays on the device', async () => {
  const saved = { id: 'Accounts-5', name: 'Sails', date_modified: '2024-05-06T08:00:00+00:00' };
  answer = (...asked) => {
    ground.storage.copies.saveRecords({ module: 'Accounts', records: [saved], isChange: true });
    return answerPage(...asked);
  };
  const download = startDownload();
  download.enqueue(bucket(order('Accounts', { limit: 2 })));
  download.start();
  await waitForEnd();
  expect(await ground.storage.records.read('Accounts', saved.id)).toMatchObject(saved);
});

test('records are read with their parts, such as line items, but without their comments', async () => {
  const collectionFields = ['bundles', 'commentlog'];
  vi.spyOn(ground.storage.records, 'getStoredFields').mockReturnValue({ fields: [], collectionFields });
  const names = String((await readFirst())?.fields).split(',');
  expect(names.filter((name) => collectionFields.includes(name))).toEqual(['bundles']);
});

test('records that forms copy values from are read without naming hundreds of fields', async () => {
  const fields = Array.from({ length: 400 }, (_, index) => `custom_field_${index}_c`);
  vi.spyOn(ground.storage.records, 'getStoredFields').mockReturnValue({ fields, collectionFields: [] });
  app.config.offline.staticModules = ['Accounts'];
  expect(await readFirst()).toMatchObject({ view: undefined, fields: undefined });
});

test('a module is skipped if its records can not be stored, which is no finished download', async () => {
  const download = startDownload();
  vi.spyOn(ground.database, 'transaction').mockRejectedValue(Object.assign(new Error('full'), { code: 4 }));
  download.enqueue(bucket(order('Accounts')));
  download.start();
  await waitForEnd();
  expect(download.state.status.Accounts?.status).toBe('offline_error.Code:out_of_space');
  expect(download.state.lastCompletedTs).toBeNull();
});
