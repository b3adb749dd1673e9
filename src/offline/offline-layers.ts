import type { RecordRequests } from '../framework/api/record-requests';
import type { Cache } from '../framework/cache/cache';
import type { FileStore } from '../plugins/local-file-store';
import type { DeviceDatabase } from '../plugins/sql-database';
import type { OfflineStorage } from './storage/offline-storage';

/** What offline mode stands on. Tests give it a database in memory and a server without a network. */
export interface OfflineGround {
  database: DeviceDatabase;
  server: RecordRequests;
  cache: Pick<Cache, 'get' | 'set' | 'cut'>;
  files: FileStore;
}

export interface OfflineLayers {
  storage: OfflineStorage;
}

/** Builds offline mode from the bottom up. */
export type BuildOfflineLayers = (ground: OfflineGround) => OfflineLayers;
