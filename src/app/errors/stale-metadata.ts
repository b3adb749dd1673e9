import { app } from '../../framework/app';
import { closeKeyboard } from '../device/close-keyboard';
import { withholdHashes } from '../start-up/auth-store';
import { holdChanges } from '../start-up/hold-changes';

/**
 * Asks the user to sync because the server's metadata has changed. Asks only once, however many requests fail
 * meanwhile.
 */
export function askForSync(): void {
  withholdHashes();
  holdChanges();
  if (app.tarvo._isSyncing || app.tarvo._hasAskedForSync) return;
  app.tarvo._hasAskedForSync = true;
  app.dialogs.showAlert(app.lang.get('ERR_MOBILE_METADATA_RELOAD'), { callback: syncAnew });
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
