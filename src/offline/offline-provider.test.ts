import { expect, test, vi } from 'vitest';
import { openMemoryDatabase } from '../../phone/memory-database';
import { standInPhone } from '../../phone/stand-in-phone';
import { createRefusal } from '../framework/api/http-error';
import { app } from '../framework/app';
import { startApp } from '../test-app';
import { OfflineMode } from './offline-mode';
import { OfflineProvider } from './offline-provider';
import { ServerCalls } from './requests/server-calls';
import { OfflineSession, openOfflineSession } from './session/offline-session';
import { OfflineError } from './storage/offline-error';
import { createFileStore, SERVER_TIME } from './storage/test-storage';

test.each([
  { answer: true, result: 'the phone gets new tables', starts: 1, hasTables: true },
  { answer: false, result: 'offline mode is off', starts: 0, hasTables: false },
])('a user whose records are damaged is asked once; after $answer $result', async (row) => {
  startApp();
  const database = await openMemoryDatabase();
  const damage = { code: 0, message: 'file is not a database' };
  const { transaction } = database;
  database.transaction = () => Promise.reject(damage);
  database.replaceFile = async () => void Object.assign(database, { transaction });
  const showConfirm = vi.fn(async () => row.answer);
  const openOfflineSession = async () => {
    const session = new OfflineSession(database);
    vi.spyOn(session, 'enter').mockImplementation(enter);
    return session;
  };
  const enter = vi.fn();
  Object.assign(app, {
    areas: { load: async () => ({ openOfflineSession }) },
    dialogs: { showConfirm },
    localFileStore: createFileStore(),
  });
  vi.spyOn(ServerCalls.prototype, 'getServerTime').mockResolvedValue(SERVER_TIME);
  const provider = new OfflineProvider(new OfflineMode());
  await provider.start().catch(() => {});
  await provider.start();
  expect([showConfirm.mock.calls.length, enter.mock.calls.length]).toEqual([1, row.starts]);
  const tables = database.transaction([{ sql: 'SELECT * FROM _tx_log' }]);
  expect(
    await tables.then(
      () => true,
      () => false,
    ),
  ).toBe(row.hasTables);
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
  vi.stubGlobal('localStorage', { getItem: () => null });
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
