import type { RecordRequests } from '../framework/api/record-requests';
import { app } from '../framework/app';
import { BulkDownload } from './bulk/bulk-download';
import { OfflineApi } from './requests/offline-api';
import { type Ping, ServerCalls } from './requests/server-calls';
import type { OfflineStorage } from './storage/offline-storage';
import { SqlStorage, type StorageGround } from './storage/sql-storage';
import { PullChanges } from './sync/pull-changes';
import { PushChanges } from './sync/push-changes';
import { SyncManager } from './sync/sync-manager';

/** What offline mode stands on. Tests give it a database in memory and a server without a network. */
export interface OfflineGround extends StorageGround {
  server: RecordRequests;
  ping: Ping;
  /** Stands before the storage: testers let it fail. */
  guardStorage?(storage: OfflineStorage): OfflineStorage;
}

export interface OfflineLayers {
  storage: OfflineStorage;
  /** The server's own answers. */
  server: ServerCalls;
  /** Answers the app's requests for records. */
  requests: OfflineApi;
  push: PushChanges;
  pull: PullChanges;
  syncManager: SyncManager;
  bulkDownload: BulkDownload;
  /** Ends the use of all of them. Whoever still waits for an answer gets `OfflineDisabledError`. */
  close(): void;
}

/** Builds offline mode from the bottom up. */
export function buildOfflineLayers(ground: OfflineGround): OfflineLayers {
  const { executors } = app.config.offline.syncManager;
  const ownStorage = new SqlStorage(ground);
  const storage = ground.guardStorage?.(ownStorage) ?? ownStorage;
  const server = new ServerCalls(ground.server, ground.ping);
  const requests = new OfflineApi(storage, ground.server, server);
  const push = new PushChanges(executors.txLog, storage, server);
  const pull = new PullChanges(executors.wins, storage, server, ground.cache);
  const syncManager = new SyncManager([push, pull]);
  const bulkDownload = new BulkDownload(storage, server, pull, ground.cache);
  const close = () => {
    syncManager.stop();
    server.close();
    storage.close();
  };
  return { storage, server, requests, push, pull, syncManager, bulkDownload, close };
}
