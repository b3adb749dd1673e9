/*
 * Checks how the counts, the connection and the sync flags of the offline mode turn into the texts
 * of the status bar. Each test puts a status on a new offline mode and calls describeStatus, which
 * reads everything from the shared app object. Texts come back translated, but the network message
 * stays a label key.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { OfflineMode, type OfflineStatus, State } from '../../offline/offline-mode';
import { startApp } from '../../test-app';
import { describeStatus } from './describe-status';

/**
 * The quiet state: nothing waiting, nothing failed. Cases spread their own changes over it, so
 * they name only what differs.
 */
const status: OfflineStatus = {
  state: State.OK,
  failedTransactions: 0,
  totalTransactions: 0,
  noConnection: false,
  isConnecting: false,
  isSyncing: false,
  lastSyncTs: Date.now(),
  isOutOfSpace: false,
};

// The tests write to the shared app, so a new offline mode and network keep one test's status out
// of the next.
beforeEach(() => {
  startApp();
  Object.assign(app, { offline: new OfflineMode(), network: { type: 'wifi' } });
});

// The third expected value says whether a last sync is shown, which needs at least one waiting
// change. In the last case, 1 failed of 2 gives the text about failure instead of the one about
// waiting, after the warning about space.
test.each<{ change?: Partial<OfflineStatus>; type?: string; expected: unknown[] }>([
  { expected: ['No changes are waiting', 'LBL_OFFLINE_STATUS_ONLINE', false] },
  {
    change: { state: State.WARNING, noConnection: true },
    expected: ['No changes are waiting', 'LBL_OFFLINE_STATUS_BAD_NETWORK', false],
  },
  {
    change: { state: State.WARNING, noConnection: true, isConnecting: true },
    expected: ['No changes are waiting', 'LBL_OFFLINE_STATUS_CONNECTING', false],
  },
  {
    change: { state: State.WARNING, totalTransactions: 2 },
    expected: ['Changes are waiting to be sent', 'LBL_OFFLINE_STATUS_ONLINE', true],
  },
  {
    change: { state: State.WARNING, totalTransactions: 2, isHeld: true },
    expected: ['Changes are waiting to be sent', 'WARN_OFFLINE_CHANGES_HELD', true],
  },
  {
    change: { state: State.ERROR, isOutOfSpace: true },
    expected: [
      'This device has no space left for more records. Free up some space. No changes are waiting',
      'LBL_OFFLINE_STATUS_ONLINE',
      false,
    ],
  },
  {
    change: { state: State.ERROR, failedTransactions: 1, totalTransactions: 2, isOutOfSpace: true },
    type: 'none',
    expected: [
      'This device has no space left for more records. Free up some space. Some changes could not be sent',
      'LBL_OFFLINE_STATUS_OFFLINE',
      true,
    ],
  },
])('the status bar says "$expected.0"', ({ change, type = 'wifi', expected }) => {
  Object.assign(app.network, { type });
  Object.assign(app.offline ?? {}, { status: { ...status, ...change } });
  const { message, networkMessage, lastSyncMessage } = describeStatus();
  // The time of the last sync is the current time here, so only its presence can be compared.
  expect([message, networkMessage, Boolean(lastSyncMessage)]).toEqual(expected);
});

test('the status bar shows a waiting state until the changes are counted', () => {
  expect(describeStatus()).toEqual({ message: '...' });
  Object.assign(app.offline ?? {}, { status: { ...status, totalTransactions: undefined } });
  expect(describeStatus()).toEqual({ message: '...' });
});

test('the status bar shows the last exchange in the format that the user has chosen', () => {
  app.user.setPreference('datepref', 'd.m.Y');
  app.user.setPreference('timepref', 'H:i');
  // Months count from zero in this constructor, so 2 is March and the expected text has 03. One
  // waiting change is needed, or the message would be empty.
  const lastSyncTs = new Date(2026, 2, 4, 17, 5).getTime();
  Object.assign(app.offline ?? {}, { status: { ...status, totalTransactions: 1, lastSyncTs } });
  expect(describeStatus().lastSyncMessage).toBe('Last synchronized 04.03.2026 17:05');
});
