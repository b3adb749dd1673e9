/*
 * Checks which lines the logger writes at each level, how it shortens their items, and that
 * signing in, requests and failures leave no password or token in the log. The console methods are
 * replaced by recorders that push into `lines`, so a test sets a level, triggers some logging and
 * inspects that array. The level and the changes to `app` outlast a test, so every test sets the
 * level itself.
 */
import { inspect } from 'node:util';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RestClient } from '../framework/api/rest-client';
import { FakeNetwork } from '../framework/api/test-network';
import { buildEndpointUrl } from '../framework/api/urls';
import { app } from '../framework/app';
import { EventHub } from '../framework/event-hub';
import { logAppEvents } from './log-wiring';
import { logDev, logError, logProd, setLogLevel } from './logger';

let lines: unknown[][];

beforeEach(() => {
  lines = [];
  vi.spyOn(console, 'log').mockImplementation((...line) => lines.push(line));
  // The extra first item tells lines of `console.error` from those of `console.log`.
  vi.spyOn(console, 'error').mockImplementation((...line) => lines.push(['error', ...line]));
  // Fakes only `Date`, so promises and timers still run for the asynchronous test. The hour 15 is
  // local time and prints as 3 PM in any time zone.
  vi.useFakeTimers({ now: new Date(2024, 0, 5, 15, 4, 9), toFake: ['Date'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// Every object inherits `toString`, so that row fails if the level is looked up without
// `Object.hasOwn`. It has to fall back to "prod".
test.each([
  ['dev', ['dev', 'prod', 'error']],
  ['prod', ['prod', 'error']],
  ['error', ['error']],
  ['toString', ['prod', 'error']],
])('writes these lines at level %s: %j', (level, written) => {
  setLogLevel(level);
  logDev('dev');
  logProd('prod');
  logError('error');
  expect(lines.map((line) => line.at(-1))).toEqual(written);
  expect(lines.at(-1)).toEqual(['error', '[3:04:09 PM]', 'error']);
});

/**
 * The tokens stand first and last in the query, so removing them must not leave a stray "&" around
 * `fields=name`.
 */
const response = { status: 404, responseURL: 'https://crm/file?oauth_token=a&fields=name&download_token=b' };
const view = { name: 'ListView' };
const circular: Record<string, unknown> = {};
circular.self = circular;

// Without `detailed`, a row expects the same line everywhere, as when a picker has already reduced
// the objects to names.
test.each<[items: unknown[], line: unknown[], detailed?: unknown[]]>([
  [
    ['saved', 3, { id: 1 }, { message: 'Done' }],
    ['saved', 3, '[Object]', 'Done'],
    ['saved', 3, '{"id":1}', '{"message":"Done"}'],
  ],
  [
    [circular, new TypeError('broken')],
    ['[Object]', 'broken'],
    ['[object Object]', expect.stringMatching('broken\n')],
  ],
  [
    [
      'Loading',
      { filterDef: [{ name: 'Lopes' }], params: { q: 'Lopes', filter: [{ name: 'Lopes' }], max_num: 5 } },
    ],
    ['Loading', '[Object]'],
    ['Loading', '{"filterDef":"***","params":{"q":"***","filter":"***","max_num":5}}'],
  ],
  [
    ['NAVIGATE', { url: 'Accounts/1', initiator: { name: 'LIST' } }],
    ['NAVIGATE', 'Accounts/1', 'LIST'],
  ],
  [
    ['LOADSCREEN', { layouts: [{ views: view }, { views: [{ name: 'DetailView' }] }] }],
    ['LOADSCREEN', 'ListView', 'DetailView'],
  ],
  [
    ['APPEVENT', 'ajaxError', { detail: { response } }],
    ['APPEVENT', 'ajaxError', 404, 'https://crm/file?fields=name'],
  ],
  [
    ['APPEVENT', 'app:login:success', { access_token: 'a' }, 'mia'],
    ['APPEVENT', 'app:login:success'],
  ],
  [
    ['CMPEVENT', 'search:text', 'Lopes'],
    ['CMPEVENT', 'search:text'],
  ],
  [
    ['CMPEVENT', 'save', 'Lopes has resigned.'],
    ['CMPEVENT', 'save'],
  ],
  [
    ['NAVIGATE', { url: "createCall?Outbound/2026-05-01/0/5/Held/true/c1/Ann%20O'Neill" }],
    ['NAVIGATE', 'createCall?***', undefined],
  ],
  [
    [buildEndpointUrl('/rest', 'Leads', '', {}, { q: "O'Neill", filter: [{ name: 'Ann' }], max_num: 5 })],
    ['/rest/Leads?q=***&filter%5B0%5D%5Bname%5D=***&max_num=5'],
  ],
  [
    ['CMPEVENT', 'container:view:create', view],
    ['CMPEVENT', 'container:view:create', 'ListView'],
  ],
])('writes %j as %j, and in a browser or for developers as %j', (items, line, detailed = line) => {
  // Only the first pair gives short lines: a phone at a level other than "dev". The other two
  // print details, which is why the expected order is short, detailed, detailed.
  for (const [isNative, level] of [
    [true, 'prod'],
    [true, 'dev'],
    [false, 'prod'],
  ] as const) {
    Object.assign(app, { isNative });
    setLogLevel(level);
    logProd(...items);
  }
  // Drops the time in front of each line.
  expect(lines.map(([, ...printed]) => printed)).toEqual([line, detailed, detailed]);
});

test.each(['dev', 'prod', 'error'])('never logs tokens or passwords at level %s', async (level) => {
  const network = new FakeNetwork();
  const api = new RestClient({ http: network.http });
  api.debug = true;
  Object.assign(app, {
    api,
    config: { siteUrl: 'https://crm.example' },
    events: new EventHub(),
    error: { handleHttpError: logError },
    lang: { getLanguage: () => 'en_us' },
    metadata: { getServerInfo: () => ({}) },
  });
  app.off();
  app.events.register('app:login:success', app);
  app.events.registerAjaxEvents();
  // Subscribes to the `app.events` of this moment, so it has to come after the new `EventHub` is
  // in place.
  logAppEvents();
  setLogLevel(level);

  const success = (...answer: unknown[]) => logProd('Signed in', ...answer);
  // All secrets share one prefix, so a single check at the end finds any of them.
  const tokens = { access_token: 'SECRET1', refresh_token: 'SECRET2', download_token: 'SECRET3' };
  app.login({ username: 'mia', password: 'SECRET4' }, {}, { success });
  await network.last().answer(tokens);
  api.updatePassword('SECRET4', 'SECRET5');
  await network.last().answer({ error: 'need_login', ...tokens }, 401);
  api.file(
    'read',
    { module: 'Notes', id: '1' },
    undefined,
    {},
    { passOAuthToken: true, passDownloadToken: true },
  );
  await network.last().answer({ error: 'invalid_grant' }, 401);
  await network.last('token').fail('timeout');
  app.login(
    { username: 'mia', password: 'SECRET4' },
    {},
    { error: (error) => logError(error, String(error), error.request) },
  );
  // This answer repeats the password, and the callback above logs the error, its text and its
  // request.
  await network.last().answer({ error: 'need_login', password: 'SECRET4' }, 401);
  app.logout();

  // By default, `inspect` cuts off deep objects and omits properties that aren't enumerable. A
  // secret there would go unnoticed.
  const printed = inspect(lines, { depth: Number.POSITIVE_INFINITY, showHidden: true });
  // Proves that requests were logged at all. Otherwise, an empty log would pass the next check.
  expect(printed).toContain('oauth2/token');
  expect(printed).not.toContain('SECRET');
});
