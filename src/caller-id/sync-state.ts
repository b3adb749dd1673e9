import { Stores } from '../app/stores/settings-store';
import { app } from '../framework/app';

export type SyncStatus = 'notStarted' | 'started' | 'complete' | 'error';

declare module '../app/stores/settings-store' {
  interface StoredSettings {
    callerId: {
      status?: SyncStatus;
      /** The next update asks for what has changed since. */
      syncDate?: string;
      /** When the first run of a full sync began that was interrupted since. */
      fullSyncStart?: string;
      [name: string]: unknown;
    };
  }
}

/** How far the phone knows the callers. It survives a restart. */
export function readSyncState() {
  const {
    status = 'notStarted',
    syncDate,
    fullSyncStart,
  } = app.settingsStore.getCachedItem(Stores.CALLER_ID);
  return { status, syncDate, fullSyncStart };
}

export function saveSyncState(changes: Partial<ReturnType<typeof readSyncState>>): void {
  app.settingsStore.setSetting({ store: Stores.CALLER_ID, name: changes });
}

export function forgetSyncState(): void {
  app.settingsStore.cleanStore({ store: Stores.CALLER_ID });
}
