import { beforeEach, expect, test, vi } from 'vitest';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { Language } from '../../framework/language/language';
import { builtInLabels } from '../../strings/built-in-labels';
import { startApp } from '../../test-app';
import { onSyncComplete, onSyncError } from './sync-events';

beforeEach(() => {
  vi.stubGlobal('document', { documentElement: { classList: { add() {} } } });
  Object.assign(app, {
    alert: { dismissAlerts: vi.fn() },
    cache: new Map(),
    config: { minServerVersion: '6.7.1', supportedServerFlavors: ['MIV', 'TAH'] },
    dialogs: { showAlert: vi.fn(), showConfirm: vi.fn() },
    error: { handleInvalidGrantError: vi.fn() },
    lang: new Language(),
    loginManager: { logout: vi.fn() },
    metadata: { getStrings: () => builtInLabels.app_strings },
    overlayManager: { hide: vi.fn() },
    sync: vi.fn(),
    tarvo: { _isSyncing: true, _hasAskedForSync: true },
  });
});

function failWith(status: number, code?: string): HttpError {
  return Object.assign(new HttpError({}), { status, code });
}

test('signs out a user who refuses cookies, without a message', () => {
  onSyncError({ code: 'cookie_error' });
  expect(app.loginManager.logout).toHaveBeenCalledWith({ clear: true, isForced: true });
  expect(app.dialogs.showAlert).not.toHaveBeenCalled();
  expect(app.tarvo).toMatchObject({ _isSyncing: false, _hasAskedForSync: false });
});

test('opens the login screen when the session has expired', () => {
  const error = failWith(400, 'invalid_grant');
  onSyncError(error);
  expect(app.error.handleInvalidGrantError).toHaveBeenCalledWith(error);
});

test('blocks other syncs while the user is asked whether to try again', async () => {
  let answer = (_isRetryWanted: boolean) => {};
  const question = new Promise<boolean>((resolve) => {
    answer = resolve;
  });
  vi.mocked(app.dialogs.showConfirm).mockReturnValue(question);
  onSyncError(failWith(500));
  expect(app.tarvo._isSyncing).toBe(true);
  answer(false);
  await expect.poll(() => app.tarvo._isSyncing).toBe(false);
});

test.each([
  { answer: true, languages: ['de_DE'], logouts: 0 },
  { answer: false, languages: [], logouts: 1 },
])('after another failed request, "try again: $answer" does what it says', async (row) => {
  vi.mocked(app.dialogs.showConfirm).mockResolvedValue(row.answer);
  onSyncError(failWith(500), { language: 'de_DE' });
  await expect.poll(() => app.alert.dismissAlerts).toHaveBeenCalled();
  // The server may not have stored the language that the user has chosen.
  const languages = vi.mocked(app.sync).mock.calls.map(([options]) => options?.language);
  expect(languages).toEqual(row.languages);
  expect(app.loginManager.logout).toHaveBeenCalledTimes(row.logouts);
});

test.each([
  [
    { label: 'ERR_SERVER_FLAVOR_INCOMPATIBLE', server_info: { flavor: 'MINI' } },
    'Incompatible server flavor: MINI. Supported flavors: MIV, TAH.',
  ],
  [
    { label: 'ERR_SERVER_VERSION_INCOMPATIBLE', server_info: undefined },
    'Incompatible server version: N/A. Minimum required version: 6.7.1.',
  ],
  ['Out of order', 'Out of order'],
  [new TypeError('x is undefined'), 'Unable to sync with server.'],
])('explains why %o ended the sync, then opens the login screen', (error, message) => {
  onSyncError(error);
  const [text, options] = vi.mocked(app.dialogs.showAlert).mock.lastCall ?? [];
  expect([text, options?.title]).toEqual([message, 'Error']);
  expect(app.loginManager.logout).not.toHaveBeenCalled();
  options?.callback?.();
  expect(app.overlayManager.hide).toHaveBeenCalledWith('app:sync', { animate: true });
  expect(app.loginManager.logout).toHaveBeenCalledOnce();
});

test('after a sync, options that only the server knows are loaded again', () => {
  startApp();
  Object.assign(app, {
    hacks: { hackAcls() {}, hackModuleList() {} },
    mainMenuItemsStore: { onSyncComplete() {} },
    tarvo: {},
    userCache: { saveUser() {} },
  });
  const load = () => app.enumOptionsManager.getEnumOptions({ module: 'Emails', field: 'outbound_email_id' });
  const before = load();
  expect(load()).toBe(before);
  onSyncComplete();
  expect(load()).not.toBe(before);
});

test('the server may soon ask again for a sync that has failed, and then less and less often', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('document', { documentElement: { classList: { contains: () => false } } });
  startApp();
  app.cache.set('app:synced', '1');
  const start = vi.fn();
  Object.assign(app, {
    offline: { syncManager: { hold() {}, start } },
    offlineEnabled: true,
    userCache: { restoreUser() {} },
  });
  for (const [index, seconds] of [30, 60, 120, 240, 300, 300].entries()) {
    onSyncError(failWith(503));
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 1);
    expect(start).toHaveBeenCalledTimes(index);
    await vi.advanceTimersByTimeAsync(1);
    expect(start).toHaveBeenCalledTimes(index + 1);
  }
  vi.useRealTimers();
});
