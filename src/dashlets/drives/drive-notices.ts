import { explainFailure } from '../../app/errors/take-failure-text';
import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import { ExplainedError } from '../base/explained-error';

type Level = 'error' | 'info' | 'success' | 'warning';

/** Shows a message about the drive. The text is a label key or comes from the server. */
export function notify(text: string, level: Level = 'error'): void {
  const messages = app.lang.get(text);
  app.alert.show('cloud_drive_action', {
    level,
    messages,
    autoClose: true,
    closeable: true,
    // The previous message may still be visible.
    forceUpdate: true,
  });
}

/** Runs an action on the drive and shows the reason if it fails. */
export async function tryWithNotice(
  action: () => Promise<unknown>,
  failureLabel = 'LBL_FAILED',
): Promise<void> {
  try {
    await action();
  } catch (error) {
    logError('A drive request failed: ', error);
    if (error instanceof ExplainedError) notify(error.message);
    else notify(`${app.lang.get(failureLabel)} ${explainFailure(error)}`.trim());
  }
}

/** Shows that something is being saved, loaded or deleted, and blocks the app until it is done. */
export async function showProgress<Result>(
  method: 'create' | 'read' | 'delete',
  action: () => Promise<Result>,
): Promise<Result> {
  // Drives aren't available offline.
  const target = { offlineReadDisabled: true };
  const { syncAlertManager } = app;
  syncAlertManager.pause(method, target, {});
  try {
    const result = await action();
    // The caller reports the success.
    syncAlertManager.resume(method, target, undefined, { hasCustomSuccessAlert: true });
    return result;
  } catch (error) {
    syncAlertManager.resume(method, target, error);
    throw error;
  }
}
