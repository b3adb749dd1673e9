import { omit } from 'lodash-es';
import { logProd } from '../../app/logger';
import { HttpError } from '../../framework/api/http-error';
import type { QueryParams } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { getChangesStart } from '../../framework/utils';
import { getReferenceModules } from '../offline-modules';
import { buildCopiesQuery } from '../requests/copies-query';
import type { ServerPage } from '../requests/request-wishes';
import type { ServerCalls } from '../requests/server-calls';
import type { NewMark } from '../sql/mark-statements';
import type { OfflineStorage } from '../storage/offline-storage';
import { getModuleLimit } from '../storage/sql-storage-space';
import { type ExecutorOptions, SyncExecutor } from './sync-executor';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** The device has the latest changes of other users. */
    'offline:wins:completed': [
      result: Pick<PullStatus, 'winsCompletedTime' | 'winsInterruptedTimes' | 'syncedRecords'>,
    ];
  }
}

export interface PullOptions extends ExecutorOptions {
  /** The maximum number of changed records to check per module. */
  preSyncMaxRecords: number;
  syncPageSize: number;
}

const PRE_SYNC = 1;
const SYNC = 2;

/** The progress of the pull. It continues from there after a restart of the app. */
interface PullStatus {
  /** 1 while changed records are being marked, 2 while they are being read. */
  phase: typeof PRE_SYNC | typeof SYNC;
  /** The modules whose changed records are marked. */
  preSyncedModules: string[];
  /** The period of server time whose changes are pulled. Its end is part of the next period. */
  minDate: string | null;
  maxDate: string | null;
  /** For each module that couldn't be read: the start of the first period whose changes are missing. */
  missedSince?: Record<string, string | null>;
  winsStartedTime: number | null;
  /** How long the last pull took, in milliseconds. */
  winsCompletedTime: number | null;
  winsInterruptedTimes: number;
  syncedRecords: number;
}

/**
 * Updates the stored records with the changes of other users. Only adds new records of the modules that others refer to. Its
 * settings are named "wins".
 */
export class WinsSyncExecutor extends SyncExecutor<PullOptions> {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  #status = createStatus();
  #isStopped = false;
  #isPaused = false;

  constructor(options: PullOptions, storage: OfflineStorage, server: ServerCalls) {
    super(options);
    this.#storage = storage;
    this.#server = server;
  }

  override shouldRun(): boolean {
    return !this.#isPaused && super.shouldRun();
  }

  stop(): void {
    this.#isStopped = true;
  }

  /** Pauses during the download of many records. */
  pause(): void {
    this.#isPaused = true;
    this.stop();
  }

  resume(): void {
    this.#isPaused = false;
  }

  /**
   * Reads a record that the server may have changed just now. Open forms don't notice. If the server can't be reached, the next
   * pull doesn't wait for its turn.
   */
  async readAgain(module: string, id: string): Promise<void> {
    const { records, copies } = this.#storage;
    if (!records.isKept(module)) return;
    const read = async () => {
      // It may have been passed on to others, and the user may no longer see it.
      if (!(await this.#readMarked(module, [id]))) await copies.remove(module, [id]);
    };
    await this.#tryToRead(module, read).catch(() => this.endRest());
  }

  protected async run(): Promise<boolean> {
    this.#isStopped = false;
    await this.#loadStatus();
    if (this.#status.phase === PRE_SYNC) await this.#markAll();
    if (this.#status.phase === SYNC) await this.#readAll();
    if (!this.#isStopped) await this.#complete();
    return !this.#isStopped;
  }

  async #loadStatus(): Promise<void> {
    const stored = (await this.#storage.progress.read('pull')) as PullStatus | undefined; // only this class stores it
    this.#status = stored ?? createStatus();
    // The last run has failed, or the app has ended during it.
    if (this.#status.winsStartedTime !== null) this.#status.winsInterruptedTimes += 1;
    const minDate =
      this.#status.minDate ||
      (await this.#storage.setup.initializedTime()) ||
      (await this.#server.getServerTime());
    await this.#update({ minDate, winsStartedTime: this.#status.winsStartedTime ?? Date.now() });
  }

  async #complete(): Promise<void> {
    const { winsStartedTime, maxDate, missedSince, winsInterruptedTimes, syncedRecords } = this.#status;
    const winsCompletedTime = Date.now() - (winsStartedTime ?? Date.now());
    app.events.trigger('offline:wins:completed', { winsCompletedTime, winsInterruptedTimes, syncedRecords });
    this.#status = createStatus();
    // The overlap also matters here: an answer from before a change may be stored after the pull has handled the change.
    await this.#update({ minDate: maxDate && getChangesStart(maxDate), missedSince });
  }

  async #update(changes: Partial<PullStatus>): Promise<void> {
    Object.assign(this.#status, changes);
    await this.#storage.progress.store('pull', this.#status);
  }

  /**
   * Returns undefined if the user may not see the module's records at present, or the server refuses them. The other modules
   * are still pulled.
   */
  async #tryToRead<Result>(module: string, read: () => Promise<Result>): Promise<Result | undefined> {
    if (!app.acl.hasAccess('list', module)) return undefined;
    try {
      return await read();
    } catch (error) {
      if (!(error instanceof HttpError && error.isOutOfReach)) throw error;
      logProd(`The server refuses the changes of ${module}.`, error);
      return undefined;
    }
  }

  // Marking

  async #markAll(): Promise<void> {
    const maxDate = this.#status.maxDate ?? (await this.#server.getServerTime());
    await this.#update({ maxDate });
    for (const module of this.#listModules()) {
      const { preSyncedModules, minDate, missedSince = {} } = this.#status;
      if (preSyncedModules.includes(module) || app.config.offline.staticModules.includes(module)) continue;
      if (this.#isStopped) return;
      const start = missedSince[module] ?? minDate;
      const marks = await this.#tryToRead(module, () => this.#findChanges(module, start));
      Object.assign(this.#status, {
        preSyncedModules: [...preSyncedModules, module],
        missedSince: marks ? omit(missedSince, module) : { ...missedSince, [module]: start },
      });
      if (marks?.length) await this.#storage.marks.add(module, marks, this.#status);
    }
    await this.#update({ phase: SYNC });
  }

  #listModules(): string[] {
    const { nonReadableModules } = app.config.modules;
    return Object.keys(app.metadata.getModules()).filter(
      (module) => this.#storage.records.isKept(module) && !nonReadableModules.includes(module),
    );
  }

  /**
   * Only checks the newest changes; other records are updated when the user opens them. Tax rates and products aren't opened
   * before a quote takes their values, so all of their changes are checked, and the newest ones are added to the device.
   * Asks for everything at once, which not all servers answer: if a record changes again between two pages, it leaves the
   * period, and the next page skips a record.
   */
  async #findChanges(module: string, start: string | null): Promise<NewMark[]> {
    const isReference = getReferenceModules().includes(module);
    const { preSyncMaxRecords } = this.options;
    const records = await this.#ask(module, {
      fields: 'id',
      deleted: true,
      filter: [{ date_modified: { $gte: start, $lt: this.#status.maxDate } }],
      order_by: 'date_modified:DESC',
      max_num: isReference ? getModuleLimit(module) : preSyncMaxRecords,
    });
    return records.map(({ id, deleted }, index) => ({
      id: String(id),
      action: deleted ? 'delete' : 'update',
      isAdded: isReference && !deleted && index < preSyncMaxRecords,
    }));
  }

  // Reading

  async #readAll(): Promise<void> {
    for (const module of this.#listModules()) await this.#tryToRead(module, () => this.#readModule(module));
  }

  async #readModule(module: string): Promise<void> {
    while (!this.#isStopped) {
      const marks = await this.#storage.marks.read(module, this.options.syncPageSize);
      if (!marks.length) break;
      await this.#readMarked(
        module,
        marks.map(({ id }) => id),
      );
      this.#status.syncedRecords += marks.length;
      await this.#storage.marks.remove(marks, this.#status);
    }
  }

  /**
   * Reads all stored fields of the records, and removes those that the server has deleted. Returns how many it has told of.
   */
  async #readMarked(module: string, ids: string[]): Promise<number> {
    const { copies } = this.#storage;
    const { collectionFields } = this.#storage.records.getStoredFields(module);
    const askedAt = copies.changeCount;
    const records = await this.#ask(module, buildCopiesQuery(this.#storage.records, module, ids));
    const gone = records.filter(({ deleted }) => deleted).map(({ id }) => String(id));
    const others = records.filter(({ deleted }) => !deleted).map((record) => omit(record, 'deleted'));
    await copies.saveRecords({ module, records: others, collectionFields, askedAt, isWhole: true });
    await copies.remove(module, gone);
    return records.length;
  }

  /** Reads up to `max_num` records, in several requests if the server limits its pages to fewer. */
  async #ask(
    module: string,
    parameters: QueryParams & { max_num: number },
  ): Promise<Record<string, unknown>[]> {
    const all: Record<string, unknown>[] = [];
    let offset = 0;
    let isMore = true;
    while (isMore) {
      const query = {
        ...parameters,
        offset: offset || undefined,
        max_num: parameters.max_num - all.length,
      };
      const { records = [], next_offset }: ServerPage = await this.#server.ask((server, callbacks) =>
        server.records('read', module, {}, query, callbacks, { needsWholeCollections: true }),
      );
      all.push(...records);
      // A page can lack records that the server can't read.
      const next = Number(next_offset);
      isMore = next > offset && all.length < parameters.max_num;
      offset = next;
    }
    return all;
  }
}

function createStatus(): PullStatus {
  return {
    phase: PRE_SYNC,
    preSyncedModules: [],
    minDate: null,
    maxDate: null,
    winsStartedTime: null,
    winsCompletedTime: null,
    winsInterruptedTimes: 0,
    syncedRecords: 0,
  };
}
