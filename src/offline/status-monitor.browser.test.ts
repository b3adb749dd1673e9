import { expect, onTestFinished, test, vi } from 'vitest';
import { showNetworkError } from '../app/errors/error-alerts';
import { HttpError } from '../framework/api/http-error';
import { app } from '../framework/app';
import { startScreens } from '../test-screens';
import type { OfflineLayers } from './offline-layers';
import { OfflineMode } from './offline-mode';
import { StatusMonitor } from './status-monitor';

test('one message says that there is no connection, and that the first change is saved', async () => {
  startScreens();
  app.augment('offline', new OfflineMode());
  app.offlineEnabled = true;
  app.network.type = 'none';
  const count = vi.fn(async () => ({ totalTransactions: 1, failedTransactions: 0 }));
  const layers = {
    storage: { log: { countTransactions: count }, space: {} },
    syncManager: { isSyncing: () => false },
  };
  const monitor = new StatusMonitor(layers as unknown as OfflineLayers);
  Object.assign(app.offline ?? {}, { status: {} });
  onTestFinished(() => monitor.stop());
  const getAlerts = () => [...app.alert.getAll().keys()];
  const read = () => showNetworkError(new HttpError({}), undefined, { method: 'read' });

  read();
  app.syncAlertManager.onSyncStart('update');
  await monitor.update();
  expect(getAlerts()).toEqual(['network_error', 'DATA_UPDATING']);
  app.syncAlertManager.onSyncSuccess('update');
  await expect.poll(getAlerts).toEqual(['offline_state']);
  app.alert.dismissAll();
  // The next outage begins with a change.
  read();
  expect(getAlerts()).toEqual([]);
});
