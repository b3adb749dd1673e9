/*
 * Checks what follows from a failed request: which alert the user sees, what is logged, and
 * whether the app goes to the login screen, offers an update or asks for a sync. A real error
 * service runs against a shared `app` whose services are replaced with stubs before each test.
 * Many tests build an error from a status and a few details, send it through `fail`, and compare
 * the recorded calls of the stubs. The answers to 433 and 412 can come later than the call, so
 * those tests poll or let timers run before they look.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { HttpError } from '../../framework/api/http-error';
import type { Failure } from '../../framework/api/http-layer';
import { app } from '../../framework/app';
import { Language } from '../../framework/language/language';
import { builtInLabels } from '../../strings/built-in-labels';
import { SERVER_OF_PAGE } from '../config/browser-config';
import { Interruptions } from '../screens/interruptions';
import { TarvoErrorService } from './tarvo-error-service';

const API = 'https://crm.example/rest/v11';
/**
 * Contains `/oauth2/token`, by which `handleNeedLoginError` tells a wrong password from a session
 * that has ended.
 */
const SIGN_IN = `${API}/oauth2/token?platform=mobile`;
/**
 * Starts with `<`, which is how the service recognizes a web page that answered in place of the
 * server.
 */
const WIFI_PAGE = '<!doctype html><title>Welcome</title>';
/**
 * The status is part of the text, so an expected `SYSTEM(409)` also proves that the right number
 * reached the alert.
 */
const SYSTEM = (code: number) => `Internal error (${code}). Please try again later.`;

/**
 * The label differs from the field name, so the tests can tell whether a message was translated:
 * "Missing value for must_c" has to become "Missing value for Must".
 */
const FIELDS: Record<string, object | undefined> = { must_c: { vname: 'Must' } };
const service = new TarvoErrorService();
/**
 * These three mocks outlive a single test, unlike the ones created in `beforeEach`. Their counts
 * are right only because `resetAllMocks` clears them first.
 */
const log = vi.fn();
const login = vi.fn();
const syncApp = vi.fn();

beforeEach(() => {
  vi.resetAllMocks();
  // Without `nativeBridge`, the app counts as running outside a phone. The tests about updates put
  // in a window of their own, and this line takes it away again for the next test.
  vi.stubGlobal('window', {});
  vi.stubGlobal('document', {});
  vi.stubGlobal('HTMLElement', class {});
  // The placeholder lets a test prove that the address was cut out of the server's sentence: "a@b
  // is an invalid email address" gives "Invalid: a@b".
  const strings: Record<string, object> = {
    app_strings: { ...builtInLabels.app_strings, ERROR_EMAIL: 'Invalid: {{email}}' },
  };
  // Replaces whole services, so a change to `config`, `network` or `api` ends with its test.
  // Properties that aren't listed here survive, which is why tests that set `drafts` must unset it
  // themselves.
  Object.assign(app, {
    api: { isAuthenticated: () => true, pauseSession: vi.fn() },
    alert: { show: vi.fn(), dismissAll: vi.fn(), dismissAlerts: vi.fn() },
    config: { brandName: 'KorvelCRM', minServerVersion: '6.7', supportedServerFlavors: ['MIV'] },
    controller: { clean: vi.fn() },
    error: service,
    dialogs: { showAlert: vi.fn(), showConfirm: vi.fn() },
    interruptions: new Interruptions(),
    lang: new Language(),
    logger: { error: log },
    loginManager: { resetRestVersion: vi.fn() },
    metadata: {
      getStrings: (name: string) => strings[name] ?? {},
      // With a name, returns one field or undefined. Without a name, returns the whole map.
      getField: ({ name }: { name?: string }) => (name ? FIELDS[name] : FIELDS),
    },
    network: { type: 'wifi' },
    offline: { isModuleOfflineEnabled: (module: string) => module === 'Accounts' },
    offlineEnabled: false,
    router: { login },
    syncAlertManager: { updateInProgress: 0 },
    tarvo: { _isSyncing: false, _hasAskedForSync: false, syncApp },
  });
});

/**
 * Mixes two kinds of input: parts of the request, and properties that the error has after the
 * server's answer. `fail` separates them.
 */
interface Details {
  textStatus?: Failure;
  url?: string;
  code?: string;
  responseText?: string;
  message?: string;
  pageHash?: string;
  aborted?: boolean;
  type?: string;
  isNotStored?: boolean;
  payload?: object;
}

/**
 * Takes the same path as a real failure, through `handleHttpError`, so the choice of the handler
 * by status and code is tested too.
 */
function fail(
  status: number,
  details: Details = {},
  record?: object,
  options?: Record<string, unknown>,
): void {
  // What remains in `answer` is copied onto the finished error. It holds just the keys that the
  // test has given, so an omitted `message` or `responseText` keeps the value from the
  // constructor.
  const { textStatus, url = `${API}/Accounts`, pageHash, aborted, type, ...answer } = details;
  const error = new HttpError({ xhr: { status }, params: { url, pageHash, type }, aborted }, textStatus);
  service.handleHttpError(Object.assign(error, answer), record, options);
}

/** The alerts that the user has seen: key, text and level. */
const getAlerts = () =>
  vi.mocked(app.alert.show).mock.calls.map(([key, options]) => [key, options?.messages, options?.level]);

test('says that there is no server at the address that the user has entered if another website answers', () => {
  const request = { xhr: { status: 200 }, params: { url: `${API}/ping` } };
  // Calls the handler directly because the status is 200, not 404. The text must name the status
  // that was really received.
  service.handleNotFoundError(new HttpError(request, 'parsererror'));
  const text = 'No KorvelCRM instance found at the provided URL (error 200).';
  expect(getAlerts()).toEqual([['not_found_error', text, 'error']]);
});

test.each([404, 405, 501])(
  'says that a web page has no server yet if only files answer, with %d',
  (status) => {
    // The app's server is then the page's own address. A plain file host answers a sign-in request
    // with statuses like these.
    app.config.siteUrl = SERVER_OF_PAGE;
    fail(status, { url: SIGN_IN });
    expect(getAlerts()[0]?.[1]).toMatch(/^This page has no KorvelCRM server yet/);
    expect(vi.mocked(app.alert.show).mock.lastCall?.[1]?.autoClose).toBe(false);
  },
);

// Small differences between rows decide the outcome. A 200 with the message "Not a picture" is
// below 300 and has a message, so it counts as a refused file and shows that text. A 200 with
// broken JSON has neither a message nor a leading `<`, so it becomes a system error. A 400 leads
// to the login screen, unless a web page sent it. A `missing_parameter` code names the field
// whatever the status is.
test.each<[status: number, details: Details, key: string, text: string, leadsToLogin: boolean]>([
  [0, { textStatus: 'timeout' }, 'system_error', 'Server is not responding.', false],
  [0, {}, 'network_error', "Can't reach the server.", false],
  [200, { textStatus: 'parsererror', responseText: '{"id":' }, 'system_error', SYSTEM(200), false],
  [200, { responseText: WIFI_PAGE }, 'network_error', "Can't reach the server.", false],
  [200, { responseText: WIFI_PAGE, url: SIGN_IN }, 'network_error', "Can't reach the server.", false],
  [400, { responseText: WIFI_PAGE }, 'network_error', "Can't reach the server.", false],
  [401, { responseText: WIFI_PAGE }, 'network_error', "Can't reach the server.", false],
  [200, { message: 'Not a picture' }, 'system_error', 'Not a picture', false],
  [0, { message: 'Not a picture' }, 'system_error', 'Not a picture', false],
  [400, { code: 'invalid_grant' }, 'auth_error', 'Your session expired.', true],
  [401, { code: 'need_login', url: SIGN_IN }, 'auth_error', 'Invalid username or password.', true],
  [401, { code: 'need_login', url: SIGN_IN, message: 'Locked' }, 'auth_error', 'Locked', true],
  [
    403,
    { payload: { error: 'license_expired' }, url: SIGN_IN, message: 'The licence has ended' },
    'not_found_error',
    'The licence has ended',
    false,
  ],
  [
    403,
    { payload: { error: 'license_expired' }, url: SIGN_IN },
    'not_found_error',
    'Access not authorized.',
    false,
  ],
  [400, { code: 'need_login' }, 'auth_error', 'Your session expired.', true],
  [400, { code: 'bad_filter' }, 'system_error', SYSTEM(400), true],
  [401, { code: 'invalid_grant' }, 'auth_error', 'Your session expired.', true],
  [401, {}, 'auth_error', 'Access not authorized.', true],
  [403, { payload: { error: 'not_authorized' } }, 'not_found_error', 'Resource not found.', false],
  [404, { payload: { error: 'not_found' } }, 'not_found_error', 'Resource not found.', false],
  [404, {}, 'network_error', "Can't reach the server.", false],
  [
    404,
    { url: `${API}/ping` },
    'not_found_error',
    'No KorvelCRM instance found at the provided URL (error 404).',
    false,
  ],
  [422, { message: 'a@b is an invalid email address' }, 'meta_error', 'Invalid: a@b', false],
  [422, { message: 'Invalid email address: a@b in To' }, 'meta_error', 'Invalid: a@b', false],
  [422, { message: 'The name is taken' }, 'system_error', 'The name is taken', false],
  [422, { message: 'Missing value for must_c' }, 'system_error', 'Missing value for Must', false],
  [
    422,
    { code: 'missing_parameter', message: 'Missing value for must_c' },
    'meta_error',
    'Must: This field is required.',
    false,
  ],
  ...[403, 404, 409, 500].map((status): [number, Details, string, string, boolean] => [
    status,
    { code: 'missing_parameter', payload: {}, message: 'Missing value for must_c' },
    'meta_error',
    'Must: This field is required.',
    false,
  ]),
  [409, {}, 'system_error', SYSTEM(409), false],
  [422, {}, 'system_error', SYSTEM(422), false],
  [451, {}, 'system_error', SYSTEM(451), false],
  [413, {}, 'system_error', 'The file is too large for the server.', false],
  [415, {}, 'system_error', 'This type of file is not supported', false],
  [429, {}, 'system_error', 'The server is busy. Please try again later.', false],
  [502, {}, 'system_error', "Can't reach the server.", false],
  [503, {}, 'system_error', 'The server is busy. Please try again later.', false],
  [504, {}, 'system_error', 'Server is not responding.', false],
  [511, { url: SIGN_IN }, 'system_error', "Can't reach the server.", false],
])('status %i with %j: %s "%s"; opens the login screen: %s', (status, details, key, text, leadsToLogin) => {
  fail(status, details, { module: 'Accounts' });
  // Compares the whole list, so a second alert for the same failure would fail the test as well.
  expect(getAlerts()).toEqual([[key, text, 'error']]);
  expect(login).toHaveBeenCalledTimes(leadsToLogin ? 1 : 0);
});

test.each<[status: number, textStatus?: Failure]>([[500], [503], [0, 'timeout']])(
  'reports every save that fails with status %i, but repeated reads only once',
  (status, textStatus) => {
    for (const type of ['PUT', 'GET']) fail(status, { type, textStatus });
    const uids = vi.mocked(app.alert.show).mock.calls.map(([, options]) => options?.uid);
    // The order follows the loop: the PUT has no `uid`, so its alert is shown again for another
    // failed save. The GET has one, which marks the alert as a repeat.
    expect(uids).toEqual([undefined, expect.any(String)]);
  },
);

test("stays signed in when the server rejects one of the user's filters", () => {
  // The same status without `hasOwnFilter` opens the login screen, as the table above expects for
  // `bad_filter`.
  fail(400, {}, undefined, { hasOwnFilter: true });
  expect(getAlerts()).toEqual([['system_error', SYSTEM(400), 'error']]);
  expect(login).not.toHaveBeenCalled();
});

// The two cases stop at different places: the conflict in `handleMethodConflictError`, the
// canceled request at the top of `handleHttpError`, before any handler is chosen.
test.each<[status: number, details: Details, options?: Record<string, unknown>]>([
  [409, {}, { handlesConflicts: true }],
  [0, { textStatus: 'abort', aborted: true }],
])('shows no alert for status %i with %j', (status, details, options) => {
  fail(status, details, undefined, options);
  expect(getAlerts()).toEqual([]);
});

test.each([
  ['there is no phone', undefined],
  ['the phone has no address for the update', { exec: (success: (answer: null) => void) => success(null) }],
])('keeps the alert about an outdated app until the user closes it when %s', async (_why, nativeBridge) => {
  vi.stubGlobal('window', { nativeBridge });
  fail(433);
  // The alert may come after `fail` has returned, since the app first asks the phone for an
  // address.
  await expect.poll(getAlerts).toHaveLength(1);
  const [key, options] = vi.mocked(app.alert.show).mock.lastCall ?? [];
  expect([key, options?.autoClose]).toEqual(['incompatible_client', false]);
});

test('offers the update once if the phone knows its address, then opens the login screen', async () => {
  const openUrl = vi.fn();
  Object.assign(app, { deviceServices: { openUrl } });
  const exec = (success: (answer: string) => void) => success('https://store.example');
  vi.stubGlobal('window', { nativeBridge: { exec } });
  vi.mocked(app.dialogs.showConfirm).mockResolvedValue(true);
  // Two requests can fail with 433 before the user has answered. They must share one question, so
  // the store opens once.
  fail(433);
  fail(433);
  await expect.poll(() => login.mock.calls).toHaveLength(1);
  expect(openUrl.mock.calls).toEqual([['https://store.example']]);
});

/** Lets the app ask, if it doesn't wait for anything. */
const settle = () => new Promise((resolve) => setTimeout(resolve));

test('asks the user once to sync, but not while they are writing', async () => {
  // A 412 means that the metadata is out of date. A sync would clear the screens, so the question
  // has to wait for the draft.
  Object.assign(app, { drafts: { isWriting: true } });
  fail(412);
  fail(412);
  await settle();
  expect(app.dialogs.showAlert).not.toHaveBeenCalled();
  // Ends the writing without another request: the question that was held back must now appear by
  // itself. It also cleans up for the next test.
  app.drafts = undefined;
  await expect.poll(() => app.dialogs.showAlert).toHaveBeenCalled();
  // Gives a second question, from the second 412, the chance to appear before the calls are
  // counted.
  await settle();
  expect(app.dialogs.showAlert).toHaveBeenCalledTimes(1);
  expect(app.api.isSyncDue).toBe(true);
  expect(syncApp).not.toHaveBeenCalled();
  // Plays the user closing the dialog. Until then the sync is merely marked as due.
  vi.mocked(app.dialogs.showAlert).mock.lastCall?.[1]?.callback?.();
  expect(app.controller.clean).toHaveBeenCalledWith({ disposeAll: true });
  expect(syncApp).toHaveBeenCalledTimes(1);
});

test('asks at once if the server has refused what the user is saving', async () => {
  // The draft alone would delay the question. A running save takes precedence, because the 412 may
  // be the answer to that very save.
  Object.assign(app, { drafts: { isWriting: true }, syncAlertManager: { updateInProgress: 1 } });
  fail(412);
  await settle();
  expect(app.dialogs.showAlert).toHaveBeenCalledOnce();
  // `beforeEach` doesn't reset `drafts`, so the next tests would otherwise still find a user who
  // is writing.
  app.drafts = undefined;
});

test("doesn't ask the user to sync while a sync is running", async () => {
  app.tarvo._isSyncing = true;
  fail(412);
  await settle();
  expect(app.dialogs.showAlert).not.toHaveBeenCalled();
});

test("doesn't sync without a session", async () => {
  // A sign-in request has no session to sync in, so a 412 is reported like a server failure.
  fail(412, { url: SIGN_IN });
  await settle();
  expect(app.dialogs.showAlert).not.toHaveBeenCalled();
  expect(getAlerts()).toEqual([['system_error', SYSTEM(412), 'error']]);
  fail(412);
  await settle();
  // The session ends after the question has appeared but before it is closed, so the callback has
  // to check again.
  app.api.isAuthenticated = () => false;
  vi.mocked(app.dialogs.showAlert).mock.lastCall?.[1]?.callback?.();
  expect(syncApp).not.toHaveBeenCalled();
});

const OFFLINE_WARNING = 'Network is unavailable. You can still use the app while offline';

// In the `app` stub, Accounts works offline and Cases doesn't. A change to Cases can't wait on the
// device, so its alert has no `uid` and is shown for each failure, while a change to Accounts is
// told once.
test.each([
  [false, 'Accounts', 'read', 'Internet connection unavailable.', 'error', true],
  [true, 'Accounts', 'update', OFFLINE_WARNING, 'warning', true],
  [true, 'Cases', 'read', OFFLINE_WARNING, 'warning', true],
  [true, 'Cases', 'update', OFFLINE_WARNING, 'warning', false],
  [true, 'Filters', 'update', OFFLINE_WARNING, 'warning', true],
])(
  'without a connection, offline mode %s, %s, %s: "%s" as %s, told once: %s',
  (offlineEnabled, module, method, text, level, isToldOnce) => {
    Object.assign(app, { offlineEnabled, network: { type: 'none' } });
    fail(0, { pageHash: 'Accounts' }, { module }, { method });
    const [key, options] = vi.mocked(app.alert.show).mock.lastCall ?? [];
    expect(options).toMatchObject({ messages: text, level, pageHash: 'Accounts' });
    expect([key, Boolean(options?.uid)]).toEqual(['network_error', isToldOnce]);
  },
);

// Here the device has a connection, but the server is silent. A change to Filters, told once
// without a connection, now has no `uid`. `neverWaits` has the same effect on Accounts, although
// that module works offline.
test.each([
  ['a filter', 'Filters', {}],
  ['a whole series', 'Accounts', { neverWaits: true }],
])(
  'tells the user every time that the server gave no answer to a change of %s',
  (_what, module, apiOptions) => {
    Object.assign(app, { offlineEnabled: true, network: { type: 'wifi' } });
    fail(0, {}, { module }, { method: 'update', apiOptions });
    const [key, options] = vi.mocked(app.alert.show).mock.lastCall ?? [];
    expect([key, options?.uid]).toEqual(['network_error', undefined]);
  },
);

test('says after signing out without a connection that there is none, since nothing can be used then', () => {
  Object.assign(app, { offlineEnabled: true, network: { type: 'none' } });
  // Offline mode is on, yet the text must not promise that the app can still be used.
  fail(0, { url: `${API}/oauth2/logout` });
  expect(getAlerts()).toEqual([['network_error', 'Internet connection unavailable.', 'error']]);
});

test('reports only a full device among storage errors, and keeps the other alerts', () => {
  // The code doubles as the localized text, so the expected alert shows which error it came from.
  const toError = (code: string) => Object.assign(new Error(), { code, localizedMessage: () => code });
  // The offline database reports its errors here as well. They have no status.
  service.handleStatusCodesFallback(toError('out_of_space') as unknown as HttpError);
  service.handleStatusCodesFallback(toError('other') as unknown as HttpError);
  expect(getAlerts()).toEqual([['offline_state', 'out_of_space', 'error']]);
  // Errors without a status return before `dismissAll`, so the alerts that the user is reading
  // stay.
  expect(app.alert.dismissAll).not.toHaveBeenCalled();
});

test('logs the address of a failed request without its tokens', () => {
  fail(500, { url: `${API}/Accounts?oauth_token=secret&max_num=20` });
  // The base class logs the error first, then the override logs the address. Flattening the calls
  // gives the two texts in that order.
  const [error, address] = log.mock.calls.flat();
  expect(error).toContain('HTTP error: 500');
  expect(address).toMatch(/\/Accounts\?.*max_num=20/);
  expect(address).not.toContain('secret');
});

test('logs uncaught errors even if no alert can be shown', () => {
  Object.assign(app, {
    api: { isAuthenticated: () => true },
    clientInfo: { app: { productVersion: '61.0', productBuild: '736' } },
    config: { env: 'prod', buildTag: '' },
    loginManager: { getServerUrl: () => API },
    metadata: { getServerInfo: () => ({ version: '13.1', flavor: 'MIV' }), getStrings: () => ({}) },
  });
  // The entry must be written before the alert is shown, and the exception must not leave
  // `handleUnhandledError`, or it would be reported there again.
  vi.mocked(app.alert.show).mockImplementation(() => {
    throw new Error('No alerts yet');
  });
  service.handleUnhandledError('x is undefined', 'main.js', 3);
  // The version joins 61.0 and build 736 to "61.0.736". The server's version and flavor give "13.1
  // MIV".
  expect(log.mock.lastCall?.[0]).toMatch(
    /^x is undefined\n.*"line":3,"version":"61.0.736","serverVersion":"13.1 MIV"/,
  );
});

test('reports a record that is missing on the device only if the user asked for it', () => {
  // The same error is sent twice, and `backgroundSync` alone makes the difference.
  fail(404, { isNotStored: true }, undefined, { backgroundSync: true });
  expect(getAlerts()).toEqual([]);
  fail(404, { isNotStored: true });
  const text = 'This record is not on this device. It takes a connection to open it.';
  expect(getAlerts()).toEqual([['not_found_error', text, 'error']]);
});
