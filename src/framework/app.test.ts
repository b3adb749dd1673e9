/*
 * Runs the shared `app` object with fake services around a real event hub and a real REST client
 * on a fake network. Before each test, the services are replaced and the app is started silently,
 * while listeners write the main events to `log`. The tests then compare that log with what
 * callers get, since the order of events and callbacks is a large part of what the app promises.
 * Because `app` itself outlives each test, whatever a test assigns beyond the replaced services
 * stays on it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { RestClient } from './api/rest-client';
import { FakeNetwork } from './api/test-network';
import { app, type InitOptions, type Services } from './app';
import { Emitter } from './emitter';
import { EventHub } from './event-hub';
import type { Bean } from './records/bean';
import { Context } from './records/context';

type Callback = (error?: unknown) => void;

/**
 * These fakes succeed at once; a test makes a single call fail or wait with
 * `mockImplementationOnce`. The metadata fake never calls the `beforeChange` it is given, so a
 * chosen language is only stored by the call that `syncWithServer` makes after the metadata.
 */
const load = vi.fn((callback: Callback) => callback());
const syncMetadata = vi.fn((callback: Callback, _options: unknown) => callback());
const updateLanguage = vi.fn((_language: string, callback: Callback) => callback());
const declareModels = vi.fn();
let network: FakeNetwork;
let log: unknown[];

beforeEach(() => {
  vi.clearAllMocks();
  log = [];
  network = new FakeNetwork();
  // Server version 7.1 is below the minimum of 7.2, so a successful sync turns `korvelLogic` off.
  // Both languages are equal, so a sync without options has no reason to force a refresh.
  Object.assign(app, {
    api: new RestClient({ http: network.http }),
    cache: { init() {}, has: () => false, cut: vi.fn() },
    config: { korvelLogic: { enabled: true, minServerVersion: '7.2' }, supportedServerFlavors: [] },
    data: { declareModels },
    error: { handleHttpError: () => log.push('error shown') },
    events: new EventHub(),
    lang: { getLanguage: () => 'en_us' },
    metadata: { sync: syncMetadata, getServerInfo: () => ({ version: '7.1' }) },
    user: { load, updateLanguage, get: () => ({}), getLanguage: () => 'en_us' },
  });
  app.events.on('app:sync', () => log.push('app:sync'));
  app.events.on('app:sync:complete', () => log.push('app:sync:complete'));
  app.events.on('app:sync:error', (error, options) => log.push(['app:sync:error', error, options?.language]));
  app.events.on('app:login:success', (_answer, user) => log.push(['app:login:success', user]));
  app.events.on('app:logout', (clear) => log.push(['app:logout', clear]));
  start({ silent: true });
});

function start(options: InitOptions): void {
  // The app keeps its listeners from one test to the next, so they are removed before `init`
  // registers the events with the current hub.
  app.off();
  app.init(options);
}

/**
 * Never rejects: it resolves with the error that the callback gets, or with undefined after a
 * success.
 */
function sync(options = {}): Promise<unknown> {
  return new Promise((resolve) => app.sync({ ...options, callback: resolve }));
}

test('services start in the order of their first registration, but not when the public metadata fails to load', () => {
  const started: string[] = [];
  const register = (name: 'routing' | 'router' | 'controller', note: string = name) => {
    // `setElement` is needed because a start that isn't silent calls it on the controller just
    // before `app:init`.
    const service: object = { start() {}, stop() {}, setElement() {}, init: () => started.push(note) };
    // Stand-ins for the real services, which have their own tests.
    app.augment(name, service as Services[typeof name]);
  };
  register('routing');
  register('router');
  register('controller');
  register('routing', 'better routing');
  app.events.on('app:init', () => started.push('app:init'));
  start({ callback: () => started.push('callback') });
  expect(started).toEqual(['better routing', 'router', 'controller', 'app:init', 'callback']);

  // With this setting, `init` loads the public metadata first and starts the services in its
  // callback. The error arrives there, so the list keeps its five entries.
  app.config.syncConfig = true;
  syncMetadata.mockImplementationOnce((callback) => callback(new Error('no server')));
  const onError = vi.fn();
  app.events.once('app:sync:public:error', onError);
  start({ callback: () => started.push('never') });
  expect(onError).toHaveBeenCalledWith(new Error('no server'));
  expect(started).toHaveLength(5);
});

test('calls during a sync wait for it to end, and a sync started from a callback runs next', async () => {
  app.sync({ callback: () => log.push('first') });
  // This call joins the running sync, which has the same session. Its options are dropped, so the
  // language is never sent to the server.
  app.sync({ language: 'de_DE' });
  app.sync({ callback: () => log.push('second') });
  // The running session is cleared before the callbacks are called, so this inner call starts a
  // new sync instead of joining the one that is ending.
  const next = new Promise((resolve) => app.sync({ callback: () => resolve(sync()) }));
  await next;
  expect(log).toEqual(['app:sync', 'app:sync:complete', 'first', 'second', 'app:sync', 'app:sync:complete']);
  expect(updateLanguage).not.toHaveBeenCalled();
  expect(app.isSynced).toBe(true);
  expect(app.config.korvelLogic.enabled).toBe(false);
});

test('a sync that somebody else has started ends with their session, and the next user gets an own one', async () => {
  const finish: Callback[] = [];
  syncMetadata.mockImplementationOnce((callback) => finish.push(callback));
  const former = sync({ language: 'de_DE' });
  // The user is loaded first, so the metadata request only comes after some asynchronous steps.
  await expect.poll(() => finish).toHaveLength(1);
  // The new tokens change the session. The next call therefore can't join the running sync and is
  // queued to start its own, with its own options.
  app.api.takeTokens({ access_token: 'next' });
  const next = sync();
  finish[0]?.(new Error('aborted'));
  expect(await Promise.all([former, next])).toEqual([new Error('aborted'), undefined]);
  // There is no `app:sync:error`, because the user who is signed in now didn't start the sync that
  // failed. Only the former caller's callback gets the error.
  expect(log).toEqual(['app:sync', 'app:sync', 'app:sync:complete']);
  expect(syncMetadata.mock.lastCall?.[1]).toMatchObject({ language: undefined });
  expect(app.isSynced).toBe(true);
});

test('a failed sync reports its error, and records still get their classes', async () => {
  const error = new Error('no metadata');
  syncMetadata.mockImplementationOnce((callback) => callback(error));
  expect(await sync({ language: 'de_DE' })).toBe(error);
  expect(declareModels).toHaveBeenCalledOnce();
  expect(log).toEqual(['app:sync', ['app:sync:error', error, 'de_DE']]);
  expect(app.isSynced).toBe(false);

  // The app itself can't use the new metadata.
  app.events.owner = {};
  // Errors of listeners that belong to the hub's owner are passed on instead of logged. `isSynced`
  // is already true when this event fires, so the end of the sync has to set it back. The listener
  // only runs once, which lets the last sync succeed.
  app.events.once(
    'app:sync:complete',
    () => {
      throw error;
    },
    app.events.owner,
  );
  expect(await sync()).toBe(error);
  expect(app.isSynced).toBe(false);
  expect(await sync()).toBeUndefined();
});

test('a listener or callback that fails is logged, and stops neither the others nor the app', async () => {
  const error = new Error('faulty');
  const heard: string[] = [];
  const failures: unknown[] = [];
  const controller = { setElement() {} };
  Object.assign(app, {
    controller,
    logger: { error: (...items: unknown[]) => failures.push(items[1]) },
    routing: { start: () => heard.push('first screen') },
  });
  for (const name of ['app:init', 'app:start', 'app:sync', 'app:sync:complete', 'app:sync:error'] as const) {
    app.events.on(name, () => {
      throw error;
    });
    app.events.on(name, () => heard.push(name));
  }
  start({});
  app.start();
  app.sync({
    callback() {
      throw error;
    },
  });
  // Joins the sync above, whose first callback throws, and must still get its result.
  await sync();
  syncMetadata.mockImplementationOnce((callback) => callback(error));
  expect(await sync()).toBe(error);
  expect(await sync()).toBeUndefined();
  const whole = ['app:sync', 'app:sync:complete'];
  expect(heard).toEqual([
    ...['app:init', 'app:start', 'first screen'],
    ...[...whole, 'app:sync', 'app:sync:error', ...whole],
  ]);
  // Two failures come from the start, three from the first sync with its callback, and two from
  // each of the other two syncs: 2 + 3 + 2 + 2 = 9.
  expect(failures).toEqual(Array(9).fill(error));
});

test('the chosen language is stored once its labels are loaded', async () => {
  syncMetadata.mockImplementationOnce((callback) => callback(new Error('no labels')));
  await sync({ language: 'de_DE' });
  expect(updateLanguage).not.toHaveBeenCalled();
  // The failed sync never got as far as storing the language, so the choice has to be passed
  // again. It also forces a refresh, as the labels change even if the metadata doesn't.
  await sync({ language: 'de_DE' });
  expect(syncMetadata.mock.lastCall?.[1]).toMatchObject({ language: 'de_DE', forceRefresh: true });
  expect(updateLanguage).toHaveBeenCalledWith('de_DE', expect.anything());

  // The labels are loaded in this language, but it doesn't count as the user's choice. The count
  // stays at the one call from before.
  await sync({ language: 'fr_FR', noUserUpdate: true });
  expect(updateLanguage).toHaveBeenCalledOnce();
});

test('events for signing in and out fire before the callbacks of the caller', async () => {
  const complete = () => log.push('complete');
  const credentials = { username: 'mia', password: 'secret' };
  app.login(credentials, { app: 'phone' }, { success: () => log.push('success'), complete });
  const client = { app: 'phone', current_language: 'en_us' };
  expect(JSON.parse(String(network.last().body))).toEqual({
    grant_type: 'password',
    ...credentials,
    client_id: 'korvel',
    platform: 'mobile',
    client_secret: '',
    ...client,
    client_info: client,
  });
  await network.last().answer({ access_token: 'a1', refresh_token: 'r1' });
  expect(log).toEqual([['app:login:success', 'mia'], 'success', 'complete']);

  app.logout({ complete }, true, { device_id: 'phone1' });
  expect(network.last()).toMatchObject({
    url: '/rest/v10/oauth2/logout?platform=mobile',
    headers: { 'OAuth-Token': 'a1' },
  });
  expect(JSON.parse(String(network.last().body))).toEqual({
    token: 'a1',
    refresh_token: 'r1',
    device_id: 'phone1',
  });
  // The sign-out is carried out when the request completes, not when it succeeds, so a server that
  // can't be reached doesn't keep the user signed in.
  await network.last().fail('timeout');
  expect(log.slice(3)).toEqual(['error shown', ['app:logout', true], 'complete']);
  expect(app.api.isAuthenticated()).toBe(false);
});

test("older extensions can still apply the server's settings", () => {
  const warn = vi.fn();
  Object.assign(app, { logger: { warn } });
  app.metadata.getConfig = () => ({ maxQueryResult: 5 });
  app._loadConfig();
  expect([app.config.maxQueryResult, warn.mock.calls.length]).toEqual([5, 1]);
});

test('navigates relative to the current screen', () => {
  const visited: string[] = [];
  // Leaves out missing parts, so a context without a record gives just `Calls`.
  const buildRoute = (...parts: unknown[]) => parts.filter(Boolean).join('/');
  const context = { attributes: { module: 'Accounts', model: { id: 'a1' } } };
  const router = { buildRoute, navigate: (url: string) => visited.push(url) };
  Object.assign(app, { controller: { context }, router });
  app.navigate();
  app.navigate(undefined, undefined, 'edit');
  app.navigate(new Context({ module: 'Calls' }));
  // The module of the record takes precedence over `Accounts`, the module on the screen.
  app.navigate(null, { module: 'Contacts', id: 'c1' } as Bean);
  expect(visited).toEqual(['Accounts/a1', 'Accounts/a1/edit', 'Calls', 'Contacts/c1']);
});

test('warns about listeners to a deprecated event', () => {
  const warn = vi.fn();
  Object.assign(app, { logger: { warn } });
  const source = new Emitter();
  app.events.register('app:login', source, { deprecated: true, message: 'Gone soon.' });
  const listener = vi.fn();
  app.events.on('app:login', listener);
  // The third argument names the listener in the warning.
  app.events.on('app:login', listener, 'The menu');
  source.trigger('app:login');
  expect(listener).toHaveBeenCalledTimes(2);
  expect(warn.mock.calls).toEqual([
    ['Gone soon.'],
    ['Gone soon.\nThe menu should not listen to it anymore.'],
  ]);
});

const VERSION_ERROR = 'server_version_incompatible';
const FLAVOR_ERROR = 'server_flavor_incompatible';

// The version is checked before the flavor: in the third case both are wrong, since 6.7 is below
// 6.7.1, and the version is reported. Without a minimum version that check is skipped. A server
// that sends no information then fails only if the list of flavors has entries.
test.each([
  [{ version: '12.0', flavor: 'RASK' }, ['RASK'], '6.7.1', true],
  [{ version: '12.0', flavor: 'OTHER' }, ['RASK'], '6.7.1', FLAVOR_ERROR],
  [{ version: '6.7', flavor: 'OTHER' }, ['RASK'], '6.7.1', VERSION_ERROR],
  [undefined, ['RASK'], undefined, FLAVOR_ERROR],
  [undefined, [], undefined, true],
])(
  'a server %j is compatible with %j from %s on: %s',
  (info, supportedServerFlavors, minServerVersion, answer) => {
    Object.assign(app.config, { supportedServerFlavors, minServerVersion });
    const compatible = app.isServerCompatible(info);
    // Gives true or the code of the reason, so that one column can hold both kinds of answer.
    expect(compatible === true || compatible.code).toBe(answer);
  },
);
