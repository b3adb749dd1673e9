import { sortBy } from 'lodash-es';
import { logError, logProd } from '../../app/logger';
import { isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { callAndGoOn } from '../../framework/call-safely';
import { isConnectivityError, reportLater } from '../requests/failures';
import { OfflineError } from '../storage/offline-error';
import type { SyncExecutor } from './sync-executor';

const DEFAULT_TIMEOUT = 10;

const OUT_OF_REACH = 'The server is out of reach. The status monitor asks for it, less and less often.';

/**
 * Offline mode was ended on purpose, the user is asked about the damage, or the status tells them that the device is full. Then
 * the server may well have their changes.
 */
const TOLD: unknown[] = [
  OfflineError.OfflineDisabledError,
  OfflineError.DamagedError,
  OfflineError.OutOfSpaceError,
];

/** Syncs with the server: at regular intervals, and after each change on the device. */
export class SyncManager {
  /** The parts of the sync, in the order in which they run. */
  syncExecutors: SyncExecutor[] = [];
  readonly #push?: SyncExecutor;
  #timer?: ReturnType<typeof setInterval>;
  #isStopped = true;
  /** The app has to sync first. Until then, new changes stay on the device, too. */
  isHeld = false;
  /** The last reason in the log. */
  #loggedReason?: string;
  /** When the device last exchanged changes with the server, in milliseconds. */
  lastSyncTs: number | null = null;

  /** The first part has to be the one that sends the user's changes. */
  constructor(executors: SyncExecutor[]) {
    [this.#push] = executors;
    for (const executor of executors) this.registerExecutor(executor);
  }

  /** Adds a part. Extensions can do this while offline mode is on; the part ends with it. */
  registerExecutor(executor: SyncExecutor): void {
    this.syncExecutors = sortBy([...this.syncExecutors, executor], (each) => each.getPriority());
  }

  start(): void {
    this.isHeld = false;
    if (!this.#isStopped) return;
    this.#isStopped = false;
    const seconds = app.config.offline.syncManager.syncTimeout ?? DEFAULT_TIMEOUT;
    this.#timer = setInterval(this.#runSoon, seconds * 1000);
    app.events.on('offline:data:sync:success', this.#onChange);
  }

  hold(): void {
    this.isHeld = true;
    this.stop();
  }

  stop(): void {
    this.#isStopped = true;
    clearInterval(this.#timer);
    this.#logReason();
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
      if (!this.#findBar()) await this.#runAll();
    } catch (error) {
      failure = error;
      report(error);
    }
    if (callback) callAndGoOn(() => callback(failure));
  }

  /** Why the device sends no changes at the moment: the first reason that applies. */
  findReason(): string | undefined {
    const bar = this.#findBar();
    if (bar) return bar;
    if (app.offline?.status?.noConnection && app.config.offline.debug.monitorStatus) return OUT_OF_REACH;
    if (app.offline?.status?.isServerClosed) return 'The server refuses everything.';
    return this.#push?.isWorking() ? 'They are being sent.' : this.#push?.findObstacle();
  }

  /** Why nothing is exchanged with the server, whoever asks for it. */
  #findBar(): string | undefined {
    const { debug, syncManager } = app.config.offline;
    if (app.offline?.explicitlyOffline) return 'The user has chosen to work offline.';
    if (!isOnline()) return 'The device has no network.';
    if (this.isHeld) return 'The app has to sync with the server first.';
    if (this.#isStopped) return 'Offline mode is off.';
    return debug.syncManagerEnabled && syncManager.enabled ? undefined : 'The settings forbid it.';
  }

  #logReason(): void {
    const hasChanges = Boolean(app.offline?.status?.totalTransactions);
    const reason = hasChanges ? this.findReason() : undefined;
    if (reason && reason !== this.#loggedReason) logProd('Changes wait on the device.', reason);
    // When the next attempt is due, there is no reason for a moment.
    if (reason || !hasChanges) this.#loggedReason = reason;
  }

  async #runAll(): Promise<void> {
    for (const executor of this.syncExecutors) {
      if (await executor.sync()) this.lastSyncTs = Date.now();
    }
  }

  readonly #runSoon = (): void => {
    this.#logReason();
    if (this.findReason() !== OUT_OF_REACH) this.sync();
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
  } else if (TOLD.includes(error)) {
    // Another message wouldn't help.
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
