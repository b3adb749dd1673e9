/*
 * Runs the framework's services against a server that `connect` starts for each test, with
 * requests sent through `fetch`. `connect` fills the global `app` and signs in, then a test calls
 * `sync` before it loads or saves records. `sync` and `load` turn callbacks into promises that
 * also resolve after a failure, so a test has to check the outcome itself. The tests share
 * `server`, `handleHttpError` and `app`, so they must run one after the other.
 */
import { filter } from 'lodash-es';
import { afterEach, expect, test, vi } from 'vitest';
import type { SampleServerOptions } from '../../server/index';
import { startServer, type TestServer } from '../../server/test-client';
import { createConfig } from '../app/config/config';
import { createBucket } from '../app/stores/test-bucket';
import { SupportedFeaturesDetector } from '../app/supported-features';
import { Acl } from './access/acl';
import { User } from './access/user';
import { HttpLayer, type Transport } from './api/http-layer';
import { RestClient } from './api/rest-client';
import { app } from './app';
import { Cache } from './cache/cache';
import { EventHub } from './event-hub';
import { createDateHelper } from './format/date-helper';
import { Language } from './language/language';
import { MetadataManager } from './metadata/metadata-manager';
import newMetadata from './metadata/reduction';
import { surroundings } from './metadata/reduction/test-reduction';
import type { Bean } from './records/bean';
import type { BeanCollection } from './records/bean-collection';
import { DataManager } from './records/data-manager';
import { MixedBeanCollection } from './records/mixed-bean-collection';
import { PluginManager } from './records/plugin-manager';
import { validation } from './records/validation';

let server: TestServer;
const handleHttpError = vi.fn();

/** Node.js has no XMLHttpRequest. */
const sendByFetch: Transport = ({ method, url, headers, body }, onEnd) => {
  const journey = new AbortController();
  // The caller gets this object before the answer has arrived. `receive` later fills in the same
  // object, so it must not be replaced by a new one. If no answer comes, the status stays 0.
  const response = {
    readyState: 4,
    status: 0,
    statusText: '',
    responseText: '',
    getResponseHeader: (_name: string): string | null => null,
    getAllResponseHeaders: () => '',
    abort: () => journey.abort(),
  };
  const receive = async (answer: Response) => {
    response.status = answer.status;
    response.responseText = await answer.text();
    response.getResponseHeader = (name) => answer.headers.get(name);
  };
  // An HTTP error such as 401 also ends as "load", because `fetch` rejects only if the request
  // itself fails. Both handlers are in one `then`, so an exception thrown by `onEnd('load')`
  // doesn't call `onEnd` a second time.
  fetch(url, { method, headers, body, signal: journey.signal })
    .then(receive)
    .then(
      () => onEnd('load'),
      () => onEnd(journey.signal.aborted ? 'abort' : 'error'),
    );
  return response;
};

/** Starts a server and signs in. */
async function connect(options: SampleServerOptions = {}, username = 'sally'): Promise<void> {
  server = await startServer(options);
  handleHttpError.mockClear();
  // All these values are created before the first is assigned, so a constructor here can't yet
  // find the new services in `app`. Members of `surroundings` replace those of the same name above
  // them.
  Object.assign(app, {
    config: { ...createConfig(), siteUrl: server.url, askCookieConsent: false },
    platform: { version: '' },
    events: new EventHub(),
    logger: { trace() {}, debug() {}, warn() {}, error() {} },
    cache: new Cache(createBucket()),
    baseMetadata: {},
    _app_strings: [],
    _app_list_strings: [],
    _mod_strings: [],
    supportedFeaturesDetector: new SupportedFeaturesDetector(),
    metadata: new MetadataManager(),
    lang: new Language(),
    user: new User(),
    acl: new Acl(),
    date: createDateHelper(),
    plugins: new PluginManager(),
    validation,
    data: new DataManager(),
    error: { handleHttpError, handleValidationError: vi.fn() },
    navigation: { history: { getCurrentUrl: () => '' } },
    ...surroundings,
    api: new RestClient({ serverUrl: `${server.url}/rest/v11_20`, http: new HttpLayer(sendByFetch) }),
  });
  newMetadata.start();
  // Runs after the assignment, so that the services can reach each other through `app`.
  for (const service of [app.cache, app.user, app.data]) service.init();
  await new Promise((success, error) => {
    // The username serves as the password too. A failed login rejects, which ends the test here.
    app.login({ username, password: username }, {}, { success, error });
  });
}

/** Resolves with the error of the sync, if any. */
function sync(): Promise<unknown> {
  return new Promise((callback) => app.sync({ callback }));
}

/** Resolves when the load has ended, successfully or not. */
function load(list: BeanCollection, options = {}): Promise<unknown> {
  return new Promise((complete) => list.fetch({ ...options, complete }));
}

/** How often the server has received a request, such as "GET me". */
async function countRequests(line: string): Promise<number> {
  const { body } = await server.control.send('GET requests');
  // Drops the start of the path: "GET /rest/v11_20/me" becomes "GET me". The rest must match
  // exactly.
  return filter(body, ({ method, path }) => `${method} ${path}`.replace(/\/rest\/v\w+\//, '') === line)
    .length;
}

afterEach(async () => {
  // Done here rather than in the test that fakes the date, so that the real clock also returns
  // after a failed expectation.
  vi.useRealTimers();
  await server.close();
});

test('renews an expired token once for all requests, until the session itself has expired', async () => {
  await connect();
  await sync();
  const lists = ['Accounts', 'Contacts', 'Calls'].map((module) => app.data.createBeanCollection(module));
  // Only the date is faked. Timers stay real, so requests can still finish.
  vi.useFakeTimers({ toFake: ['Date'] });
  // The faked clock stands still between calls and the waits add up: after `wait(1)` and
  // `wait(30)` it's 31 days later.
  const wait = (days: number) => vi.setSystemTime(Date.now() + days * 24 * 60 * 60 * 1000);

  wait(1);
  await Promise.all(lists.map((list) => load(list)));
  expect(lists.every((list) => list.length)).toBe(true);
  // One request is from signing in, the other is the single renewal that the three lists share.
  expect(await countRequests('POST oauth2/token')).toBe(2);
  expect(handleHttpError).not.toHaveBeenCalled();

  wait(30);
  await Promise.all(lists.map((list) => load(list)));
  // Each of the three loads reports its own failure. The first round added no calls, as checked
  // above.
  expect(handleHttpError).toHaveBeenCalledTimes(3);
  expect(handleHttpError.mock.lastCall?.[0]).toMatchObject({ status: 401, code: 'invalid_grant' });
  expect(app.api.isAuthenticated()).toBe(false);
});

test('loads labels in the language of the user, and again only if the language changes', async () => {
  await connect({}, 'lin');
  // The second sync starts only when the first has ended. Two successful syncs still cause just
  // one request for labels.
  expect([await sync(), await sync()]).toEqual([undefined, undefined]);
  expect(app.lang.get('LBL_SAVED')).toBe('Gespeichert');
  expect(await countRequests('GET labels/de_DE')).toBe(1);
  expect(await new Promise((callback) => app.lang.setLanguage('en_us', callback))).toBeUndefined();
  expect([app.lang.get('LBL_SAVED'), app.user.getLanguage()]).toEqual(['Saved', 'en_us']);
});

/**
 * The search test relies on "lime" being in the names of a1, a2 and c1 only.
 */
const data = {
  records: {
    Accounts: [
      { id: 'a1', name: 'Lime Bakery' },
      { id: 'a2', name: 'Lime Trees' },
      { id: 'a3', name: 'Harbour' },
    ],
    Contacts: [
      { id: 'c1', first_name: 'Ines', last_name: 'Lime' },
      { id: 'c2', first_name: 'Jon', last_name: 'Bell' },
    ],
  },
  links: {},
};

const CALL_FIELDS = ['name', 'date_start', 'date_end', 'status', 'invitees'];

function getInvitees(call: Bean): MixedBeanCollection {
  const invitees = call.get('invitees');
  if (!(invitees instanceof MixedBeanCollection)) throw new Error('The field holds no collection.');
  return invitees;
}

test('plans a call with guests, lets two users change it, then copies and deletes it', async () => {
  await connect({ data });
  await sync();
  const period = { date_start: '2024-05-01T10:00:00Z', date_end: '2024-05-01T10:30:00Z' };
  const call = app.data.createBean('Calls', { name: 'Ask', ...period });
  getInvitees(call).add({ id: 'c1', _module: 'Contacts', _link: 'contacts' });
  await call.saveAsync(null, { fields: CALL_FIELDS });
  // Swaps the guest after the first save, so the second save has to send both a removal and an
  // addition.
  getInvitees(call).remove('c1');
  getInvitees(call).add({ id: 'c2', _module: 'Contacts', _link: 'contacts' });
  await call.saveAsync(null, { fields: ['invitees'] });

  // A second bean with the same id plays the other user, while `call` keeps the state of its own
  // last save.
  const sameCall = app.data.createBean('Calls', { id: call.id });
  await sameCall.fetchAsync({ fields: CALL_FIELDS });
  expect(sameCall.attributes).toMatchObject({ name: 'Ask', status: 'Planned', ...period });
  // The test never adds the signed-in user, nor sets the status "Planned" above. Both come with
  // the saved call.
  expect(getInvitees(sameCall).pluck('id')).toEqual(['user-sally', 'c2']);
  await sameCall.saveAsync({ name: 'Ring back' }, { fields: ['name'] });
  // `call` doesn't know of the name "Ring back", so its save is refused with 409. The error
  // carries the record as it is now.
  await expect(call.saveAsync({ name: 'Ask again' }, { fields: ['name'] })).rejects.toMatchObject({
    status: 409,
    payload: { record: { name: 'Ring back' } },
  });

  const copy = app.data.createBean('Calls');
  copy.copy(sameCall);
  await copy.saveAsync(null, { fields: CALL_FIELDS });
  const calls = app.data.createBeanCollection('Calls');
  await load(calls, { fields: ['name'] });
  expect(calls.map((record) => record.get('name'))).toEqual(['Ring back', 'Ring back']);
  // The promise settles only on success. If the list lacked the record or the deletion failed, the
  // test would time out.
  await new Promise((success) => calls.get(sameCall)?.destroy({ wait: true, success }));
  // Loads again, so that the ids come from the server and not from what `destroy` left in the
  // list.
  await load(calls);
  expect(calls.pluck('id')).toEqual([copy.id]);
});

test('reads a list page by page, counts it, and searches it together with others', async () => {
  await connect({ data });
  await sync();
  const accounts = app.data.createBeanCollection('Accounts');
  accounts.orderBy = { field: 'name', direction: 'desc' };
  await load(accounts, { limit: 2 });
  // In descending order the names are Lime Trees, Lime Bakery, Harbour. The next page starts at
  // offset 2, and -1 below means that there is none.
  expect([accounts.pluck('id'), accounts.next_offset]).toEqual([['a2', 'a1'], 2]);
  await new Promise((complete) => accounts.paginate({ add: true, limit: 2, complete }));
  expect([accounts.pluck('id'), accounts.next_offset]).toEqual([['a2', 'a1', 'a3'], -1]);
  expect(await new Promise((success) => accounts.fetchTotal({ success }))).toBe(3);

  const found = app.data.createMixedBeanCollection();
  await load(found, { query: 'lime', module_list: ['Accounts', 'Contacts'] });
  // Sorted, because the order of the hits doesn't matter here.
  expect(found.pluck('id').sort()).toEqual(['a1', 'a2', 'c1']);
});
