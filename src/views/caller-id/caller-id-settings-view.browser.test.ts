import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { CallerId } from '../../caller-id/caller-id';
import { saveSyncState } from '../../caller-id/sync-state';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { CallerIdSettingsView } from './caller-id-settings-view';

const callerId = new CallerId();

beforeEach(async () => {
  startScreens();
  app.augment('callerId', callerId);
  callerId.isEnabled = vi.fn(async () => true);
  callerId.reset = vi.fn(async () => {});
  callerId.synchronize = vi.fn(async () => {});
  await app.areas.load('callerIdScreens');
  app.controller.loadScreen({ view: CallerIdSettingsView });
});

test('shows the result of the last sync, and syncs all contacts again', async () => {
  await expect.element(page.getByText('Caller ID Enabled')).toBeVisible();
  await expect.element(page.getByRole('status')).toHaveTextContent('Last Sync: Never');
  await page.getByRole('button', { name: 'Sync Record Data' }).click();
  await page.getByText('Resync all records').click();
  await expect.poll(() => callerId.synchronize).toHaveBeenCalledWith();
  expect(callerId.reset).toHaveBeenCalledWith({ isForced: true });
  saveSyncState({ status: 'started' });
  app.events.trigger('callerid:sync:start', { success: true });
  await expect.element(page.getByRole('status')).toHaveTextContent('Syncing…');
  await expect.element(page.getByRole('button', { name: 'Sync Record Data' })).toBeDisabled();
  app.network.type = 'none';
  app.events.trigger('callerid:sync:start', { success: true });
  await expect.element(page.getByRole('status')).toHaveTextContent('Waiting for a connection');
});

test('keeps the callers if they can only be fetched later', async () => {
  app.network.type = 'none';
  await page.getByRole('button', { name: 'Sync Record Data' }).click();
  await page.getByText('Resync all records').click();
  await expect.element(page.getByText('only available when device is online')).toBeVisible();
  expect(callerId.reset).not.toHaveBeenCalled();
});
