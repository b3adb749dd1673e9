import { logError } from '../../app/logger';
import { app } from '../../framework/app';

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

/** Does something with the drive; a failure is told in its own words where it has any. */
export async function tryWithNotice(
  action: () => Promise<unknown>,
  failureLabel = 'LBL_FAILED',
): Promise<void> {
  try {
    await action();
  } catch (error) {
    logError('The drive failed: ', error);
    notify((error instanceof Error && error.message) || failureLabel);
  }
}
