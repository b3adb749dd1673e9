import { isEqual } from 'lodash-es';
import { logDev, logError, logProd } from '../../app/logger';
import { app } from '../../framework/app';
import { forgetSyncState, readSyncState, saveSyncState } from '../sync-state';
import type { CallerIdStorage } from './caller-id-storage';
import { fetchCallers, fetchServerTime, listSources, SourcesChanged } from './fetch-callers';

declare module '../../framework/event-hub' {
  interface AppEvents {
    'callerid:sync:start': [outcome: { success: true }];
    'callerid:sync:complete': [outcome: { success: boolean }];
  }
}

export interface CallerSyncOptions {
  /** Only fetches the changes since the last sync. */
  isUpdate?: boolean;
}

export interface ResetOptions {
  /** Also deletes the tables. */
  isHardReset?: boolean;
  /** Clears the data even if no sync has run. */
  isForced?: boolean;
}

/**
 * Copies names and numbers from the server to the phone: first all of them, later only the changes. Only one sync runs
 * at a time. A reset stops it, and calls during a reset wait for its end.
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

  /** Runs a full sync if there was none, and then updates at regular intervals. */
  start(): Promise<void> {
    return this.#begin(async (signal) => {
      if (!(await app.callerId?.isEnabled())) {
        await this.#clear({ isHardReset: true });
        return;
      }
      tellOfEncryption();
      await this.#followRights();
      const { status } = readSyncState();
      if (status === 'complete' || status === 'error') this.#planUpdate();
      else await this.#synchronize(signal);
    });
  }

  synchronize({ isUpdate }: CallerSyncOptions = {}): Promise<void> {
    return this.#begin(async (signal) => {
      if (!(await app.callerId?.isEnabled())) return;
      await this.#followRights();
      await this.#synchronize(signal, isUpdate);
    });
  }

  /** Stops the current sync and deletes all callers. */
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
    // The metadata of the last run is available without a user too, so check the sign-in.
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
    // Listeners were told that the sync started, so tell them that it ended.
    if (status === 'started') app.events.trigger('callerid:sync:complete', { success: false });
    if (!isForced && status === 'notStarted') return;
    // Delete the names even if the phone can't be told.
    await app.deviceServices.refreshCallerIdData({ command: 'wipe' }).catch(logError);
    await (isHardReset ? this.#storage.drop() : this.#storage.dropData());
  }

  /** With other rights, the stored names and numbers may be closed to the user, or others may be missing. */
  async #followRights(): Promise<void> {
    const { status, sources } = readSyncState();
    if (status !== 'notStarted' && !isEqual(sources, listSources())) await this.#clear({ isHardReset: true });
  }

  #planUpdate(): void {
    const { syncEnabled, syncInterval } = app.config.callerId;
    clearTimeout(this.#timer);
    if (!syncEnabled) return;
    this.#timer = setTimeout(() => this.synchronize({ isUpdate: true }).catch(logError), syncInterval * 1000);
  }

  async #synchronize(signal: AbortSignal, isUpdateWanted = false): Promise<void> {
    if (!getModules().length) return;
    const { status, syncDate, fullSyncStart } = readSyncState();
    // The app may have been closed before it had deleted the previous user's callers.
    if (status === 'notStarted') await this.#storage.dropData();
    const since = isUpdateWanted ? syncDate : undefined;
    // A full sync that continues keeps its original start, so that the next update includes the changes since then.
    let start = since ? undefined : (fullSyncStart ?? syncDate);
    const run = async () => {
      start ??= await fetchServerTime(signal);
      if (!since) saveSyncState({ fullSyncStart: start });
      await this.#fetchAll(signal, since);
    };
    saveSyncState({ status: 'started', sources: listSources() });
    app.events.trigger('callerid:sync:start', { success: true });
    app.analyticsPendo.trackEvent('callerid:sync:start');
    const error = await run().catch((reason: unknown) => reason ?? 'unknown');
    if (signal.aborted) {
      logDev('CallerId sync process stopped');
      await this.#track('stopped');
    } else if (error instanceof SourcesChanged) {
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
      saveSyncState({ status: 'complete', syncDate: start, fullSyncStart: undefined });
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
    const { dbLimits, pageSize } = app.config.callerId;
    const limit = dbLimits.modules[module] ?? dbLimits.default;
    let { recordCount, phoneCount } = await this.#storage.getStats(module);
    // An interrupted full sync continues after the stored records.
    let offset: number | undefined = since ? 0 : recordCount;
    while (offset !== undefined && (since || phoneCount < limit)) {
      // Start with the last record of the previous page. An update needs no overlap: its list includes deleted records.
      const overlap = since || !offset ? 0 : 1;
      const page = await fetchCallers(module, { offset, overlap, since }, signal);
      if (!page || signal.aborted) return;
      const [first] = page.contacts;
      if (overlap && !(first && (await this.#storage.reaches(first)))) {
        // Records before the page were deleted, so it has moved up. Go back until the pages meet again.
        offset = Math.max(0, offset - pageSize);
        continue;
      }
      if (since) await this.#storage.updateRecords(page.contacts);
      else await this.#storage.saveRecords(page.contacts);
      ({ phoneCount } = await this.#storage.getStats(module));
      offset = page.nextOffset;
    }
  }

  /** Tells the phone to read all callers again, or only the changes. */
  async #tellPhone(since?: string): Promise<void> {
    try {
      await app.deviceServices.refreshCallerIdData({ command: since ? 'patch' : 'sync' });
    } catch (error) {
      // The phone has missed these changes, so the next sync must let it read everything.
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

const getModules = () => Object.keys(listSources());

/** On Android, the code that reads the names must know whether the database is encrypted. */
function tellOfEncryption(): void {
  if (!app.platform.android) return;
  app.deviceServices.setDbEncryption(app.config.offline.dbEncryptionEnabled, (isSet) => {
    if (!isSet) logDev('DB encryption was not set');
  });
}
