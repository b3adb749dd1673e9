import { logDev, logError, logProd } from '../../app/logger';
import { app } from '../../framework/app';
import { getTimestamp } from '../../framework/utils';
import { forgetSyncState, readSyncState, saveSyncState } from '../sync-state';
import type { CallerIdStorage } from './caller-id-storage';
import { fetchCallers, ModulesChanged } from './fetch-callers';

declare module '../../framework/event-hub' {
  interface AppEvents {
    'callerid:sync:start': [outcome: { success: true }];
    'callerid:sync:complete': [outcome: { success: boolean }];
  }
}

export interface SyncOptions {
  /** Fetches only what has changed since the last sync. */
  isUpdate?: boolean;
}

export interface ResetOptions {
  /** Also removes the tables. */
  isHardReset?: boolean;
  /** Also when no sync has run. */
  isForced?: boolean;
}

/**
 * Copies names and numbers from the server to the phone: everyone once, later those that have changed. One run at a
 * time; a reset stops it, and whatever is asked for meanwhile waits for the reset.
 */
export class CallerIdSync {
  readonly #storage: CallerIdStorage;
  #run?: Promise<void>;
  #stop = new AbortController();
  #reset: Promise<void> = Promise.resolve();
  #timer?: ReturnType<typeof setTimeout>;

  constructor(storage: CallerIdStorage) {
    this.#storage = storage;
  }

  /** Fetches everyone when that isn't done, and keeps them up to date from then on. */
  start(): Promise<void> {
    return this.#begin(async (signal) => {
      if (!(await app.callerId?.isEnabled())) {
        await this.#clear({ isHardReset: true });
        return;
      }
      tellOfEncryption();
      const { status } = readSyncState();
      if (status === 'complete' || status === 'error') this.#planUpdate();
      else await this.#synchronize(signal);
    });
  }

  synchronize({ isUpdate }: SyncOptions = {}): Promise<void> {
    return this.#begin(async (signal) => {
      if (await app.callerId?.isEnabled()) await this.#synchronize(signal, isUpdate);
    });
  }

  /** Stops what runs and forgets every caller. */
  reset(options: ResetOptions = {}): Promise<void> {
    const reset = this.#reset
      .then(() => {
        this.#stop.abort();
        return this.#run;
      })
      .catch(() => {})
      .then(() => this.#clear(options));
    this.#reset = reset.catch(() => {});
    return reset;
  }

  async #begin(task: (signal: AbortSignal) => Promise<void>): Promise<void> {
    for (let reset: unknown; reset !== this.#reset; ) {
      reset = this.#reset;
      await reset;
    }
    // Metadata of the last run also serves while nobody is signed in.
    if (this.#run || !app.api.isAuthenticated()) return;
    this.#stop = new AbortController();
    this.#run = task(this.#stop.signal);
    try {
      await this.#run;
    } finally {
      this.#run = undefined;
    }
  }

  async #clear({ isHardReset, isForced }: ResetOptions): Promise<void> {
    clearTimeout(this.#timer);
    const { status } = readSyncState();
    forgetSyncState();
    // Whoever shows how the sync goes has only heard of its start.
    if (status === 'started') app.events.trigger('callerid:sync:complete', { success: false });
    if (!isForced && status === 'notStarted') return;
    // The names have to go from the device, whether the phone listens or not.
    await app.deviceServices.refreshCallerIdData({ command: 'wipe' }).catch(logError);
    await (isHardReset ? this.#storage.drop() : this.#storage.dropData());
  }

  #planUpdate(): void {
    const { syncEnabled, syncInterval } = app.config.callerId;
    clearTimeout(this.#timer);
    if (!syncEnabled) return;
    this.#timer = setTimeout(() => this.synchronize({ isUpdate: true }).catch(logError), syncInterval * 1000);
  }

  async #synchronize(signal: AbortSignal, isUpdateWanted = false): Promise<void> {
    if (!getModules().length) return;
    const { syncDate, fullSyncStart } = readSyncState();
    const since = isUpdateWanted ? syncDate : undefined;
    // What has changed while a full sync was interrupted is left to the next update.
    const startDate = (!since && (fullSyncStart ?? syncDate)) || getTimestamp();
    saveSyncState({ status: 'started', fullSyncStart: since ? undefined : startDate });
    app.events.trigger('callerid:sync:start', { success: true });
    app.analyticsPendo.trackEvent('callerid:sync:start');
    const error = await this.#fetchAll(signal, since).catch((reason: unknown) => reason ?? 'unknown');
    if (signal.aborted) {
      logDev('CallerId sync process stopped');
      await this.#track('stopped');
    } else if (error instanceof ModulesChanged) {
      await this.#track('metadata_changed');
      await this.#clear({ isHardReset: true });
      await this.#synchronize(signal);
    } else if (error) {
      saveSyncState({ status: 'error' });
      logProd('Finished loading caller id records with failure');
      logDev(error);
      app.events.trigger('callerid:sync:complete', { success: false });
      await this.#track(String(error));
      this.#planUpdate();
    } else {
      saveSyncState({ status: 'complete', syncDate: startDate, fullSyncStart: undefined });
      logProd('Finished loading caller id records');
      app.events.trigger('callerid:sync:complete', { success: true });
      await this.#track();
      this.#planUpdate();
    }
  }

  async #fetchAll(signal: AbortSignal, since?: string): Promise<void> {
    await this.#storage.initialize();
    for (const module of getModules()) await this.#fetchModule(module, signal, since);
    if (!signal.aborted) await this.#tellPhone(since);
  }

  async #fetchModule(module: string, signal: AbortSignal, since?: string): Promise<void> {
    const { modules, default: general } = app.config.callerId.dbLimits;
    const limit = modules[module] ?? general;
    let { recordCount, phoneCount } = await this.#storage.getStats(module);
    // An interrupted full sync goes on behind what is stored.
    let offset: number | undefined = since ? 0 : recordCount;
    while (offset !== undefined && (since || phoneCount < limit)) {
      const page = await fetchCallers(module, { offset, since }, signal);
      if (!page || signal.aborted) return;
      if (since) await this.#storage.updateRecords(page.contacts);
      else await this.#storage.saveRecords(page.contacts);
      ({ phoneCount } = await this.#storage.getStats(module));
      offset = page.nextOffset;
    }
  }

  /** Has the phone read the callers anew, or only what has changed. */
  async #tellPhone(since?: string): Promise<void> {
    try {
      await app.deviceServices.refreshCallerIdData({ command: since ? 'patch' : 'sync' });
    } catch (error) {
      // It has missed changes, so the next run has it read everything.
      if (since) saveSyncState({ syncDate: undefined, fullSyncStart: since });
      throw error;
    } finally {
      await this.#storage.cleanPatch();
    }
  }

  async #track(error = ''): Promise<void> {
    const stats = error
      ? []
      : await Promise.all(getModules().map((module) => this.#storage.getStats(module)));
    const records = stats.reduce((sum, { phoneCount }) => sum + phoneCount, 0);
    app.analyticsPendo.trackEvent('callerid:sync:complete', { isSuccess: !error, error, records });
  }
}

function getModules(): string[] {
  return app.callerId?.getAvailableModules() ?? [];
}

/** On Android the reader of the names has to know whether they are encrypted. */
function tellOfEncryption(): void {
  if (!app.platform.android) return;
  app.deviceServices.setDbEncryption(app.config.offline.dbEncryptionEnabled, (isSet) => {
    if (!isSet) logDev('DB encryption was not set');
  });
}
