import { expect, test, vi } from 'vitest';
import { standInPhone } from '../../phone/stand-in-phone';
import { createRefusal } from '../framework/api/http-error';
import { app } from '../framework/app';
import { SqlDatabase } from '../plugins/sql-database';
import { startApp } from '../test-app';
import { OfflineMode } from './offline-mode';
import { OfflineProvider } from './offline-provider';
import { OfflineSession, openOfflineSession } from './session/offline-session';
import { OfflineError } from './storage/offline-error';

class DamagedDatabase extends SqlDatabase {
  override transaction = () => Promise.reject({ code: 0, message: 'file is not a database' });
}

test('the user is told when the database is damaged', async () => {
  startApp();
  const session = new OfflineSession(new DamagedDatabase('test', false));
  Object.assign(app, { areas: { load: async () => ({ openOfflineSession: async () => session }) } });
  const failures: unknown[] = [];
  app.events.on('offline:failure', (failure) => failures.push(failure));
  await expect(new OfflineProvider(new OfflineMode()).start()).rejects.toMatchObject({ code: '5' });
  expect(failures).toContain(OfflineError.StorageUnavailableError);
});

test.each([
  ['a full phone has no space to update them', OfflineError.OutOfSpaceError],
  ['the server fails to tell its time', createRefusal(500)],
])('the records stay, and offline mode is tried again, when %s', async (_what, failure) => {
  startApp();
  const close = vi.fn(async () => true);
  const keeper = { takeOver: async () => true, hasUnsentChanges: async () => false };
  const prepareDb = vi.fn().mockRejectedValueOnce(failure);
  const session = { keeper, prepareDb, close, enter() {} };
  Object.assign(app, { areas: { load: async () => ({ openOfflineSession: async () => session }) } });
  const provider = new OfflineProvider(new OfflineMode());
  await expect(provider.start()).rejects.toBe(failure);
  expect(close).toHaveBeenCalledWith({ dropStorage: false });
  await provider.start();
  expect(prepareDb).toHaveBeenCalledTimes(2);
});

test('the phone is told that the records are encrypted, so that it can read them', async () => {
  startApp();
  const open = vi.fn(() => ({ canEncrypt: true }));
  vi.stubGlobal('window', { nativeBridge: standInPhone({ Database: { open } }) });
  await openOfflineSession();
  expect(open).toHaveBeenCalledWith(expect.objectContaining({ name: 'tarvo-prod', encrypt: true }));
  vi.unstubAllGlobals();
});

test('a user who works offline has one question to answer, however often they return to the app', async () => {
  startApp();
  const yesterday = new Date(Date.now() - 86_400_000).toISOString();
  const name = { isExplicitlyOffline: true, reconnectPromptDate: yesterday };
  app.settingsStore.setSetting({ store: 'settings', name });
  const keeper = { takeOver: async () => true };
  const session = { keeper, prepareDb() {}, enter() {}, remind() {} };
  const showConfirm = vi.fn(() => new Promise(() => {}));
  Object.assign(app, {
    areas: { load: async () => ({ openOfflineSession: async () => session }) },
    dialogs: { showConfirm },
  });
  const provider = new OfflineProvider(new OfflineMode());
  await provider.start();
  provider.onAppResume();
  expect(showConfirm).toHaveBeenCalledOnce();
});

test('the user is asked again what they have left open after an hour away, not after each photo', async () => {
  vi.useFakeTimers();
  startApp();
  const askAgain = vi.fn();
  const session = {
    keeper: { takeOver: async () => true },
    prepareDb() {},
    enter() {},
    remind() {},
    askAgain,
  };
  Object.assign(app, { areas: { load: async () => ({ openOfflineSession: async () => session }) } });
  const provider = new OfflineProvider(new OfflineMode());
  await provider.start();
  const counts = [1, 59, 61, 1].map((minutes) => {
    provider.onAppPause();
    vi.advanceTimersByTime(minutes * 60_000);
    // Some phones tell the app twice that it returns.
    provider.onAppResume();
    provider.onAppResume();
    return askAgain.mock.calls.length;
  });
  expect(counts).toEqual([0, 0, 1, 1]);
  vi.useRealTimers();
});
