import type { RecordRequests } from '../framework/api/record-requests';
import type { OfflineStorage } from './storage/offline-storage';
import { SqlStorage, type StorageGround } from './storage/sql-storage';

/** What offline mode stands on. Tests give it a database in memory and a server without a network. */
export interface OfflineGround extends StorageGround {
  server: RecordRequests;
}

export interface OfflineLayers {
  storage: OfflineStorage;
}

/** Builds offline mode from the bottom up. */
export function buildOfflineLayers({ database, cache, files }: OfflineGround): OfflineLayers {
  return { storage: new SqlStorage({ database, cache, files }) };
}
