/*
 * Checks in a browser that the switch on the offline screen and `explicitlyOffline` agree in both
 * directions, whether the property changes elsewhere or the user clicks.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { OfflineMode, type OfflineStatus } from '../../offline/offline-mode';
import { startScreens } from '../../test-screens';

beforeEach(() => {
  startScreens();
  app.augment('offline', Object.assign(new OfflineMode(), { status: { totalTransactions: 0 } }));
  app.offlineEnabled = true;
});

test('the switch for working offline follows the answer to the daily question', async () => {
  const mode = app.offline as OfflineMode;
  mode.explicitlyOffline = true;
  app.controller.navigate('Offline');
  const toggle = page.getByRole('switch');
  await expect.element(toggle).toBeChecked();
  // The view reads the property again when `offline:status:update` arrives, so the event has to
  // follow the assignment.
  mode.explicitlyOffline = false;
  app.events.trigger('offline:status:update', mode.status as OfflineStatus);
  await expect.element(toggle).not.toBeChecked();
  await toggle.click();
  expect(mode.explicitlyOffline).toBe(true);
  await expect.element(toggle).toBeChecked();
});
