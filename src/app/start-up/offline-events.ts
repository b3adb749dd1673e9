import { app } from '../../framework/app';
import { showLastingAlert } from '../errors/lasting-alert';
import { logError, logProd } from '../logger';
import { isOnline } from '../utils/connection';

/** An error of the offline database, with the details for the user. */
export interface ToldError {
  code: string;
  localizedMessage(): string;
}

declare module '../../framework/event-hub' {
  interface AppEvents {
    'offline:encryption:start': [];
    'offline:encryption:complete': [error?: ToldError];
    'offline:failure': [error: ToldError];
  }
}

const ENCRYPTION = 'offline_encryption';

/** The offline records can't be used while they are being encrypted. */
export function onEncryptionStart(): void {
  app.overlayManager.show(ENCRYPTION);
  const messages = app.lang.get('LBL_OFFLINE_ENCRYPTION_IN_PROGRESS');
  app.alert.show(ENCRYPTION, { level: 'info', messages, autoClose: false, closeable: false });
}

export function onEncryptionComplete(error?: ToldError): void {
  if (error) {
    app.alert.dismiss(ENCRYPTION);
    showOfflineError(error);
  } else {
    const messages = app.lang.get('LBL_OFFLINE_ENCRYPTION_SUCCESS');
    app.alert.show(ENCRYPTION, { level: 'success', messages, autoClose: true, forceUpdate: true });
  }
  app.overlayManager.hide(ENCRYPTION);
}

/** Handlers by error code, for failures that the user can act on. All others show an alert. */
const reactions: Record<string, (error: ToldError) => void> = {
  storage_unavailable: (error) =>
    app.dialogs.showAlert(`${error.localizedMessage()}\n${app.lang.get('LBL_OFFLINE_DISABLED')}`),
  out_of_space: (error) => {
    // While offline mode is on, its status tells the user.
    if (app.offline?.status) app.offlineCleanUp?.cleanUp();
    else showLastingAlert('offline_error', { level: 'error', messages: error.localizedMessage() });
  },
  damaged: (error) => {
    app.offlineProvider?.repair().catch(logError);
    if (!isOnline()) showOfflineError(error);
  },
};

export function onOfflineFailure(error: ToldError): void {
  // The user doesn't miss a feature that is switched off.
  if (error.code === 'offline_disabled') return;
  const react = reactions[error.code] ?? showOfflineError;
  react(error);
  logProd('Offline failure', error.localizedMessage());
}

function showOfflineError(error: ToldError): void {
  app.alert.show('offline_error', { level: 'error', messages: error.localizedMessage(), autoClose: true });
}
