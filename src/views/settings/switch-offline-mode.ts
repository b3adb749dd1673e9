import { showLastingAlert } from '../../app/errors/lasting-alert';
import { logError } from '../../app/logger';
import { Stores } from '../../app/stores/settings-store';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';

const ALERT = 'offline_enable_error';

/**
 * Turns offline mode on or off. Turning it on needs a connection. Turning it off deletes everything that it has
 * stored, including changes that can't be sent, which the user has confirmed.
 */
export async function switchOfflineMode(isOn: boolean): Promise<void> {
  if (isOn && !isOnline()) {
    app.alert.show(ALERT, { ...describeFailure(), autoClose: true });
    throw new Error(ALERT);
  }
  rememberSwitch(isOn);
  // Cached screens show the device's records.
  app.controller.clean();
  if (isOn) {
    await start();
    return;
  }
  // Deleting thousands of records takes the phone a while.
  app.syncAlertManager.showSyncAlert('delete');
  await stop().finally(() => app.syncAlertManager.hideSyncAlert());
}

async function start(): Promise<void> {
  try {
    await app.offlineProvider?.start();
  } catch (error) {
    logError(error);
    rememberSwitch(false);
    // Failures of the device, and the end of the session, have their own messages.
    if (!(error instanceof HttpError) || !app.api.isAuthenticated()) return;
    app.alert.dismiss('offline_error');
    // The settings close now.
    showLastingAlert(ALERT, describeFailure());
  }
}

async function stop(): Promise<void> {
  await Promise.all([
    app.tarvo.dashboards.cleanDashletsCache(),
    app.offlineProvider?.stop({ dropStorage: true }),
  ]);
}

function rememberSwitch(isOn: boolean): void {
  if (app.offline) app.offline.userEnabled = isOn;
  app.settingsStore.setSetting({ store: Stores.SETTINGS, name: 'offlineEnabled', value: isOn });
}

const describeFailure = () => ({
  level: 'error' as const,
  messages: app.lang.get('ERR_OFFLINE_NO_CONNECTION_ENABLE_ERROR'),
});
