import { app } from '../../framework/app';
import { closeKeyboard } from '../device/close-keyboard';

const HASHES = ['meta:hash', 'userpref:hash'];

/**
 * The server describes itself differently by now: the app has to load everything again. The user is told once,
 * however many requests are refused until then.
 */
export function askForSync(): void {
  for (const key of HASHES) {
    app.cache.cut(key);
    app.keychain?.cut(key);
  }
  if (app.tarvo._isSyncing || app.tarvo._hasAskedForSync) return;
  app.tarvo._hasAskedForSync = true;
  app.dialogs.showAlert(app.lang.get('ERR_MOBILE_METADATA_RELOAD'), { callback: syncAnew });
}

function syncAnew(): void {
  app.alert.dismissAlerts();
  closeKeyboard();
  app.controller.clean({ disposeAll: true });
  app.tarvo.syncApp();
}
