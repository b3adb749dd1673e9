import { sortBy } from 'lodash-es';
import { logError } from '../../app/logger';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { callAndGoOn } from '../../framework/call-safely';
import { isConnectivityError, reportLater } from '../requests/failures';
import { OfflineError } from '../storage/offline-error';
import type { SyncExecutor } from './sync-executor';

const DEFAULT_TIMEOUT = 10;

/** Syncs with the server: at regular intervals, and after each change on the device. */
export class SyncManager {
  /** The parts of the sync, in the order in which they run. */
  syncExecutors: SyncExecutor[] = [];
  #timer?: ReturnType<typeof setInterval>;
  #isStopped = true;
  /** When the device last exchanged changes with the server, in milliseconds. */
  lastSyncTs: number | null = null;

  constructor(executors: SyncExecutor[]) {
    for (const executor of executors) this.registerExecutor(executor);
  }

  /** Adds a part. Extensions can do this while offline mode is on; the part ends with it. */
  registerExecutor(executor: SyncExecutor): void {
    this.syncExecutors = sortBy([...this.syncExecutors, executor], (each) => each.getPriority());
  }

  start(): void {
    if (!this.#isStopped) return;
    this.#isStopped = false;
    const seconds = app.config.offline.syncManager.syncTimeout ?? DEFAULT_TIMEOUT;
    this.#timer = setInterval(this.#runSoon, seconds * 1000);
    app.events.on('offline:data:sync:success', this.#onChange);
  }

  stop(): void {
    this.#isStopped = true;
    clearInterval(this.#timer);
    app.events.off('offline:data:sync:success', this.#onChange);
    for (const executor of this.syncExecutors) callAndGoOn(() => executor.stop());
  }

  isSyncing(): boolean {
    return this.syncExecutors.some((executor) => executor.isWorking());
  }

  /** Runs each part that is due, until one fails. Failures are reported here. Extensions may pass a callback. */
  async sync(callback?: (error?: unknown) => void): Promise<void> {
    let failure: unknown;
    try {
      if (this.#isAllowed) await this.#runAll();
    } catch (error) {
      failure = error;
      report(error);
    }
    if (callback) callAndGoOn(() => callback(failure));
  }

  get #isAllowed(): boolean {
    const { debug, syncManager } = app.config.offline;
    return !this.#isStopped && isOnline() && debug.syncManagerEnabled && syncManager.enabled;
  }

  async #runAll(): Promise<void> {
    for (const executor of this.syncExecutors) {
      if (await executor.sync()) this.lastSyncTs = Date.now();
    }
  }

  /** While the server can't be reached, only the status monitor asks for it, and less and less often. */
  readonly #runSoon = (): void => {
    const isSearched = app.config.offline.debug.monitorStatus && app.offline?.status?.noConnection;
    if (!isSearched) this.sync();
  };

  readonly #onChange = (): void => {
    for (const executor of this.syncExecutors) executor.onChange();
    this.sync();
  };
}

/** Don't report a lost connection: the next sync tries again. */
function report(error: unknown): void {
  if (error instanceof HttpError) {
    reportLater(error);
    if (!isConnectivityError(error)) logError('Failed to sync with the server. ', error);
  } else if (error === OfflineError.OfflineDisabledError) {
    // Offline mode was ended on purpose.
  } else if (error instanceof OfflineError) {
    const failure = new OfflineError(
      'synchronization_error',
      'Synchronization failed',
      'ERR_OFFLINE_SYNC_ERROR',
      error,
    );
    app.events.trigger('offline:failure', failure);
  } else {
    logError(error);
  }
}
