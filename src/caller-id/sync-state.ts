import { Stores } from '../app/stores/settings-store';
import { app } from '../framework/app';

export type SyncStatus = 'notStarted' | 'started' | 'complete' | 'error';

/** The modules with callers, and their fields with phone numbers that the user may see. */
export type CallerSources = Record<string, string[]>;

declare module '../app/stores/settings-store' {
  interface StoredSettings {
    callerId: {
      status?: SyncStatus;
      /** The next update requests the changes since this time of the server. */
      syncDate?: string;
      /** The server's time when an unfinished full sync first started. It may have been interrupted since. */
      fullSyncStart?: string;
      /** Where the stored callers are from. */
      sources?: CallerSources;
      [name: string]: unknown;
    };
  }
}

/** The progress of the sync. It is kept after a restart. */
export function readSyncState() {
  const {
    status = 'notStarted',
    syncDate,
    fullSyncStart,
    sources,
  } = app.settingsStore.getCachedItem(Stores.CALLER_ID);
  return { status, syncDate, fullSyncStart, sources };
}

export function saveSyncState(changes: Partial<ReturnType<typeof readSyncState>>): void {
  app.settingsStore.setSetting({ store: Stores.CALLER_ID, name: changes });
}

export function forgetSyncState(): void {
  app.settingsStore.cleanStore({ store: Stores.CALLER_ID });
}
