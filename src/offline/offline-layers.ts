import type { RecordRequests } from '../framework/api/record-requests';
import { app } from '../framework/app';
import { BulkDownload } from './bulk/bulk-download';
import { OfflineApi } from './requests/offline-api';
import { type Ping, ServerCalls } from './requests/server-calls';
import type { OfflineStorage } from './storage/offline-storage';
import { SqlStorage, type StorageGround } from './storage/sql-storage';
import { createAddedExecutors } from './sync/added-executors';
import { SyncManager } from './sync/sync-manager';
import { TxLogSyncExecutor } from './sync/tx-log-sync-executor';
import { WinsSyncExecutor } from './sync/wins-sync-executor';

/** What offline mode depends on. Tests pass an in-memory database and a server without a network. */
export interface OfflineGround extends StorageGround {
  server: RecordRequests;
  ping: Ping;
  /** Wraps the storage, so that testers can make it fail. */
  guardStorage?(storage: OfflineStorage): OfflineStorage;
}

export interface OfflineLayers {
  storage: OfflineStorage;
  /** Requests to the server itself. */
  server: ServerCalls;
  /** Answers the app's requests for records. */
  requests: OfflineApi;
  push: TxLogSyncExecutor;
  pull: WinsSyncExecutor;
  syncManager: SyncManager;
  bulkDownload: BulkDownload;
  /** Closes all layers. Open calls fail with `OfflineDisabledError`. */
  close(): void;
}

/** Builds the layers of offline mode, from the storage up. */
export function buildOfflineLayers(ground: OfflineGround): OfflineLayers {
  const { executors } = app.config.offline.syncManager;
  const ownStorage = new SqlStorage(ground);
  const storage = ground.guardStorage?.(ownStorage) ?? ownStorage;
  const server = new ServerCalls(ground.server, ground.ping);
  const requests = new OfflineApi(storage, ground.server, server);
  const push = new TxLogSyncExecutor(executors.txLog, storage, server);
  const pull = new WinsSyncExecutor(executors.wins, storage, server);
  const syncManager = new SyncManager([push, pull, ...createAddedExecutors()]);
  const bulkDownload = new BulkDownload(storage, server, pull);
  const close = () => {
    syncManager.stop();
    push.questions.close();
    server.close();
    storage.close();
  };
  return { storage, server, requests, push, pull, syncManager, bulkDownload, close };
}
