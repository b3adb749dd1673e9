/*
 * Runs a real `User` on a real `EventHub`, with the server, cookie consent and cache replaced by
 * mocks and a `Map`. Each test starts with an empty store and a new user, then mostly goes through
 * `load()`, which sends a read through `me`, applies the answer and continues with the consent to
 * cookies. The `app` object is shared by the tests, so whatever the setup doesn't replace has to
 * be reset by the test that changes it.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { HttpError } from '../api/http-error';
import type { RequestCallbacks } from '../api/record-requests';
import { app } from '../app';
import { EventHub } from '../event-hub';
import { User } from './user';

const current_user = { id: 'u1', user_name: 'mia', _hash: 'h1', preferences: { language: 'de_DE' } };
/**
 * Answers at once and in the same way for reads and updates, so the update after a consent applies
 * `current_user` a second time.
 */
const me = vi.fn((_method: string, _data: unknown, _params: unknown, callbacks?: RequestCallbacks) =>
  callbacks?.success?.({ current_user }, { uid: 1, aborted: false, abort() {} }),
);
const consent = {
  checkCookieConsent: vi.fn(() => false),
  askCookieConsent: vi.fn(async () => true),
  setConsentForCookies: vi.fn(),
};
let stored: Map<string, unknown>;

beforeEach(() => {
  vi.clearAllMocks();
  stored = new Map();
  Object.assign(app, {
    api: { me, isAuthenticated: () => true },
    cache: {
      get: (key: string) => stored.get(key),
      set: (key: string, value: unknown) => stored.set(key, value),
      cut: (key: string) => stored.delete(key),
    },
    config: { askCookieConsent: true, siteUrl: 'https://crm.example' },
    cookieConsent: consent,
    error: { handleHttpError: vi.fn() },
    events: new EventHub(),
    user: new User(),
  });
  // Has to follow the assignment above, as it subscribes to the logout event on the new
  // `app.events`.
  app.user.init();
});

/**
 * Resolves with the callback's first argument and never rejects: `undefined` means success,
 * anything else is the error.
 */
function load(): Promise<unknown> {
  return new Promise((resolve) => app.user.load(resolve));
}

test('loads the user, and asks for consent to cookies once per server and user name', async () => {
  expect(await load()).toBeUndefined();
  expect(app.user.getLanguage()).toBe('de_DE');
  expect(stored.get('userpref:hash')).toBe('h1');
  const login = { serverUrl: 'https://crm.example', userName: 'mia' };
  expect(consent.setConsentForCookies).toHaveBeenCalledWith(login);
  expect(me.mock.lastCall?.slice(0, 2)).toEqual(['update', { cookie_consent: true }]);

  // The mock doesn't remember the consent, so the second load is told about it here. The count
  // below stays at one.
  consent.checkCookieConsent.mockReturnValueOnce(true);
  await load();
  expect(consent.askCookieConsent).toHaveBeenCalledOnce();
});

test('lets the server ask for a sync if the user has chosen a language elsewhere, whose labels are missing', async () => {
  const hacks = { hackModuleList() {}, hackAcls() {} };
  Object.assign(app, { isSynced: true, hacks, userCache: { saveUser() {} } });
  // If this stayed true, later tests would see the change from no language to `de_DE` as a missing
  // sync and store `incomplete` instead of `h1`.
  onTestFinished(() => {
    app.isSynced = false;
  });
  app.user.set({ preferences: { language: 'en_us' } });
  await load();
  // The answer is applied twice. The read changes `en_us` to `de_DE`, which marks the hash. The
  // update after the consent brings the same language, so only the mark already set keeps `h1`
  // from replacing it.
  expect([app.user.get('_hash'), stored.get('userpref:hash')]).toEqual(['incomplete', 'incomplete']);
});

test('does not let in a user who refuses cookies', async () => {
  consent.askCookieConsent.mockResolvedValueOnce(false);
  expect(await load()).toMatchObject({ message: 'Cookie consent denied', code: 'cookie_error' });
});

test('shows and reports a failed load', async () => {
  const error = new HttpError({}, 'error', 'no connection');
  me.mockImplementationOnce((_method, _data, _params, callbacks) => callbacks?.error?.(error));
  expect(await load()).toBe(error);
  expect(app.error.handleHttpError).toHaveBeenCalledWith(error);
});

test('takes over nothing from an answer that arrives after the next user has signed in', async () => {
  me.mockImplementationOnce((_method, _data, _params, callbacks) => {
    // The callbacks noted the session before `me` was called, here `undefined`. Changing it to 2
    // before the answer makes them report an abort. The next load notes 2 and goes through.
    Object.assign(app.api, { session: 2 });
    return callbacks?.success?.({ current_user }, { uid: 1, aborted: false, abort() {} });
  });
  expect(await load()).toMatchObject({ textStatus: 'abort' });
  expect([app.user.id, stored.size]).toEqual([undefined, 0]);
  expect(await load()).toBeUndefined();
  expect(app.user.id).toBe('u1');
});

// The hash goes at every sign-out, but the attributes only for `true` or a value that converts to
// 1.
test.each([
  [true, undefined],
  ['1', undefined],
  [undefined, 'mia'],
])('signing out with clear set to %s leaves the user name %s', async (clear, userName) => {
  await load();
  app.events.trigger('app:logout', clear);
  expect(app.user.get('user_name')).toBe(userName);
  expect(stored.has('userpref:hash')).toBe(false);
});

test('remembers how each user left a component', () => {
  const list = { module: 'Accounts', meta: { last_state: { id: 'list', defaults: { columns: ['name'] } } } };
  const { lastState } = app.user;
  lastState.register(list);
  // The key is made before there is a user id, so one key serves both users. The id is only put in
  // front of it in the store.
  const key = lastState.key('columns', list);
  app.user.set({ id: 'u1' });
  expect(lastState.get(key)).toEqual(['name']);
  lastState.set(key, ['name', 'phone']);
  expect(stored.get('u1:last-state:Accounts:list:columns')).toEqual(['name', 'phone']);
  app.user.set({ id: 'u2' });
  expect(lastState.get(key)).toEqual(['name']);
});
