import { explainFailure } from '../../app/errors/take-failure-text';
import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import { ExplainedError } from '../base/explained-error';

type Level = 'error' | 'info' | 'success' | 'warning';

/** Tells the user about the drive, with a label or a text of the server. */
export function notify(text: string, level: Level = 'error'): void {
  const messages = app.lang.get(text);
  app.alert.show('cloud_drive_action', {
    level,
    messages,
    autoClose: true,
    closeable: true,
    // The one before may still be on show.
    forceUpdate: true,
  });
}

/** Does something with the drive, and tells why that has failed. */
export async function tryWithNotice(
  action: () => Promise<unknown>,
  failureLabel = 'LBL_FAILED',
): Promise<void> {
  try {
    await action();
  } catch (error) {
    logError('The drive failed: ', error);
    if (error instanceof ExplainedError) notify(error.message);
    else notify(`${app.lang.get(failureLabel)} ${explainFailure(error)}`.trim());
  }
}

/** Says that something is saved, loaded or deleted, and covers the app until it is done. */
export async function showProgress<Result>(
  method: 'create' | 'read' | 'delete',
  action: () => Promise<Result>,
): Promise<Result> {
  // The device knows nothing of drives.
  const target = { offlineReadDisabled: true };
  const { syncAlertManager } = app;
  syncAlertManager.pause(method, target, {});
  try {
    const result = await action();
    // What was achieved is told by the caller.
    syncAlertManager.resume(method, target, undefined, { hasCustomSuccessAlert: true });
    return result;
  } catch (error) {
    syncAlertManager.resume(method, target, error);
    throw error;
  }
}
