import { app } from '../../framework/app';

/**
 * Sends no changes until offline mode has updated its tables. The server ignores values whose field it no longer has,
 * and only with the new metadata does the app notice that, and keep them for the user.
 */
export function holdChanges(): void {
  app.offline?.syncManager?.hold();
}

/** The requests have the hashes again, so the server refuses changes that are made for former metadata. */
export function releaseChanges(): void {
  if (app.offlineEnabled) app.offline?.syncManager?.start();
}
