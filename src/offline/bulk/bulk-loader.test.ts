import { mapValues } from 'lodash-es';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Interruptions } from '../../app/screens/interruptions';
import { app } from '../../framework/app';
import { OfflineMode } from '../offline-mode';
import { ServerCalls } from '../requests/server-calls';
import { createTestStorage } from '../storage/test-storage';
import { BulkDownload } from './bulk-download';
import { BulkLoader } from './bulk-loader';
import type { BucketName } from './download-state';

let download: BulkDownload;
let loader: BulkLoader;
let count: Record<string, number>;

beforeEach(async () => {
  const { storage } = await createTestStorage();
  const settings = new Map<string, unknown>();
  const loginManager = {
    getSetting: (name: string) => settings.get(name),
    setSetting: (name: string, value: unknown) => settings.set(name, value),
    removeSetting: (name: string) => settings.delete(name),
  };
  const dialogs = { showAlert: vi.fn(), showConfirm: vi.fn() };
  vi.stubGlobal('document', new EventTarget());
  Object.assign(app, { loginManager, dialogs, isNative: true, network: { type: 'wifi' } });
  app.interruptions = new Interruptions();
  Object.assign(app, { offline: new OfflineMode(), offlineEnabled: true });
  count = Object.fromEntries(Object.keys(app.metadata.getModules()).map((module) => [module, 0]));
  vi.spyOn(storage.space, 'getStats').mockImplementation(async () => ({
    ...{ count, dbSize: -1, totalDiskSpace: -1, freeDiskSpace: -1 },
  }));
  const server = new ServerCalls(app.api.recordRequests, (...ping) => app.api.ping(...ping));
  download = new BulkDownload(storage, server, { pause() {}, resume() {} });
  loader = new BulkLoader(download, storage.space);
  // The timers never run, so no page is requested.
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

const DONE = {
  ...{ status: 200, closed: [], currentCount: 0, serverOffset: 0 },
  ...{ gtFilterTimestamp: null, firstRecordTimestamp: null },
};

test('modules that others refer to are downloaded at once, the rest on request and as far as there is room', async () => {
  await loader.start();
  expect(loader.getState().state).toBe('working');
  expect(download.state.queue.map(({ name, modules }) => [name, modules[0]])).toEqual([
    ['initial', { name: 'Users', limit: 100, pageSize: 100, filter: undefined }],
  ]);
  Object.assign(count, { Contacts: 3299, Calls: 1100 });
  download.update({ status: { Tasks: { ...DONE, status: 500 } } });
  await loader.queueCompleteDownload();
  const { name, modules = [] } = download.state.queue[1] ?? {};
  expect([name, modules[0]?.name]).toEqual(['complete', 'Tasks']);
  const own = [{ $or: [{ $following: '_this' }, { $favorite: '_this' }, { $owner: '_this' }] }];
  expect(modules).toContainEqual({ name: 'Accounts', limit: 2700, pageSize: 300, filter: own });
  expect(modules).toContainEqual({ name: 'Contacts', limit: 1, pageSize: 300, filter: own });
  expect(modules.map((module) => module.name)).not.toContain('Calls');
});

test('the user is asked again if the app ends before their choice to download records is stored', async () => {
  const controller = { loadScreen: vi.fn(), disposeDynamic: vi.fn() };
  Object.assign(app, { controller, areas: { loadViewForUser: async () => class {} } });
  const done = vi.fn();
  await loader.setupBulkLoad(done);
  const [{ context }] = controller.loadScreen.mock.calls[0] ?? [];
  const storing = vi.spyOn(download, 'enqueue');
  context.get('callback')(true);
  // The first screen doesn't wait.
  expect([done.mock.calls.length, storing.mock.calls.length, loader.isRequired()]).toEqual([1, 0, true]);
  await expect.poll(() => loader.isRequired()).toBe(false);
  expect(download.state.queue.at(-1)?.name).toBe('complete');
});

test('modules that others refer to are downloaded again when they have new fields, before those that wait', async () => {
  await loader.start();
  await loader.queueCompleteDownload();
  download.update({ queue: download.state.queue.slice(1) });
  vi.spyOn(download, 'isOutdated').mockImplementation((module) => module === 'Teams');
  loader.update();
  loader.update();
  const names = download.state.queue.map(({ name, modules }) => [name, modules[0]?.name]);
  expect(names).toEqual([
    ['initial', 'Teams'],
    ['complete', 'Users'],
  ]);
});

/** Lets the server answer that it has no records. */
function answerPages() {
  const read = vi.spyOn(app.api.recordRequests, 'records');
  return read.mockImplementation((_method, _module, _data, _params, { success } = {}) => {
    const request = { uid: 1, aborted: false, abort() {} };
    queueMicrotask(() => success?.({ records: [], next_offset: -1 }, request));
    return request;
  });
}

test('what the user may see again is downloaded without a word', async () => {
  vi.spyOn(download, 'isOutdated').mockReturnValue(false);
  const gtFilterTimestamp = '2026-01-01T08:00:00+00:00';
  const hidden = { ...DONE, closed: ['*'], gtFilterTimestamp };
  download.update({ status: { ...mapValues(count, () => DONE), Leads: hidden } });
  await loader.start();
  loader.update();
  expect(download.state.queue).toMatchObject([{ modules: [{ name: 'Leads' }] }]);
  // Not only what has changed since.
  expect(download.state.status.Leads?.gtFilterTimestamp).toBeNull();

  answerPages();
  const told: string[] = [];
  const tell = (what: string) => async () => {
    told.push(what);
  };
  Object.assign(app, {
    deviceServices: { sendLocalNotification: tell('pause') },
    dialogs: { showAlert: tell('end'), showConfirm: tell('end') },
  });
  const finish = async () => {
    loader.onAppPause();
    loader.onAppResume();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(loader.getState().state).toBe('idle');
  };
  await finish();
  expect(told).toEqual([]);
  // The user's own download is reported, also if others follow it.
  await loader.queueCompleteDownload();
  await download.enqueue({ name: 'missing', modules: [{ name: 'Leads', limit: 1, pageSize: 1 }] });
  await finish();
  expect(told).toEqual(['pause', 'end']);
});

const NO_ACCESS = { access: 'no' };
const NO_PHONE = { fields: { phone_work: { read: 'no' } } };

test.each([
  { module: 'Leads', taken: [NO_ACCESS], bucket: 'missing' },
  { module: 'Leads', taken: [NO_PHONE], bucket: 'missing' },
  { module: 'Leads', taken: [NO_PHONE, NO_ACCESS], bucket: 'missing' },
  { module: 'Teams', taken: [NO_ACCESS], bucket: 'initial' },
])('$module is downloaded again when the user has lost and regained $taken', async (row) => {
  const { module, taken, bucket } = row;
  vi.spyOn(download, 'isOutdated').mockImplementation((name) => !download.state.status[name]);
  download.update({ status: mapValues(count, () => ({ ...DONE })) });
  const list = () =>
    download.state.queue.map(({ name, modules }) => [name, modules.map((each) => each.name)]);
  await loader.start();
  for (const acl of taken) {
    app.user.set({ acl: { [module]: acl } });
    loader.update();
  }
  expect(list()).toEqual([]);
  app.user.set({ acl: {} });
  loader.update();
  loader.update();
  expect(list()).toEqual([[bucket, [module]]]);
});

test.each<{ next: BucketName; type: string; cellular?: boolean; expected: string; wantsWifi?: boolean }>([
  { next: 'complete', type: 'wifi', expected: 'working' },
  { next: 'complete', type: 'cellular', expected: 'paused_by_connection', wantsWifi: true },
  { next: 'complete', type: 'cellular', cellular: true, expected: 'working' },
  { next: 'complete', type: 'none', cellular: true, expected: 'paused_by_connection' },
  { next: 'missing', type: 'cellular', expected: 'paused_by_connection', wantsWifi: true },
  { next: 'initial', type: 'cellular', expected: 'working' },
  { next: 'initial', type: 'none', expected: 'paused_by_connection' },
])(
  'the $next download is $expected with the connection "$type"',
  async ({ next, type, cellular, expected, wantsWifi = false }) => {
    const modules = [{ name: 'Accounts', limit: 1, pageSize: 1 }];
    download.update({ queue: [{ name: next, modules }] });
    vi.spyOn(download, 'isOutdated').mockReturnValue(false);
    Object.assign(app.network, { type });
    app.loginManager.setSetting('offline:bulkload:driver:allowCellular', cellular);
    await loader.start();
    expect(loader.getState().state).toBe(expected);
    expect(loader.isWaitingForWifi()).toBe(wantsWifi);
    // Once there is Wi-Fi, the download continues by itself.
    Object.assign(app.network, { type: 'wifi' });
    app.events.trigger('network:changed');
    expect(loader.getState().state).toBe('working');
  },
);

test('only the modules that others refer to are downloaded with mobile data', async () => {
  const read = answerPages();
  Object.assign(app.network, { type: 'cellular' });
  vi.spyOn(download, 'isOutdated').mockReturnValue(false);
  const [small, large] = ['Teams', 'Accounts'].map((name) => [{ name, limit: 1, pageSize: 1 }]);
  download.enqueue({ name: 'initial', modules: small ?? [] });
  download.enqueue({ name: 'complete', modules: large ?? [] });
  await loader.start();
  await vi.advanceTimersByTimeAsync(5000);
  expect(read.mock.calls.map(([, module]) => module)).toEqual(['Teams']);
  expect(loader.isWaitingForWifi()).toBe(true);
});

test('a pause by the user lasts until they resume, a pause in the background until the app is back', async () => {
  await loader.start();
  loader.onAppPause();
  expect(loader.getState().state).toBe('paused_by_connection');
  loader.onAppResume();
  expect(loader.getState().state).toBe('working');
  loader.userPause();
  loader.onAppResume();
  expect(loader.getState().state).toBe('paused_by_user');
  loader.userResume();
  expect(loader.getState().state).toBe('working');
});

test('modules that the device no longer stores leave the download, and new ones are added', async () => {
  await loader.start();
  await loader.queueCompleteDownload();
  const list = () => download.state.queue.flatMap(({ modules }) => modules.map(({ name }) => name));
  app.config.offline.exclude = [...app.config.offline.exclude, 'Tasks', 'Tags'];
  loader.update();
  expect(list()).not.toContain('Tasks');
  expect(list()).not.toContain('Tags');
  app.config.offline.exclude = app.config.offline.exclude.filter((module) => module !== 'Tasks');
  loader.update();
  expect(list()).toContain('Tasks');
});

test.each([
  { status: 200, asks: 0, tells: 1 },
  { status: 500, asks: 1, tells: 0 },
])('the user is told the result of the download: $status', async ({ status, asks, tells }) => {
  await loader.start();
  download.update({ status: { Accounts: { ...DONE, status } } });
  app.events.trigger('offline:bulkload:progress', 'complete', 'initial');
  const end = () => {
    app.events.trigger('offline:bulkload:progress', 'complete', 'complete');
    return vi.advanceTimersByTimeAsync(0);
  };
  // The user is filling in a form.
  Object.assign(app, { drafts: { isWriting: true } });
  await end();
  expect(app.dialogs.showConfirm).not.toHaveBeenCalled();
  expect(app.dialogs.showAlert).not.toHaveBeenCalled();
  app.drafts = undefined;
  await end();
  expect(app.dialogs.showConfirm).toHaveBeenCalledTimes(asks);
  expect(app.dialogs.showAlert).toHaveBeenCalledTimes(tells);
});
