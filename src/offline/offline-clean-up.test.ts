/*
 * Runs the clean-up on a fake storage space, and checks what is compacted and which alerts appear.
 * The mocks are shared by all spaces and reset before each test, so calls add up within a test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../framework/app';
import { startApp } from '../test-app';
import { OfflineCleanUp } from './offline-clean-up';
import { OfflineError } from './storage/offline-error';

const stats = { dbSize: -1, totalDiskSpace: -1, freeDiskSpace: -1 };
const compact = vi.fn();
const showAlert = vi.fn();

const createSpace = (count: Record<string, number>) => ({
  isOutOfSpace: false,
  analyze: vi.fn(),
  compact,
  getStats: async () => ({ ...stats, count }),
});
/**
 * A new instance each time, so only what `app` stores lasts from one clean-up to the next.
 */
const cleanUp = (count: Record<string, number>) => new OfflineCleanUp(createSpace(count)).cleanUp();
const listAlerts = () => vi.mocked(app.alert.show).mock.calls.map(([, options]) => options?.level);

beforeEach(() => {
  startApp();
  compact.mockReset().mockResolvedValue(undefined);
  showAlert.mockReset().mockResolvedValue(undefined);
  app.alert.dismissAlerts = vi.fn();
  Object.assign(app, { dialogs: { showAlert }, overlayManager: { show: vi.fn(), hide: vi.fn() } });
});

test('modules above their limit are cleaned up, and the user is told the first time', async () => {
  // Exactly 3000 accounts are still within the limit, while one record more is too many for
  // contacts.
  await cleanUp({ Accounts: 3000, Contacts: 3001, Calls: 1001 });
  const modules = [
    { moduleName: 'Contacts', recordsCount: 3001 },
    { moduleName: 'Calls', recordsCount: 1001 },
  ];
  expect(compact).toHaveBeenCalledWith({ modules, expirationDate: expect.any(String) });
  await cleanUp({ Calls: 1001 });
  await cleanUp({ Calls: 1000 });
  // The third call stays at the limit and compacts nothing. The explanation is shown only before
  // the first clean-up.
  expect([compact.mock.calls.length, showAlert.mock.calls.length]).toEqual([2, 1]);
  expect(listAlerts()).toEqual(['info', 'success', 'info', 'success']);
});

// When offline mode ends during a clean-up, no error is shown.
test.each([
  { error: OfflineError.OutOfSpaceError, levels: ['info', 'error'] },
  { error: OfflineError.OfflineDisabledError, levels: ['info'] },
])('a clean-up that fails with "$error.code" ends', async ({ error, levels }) => {
  compact.mockRejectedValue(error);
  await cleanUp({ Calls: 1001 });
  expect(listAlerts()).toEqual(levels);
  expect(app.overlayManager.hide).toHaveBeenCalled();
});

test('a phone that is too full for a clean-up tries it again when it has space', async () => {
  const space = { ...createSpace({ Calls: 1001 }), isOutOfSpace: true };
  // One instance for all three attempts, because it remembers the failure.
  const offlineCleanUp = new OfflineCleanUp(space);
  compact.mockRejectedValueOnce(OfflineError.OutOfSpaceError);
  // The first attempt fails, the second is skipped without an alert, and the third succeeds.
  for (const isOutOfSpace of [true, true, false]) {
    space.isOutOfSpace = isOutOfSpace;
    await offlineCleanUp.cleanUp();
  }
  expect(listAlerts()).toEqual(['info', 'error', 'info', 'success']);
});
