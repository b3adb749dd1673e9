import { app } from '../../framework/app';
import { closeKeyboard } from '../device/close-keyboard';
import { holdChanges } from '../start-up/hold-changes';

/**
 * The server has refused a request because its metadata has changed. The app works with the old metadata until nobody writes,
 * and asks the user then. Only if they are saving something, it asks right after that: "Save" would seem to do nothing. A sync in the
 * middle of the save could send it twice, because its form returns.
 */
export async function noticeNewMetadata(): Promise<void> {
  expectSync();
  const { interruptions, syncAlertManager } = app;
  await (syncAlertManager.updateInProgress ? interruptions.untilAdmitted() : interruptions.untilFree());
  // The app may have synced meanwhile, or the session may have ended.
  if (app.api.isSyncDue && app.api.isAuthenticated()) askForSync();
}

/**
 * Asks the user to sync because the server's metadata has changed. Asks only once, however many requests fail
 * meanwhile.
 */
export function askForSync(): void {
  expectSync();
  if (app.tarvo._isSyncing || app.tarvo._hasAskedForSync) return;
  app.tarvo._hasAskedForSync = true;
  app.dialogs.showAlert(app.lang.get('ERR_MOBILE_METADATA_RELOAD'), { callback: syncAnew });
}

/** A save that has begun with a read still sends its changes with the hashes. */
function expectSync(): void {
  app.api.isSyncDue = true;
  holdChanges();
}

function syncAnew(): void {
  // The session has ended while the question was open. The next sign-in syncs anyway.
  if (!app.api.isAuthenticated()) {
    app.tarvo._hasAskedForSync = false;
    return;
  }
  app.alert.dismissAlerts();
  closeKeyboard();
  app.controller.clean({ disposeAll: true });
  app.tarvo.syncApp();
}
