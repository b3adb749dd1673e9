/*
 * Checks when the message about waiting for the server appears: after a normal load, but not after
 * one in the background.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import type { SyncOptions } from '../../framework/records/sync-options';
import { startScreens } from '../../test-screens';
import { ServerWait } from './server-wait';

afterEach(() => {
  vi.useRealTimers();
});

test.each<[SyncOptions, string]>([
  [{}, 'Fetching from server...'],
  [{ backgroundSync: true }, ''],
])('a list that the device has answered, and that loads with %j, says "%s"', (options, text) => {
  startScreens();
  app.offlineEnabled = true;
  // The clock must be faked before start() sets its timer. One second is then well past the 500 ms
  // of patience.
  vi.useFakeTimers();
  new ServerWait().start(app.data.createBeanCollection('Accounts'), options);
  vi.advanceTimersByTime(1000);
  expect(document.querySelector('#alerts')?.textContent?.trim()).toBe(text);
});
