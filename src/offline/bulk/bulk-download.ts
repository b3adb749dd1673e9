import { difference, omit, pickBy, uniq, without } from 'lodash-es';
import { getFormulas, readDependency } from '../../app/field-rules/dependency';
import { logError } from '../../app/logger';
import { getHashCode } from '../../app/utils/plain-text';
import { ExpressionParser } from '../../expressions/index';
import type { QueryParams } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { getPanelFieldNames } from '../../framework/components/panel-fields';
import { lookUp } from '../../framework/metadata/look-up';
import type { Attributes } from '../../framework/records/model';
import { getTimestamp } from '../../framework/utils';
import { getReferenceModules } from '../offline-modules';
import { joinFields } from '../requests/join-fields';
import { listShown } from '../requests/needed-fields';
import type { ServerPage } from '../requests/request-wishes';
import type { ServerCalls } from '../requests/server-calls';
import type { OfflineStorage } from '../storage/offline-storage';
import { mayFind, mayRead } from '../storage/records/readable';
import type { WinsSyncExecutor } from '../sync/wins-sync-executor';
import {
  type Bucket,
  type BucketName,
  type DownloadState,
  hasFailed,
  type ModuleOrder,
  type ModuleProgress,
  StoredDownload,
} from './download-state';
import { PageFailures } from './page-failures';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** The module of the page, or the bucket that is complete. */
    'offline:bulkload:progress': [
      step: 'start' | 'stop' | 'page_start' | 'page_finish' | 'complete',
      about?: { module: string } | BucketName,
    ];
  }
}

/** Each record loads its comments when the user opens it. With hundreds of records, the server would take too long. */
const COMMENTS = 'commentlog';

/** The progress of a module that is read from the beginning. */
const START = {
  currentCount: 0,
  serverOffset: 0,
  lastRecordTimestamp: undefined,
  gtFilterTimestamp: null,
  firstRecordTimestamp: null,
};

/** Stands for all fields of a module that the user may not see. */
const EVERYTHING = '*';

const parser = new ExpressionParser();

/**
 * Downloads many records to the device: module by module, page by page. Each page is stored before the next is
 * requested.
 */
export class BulkDownload {
  readonly #storage: OfflineStorage;
  readonly #server: ServerCalls;
  readonly #pull: Pick<WinsSyncExecutor, 'pause' | 'resume'>;
  readonly #stored: StoredDownload;
  readonly #failures: PageFailures;
  /** False after a stop. The loop then ends once the current page is stored. */
  #isWanted = false;
  #loop?: Promise<void>;
  /** The module that is being downloaded. */
  module: string | null = null;
  /** The fields to request of that module. Working them out takes long. */
  #fields?: string[];
  /** Nothing can be downloaded until the user has signed in or the app has synced with the server. */
  isOnHold = false;
  /** The last completed bucket, until its event is sent. */
  #finished?: BucketName;
  /** A module was downloaded since the last end. */
  #hasLoaded = false;

  constructor(
    storage: OfflineStorage,
    server: ServerCalls,
    pull: Pick<WinsSyncExecutor, 'pause' | 'resume'>,
  ) {
    this.#storage = storage;
    this.#server = server;
    this.#pull = pull;
    this.#stored = new StoredDownload(storage.progress);
    this.#failures = new PageFailures(server);
  }

  get state(): Readonly<DownloadState> {
    return this.#stored.state;
  }

  get isWorking(): boolean {
    return this.#isWanted;
  }

  /** Reads the queue and the progress of the last run. */
  load(): Promise<void> {
    return this.#stored.load();
  }

  /** Resolves when the changes are stored. */
  update(changes: Partial<DownloadState>): Promise<void> {
    return this.#stored.update(changes);
  }

  /** The small modules come first, because the others may have to wait for Wi-Fi. */
  enqueue(bucket: Bucket): Promise<void> {
    const { queue } = this.state;
    return this.update({ queue: bucket.name === 'initial' ? [bucket, ...queue] : [...queue, bucket] });
  }

  /** The app has synced with the server. Modules may have new fields. */
  followMetadata(): void {
    this.isOnHold = false;
    this.#fields = undefined;
  }

  /** Whether a module was never downloaded, perhaps because the server refused it, or has other fields since. */
  isOutdated(module: string): boolean {
    if (!this.#storage.records.isKept(module)) return false;
    const last = this.state.status[module];
    return hasFailed(last) || last?.fields !== identify(this.#listWanted(module));
  }

  /**
   * The device removes what the user may no longer see. When they may see some of it again, forgets that the module was
   * downloaded, and returns it.
   */
  followRights(): string[] {
    const { status } = this.state;
    const hasOpened = ({ closed }: ModuleProgress, module: string) =>
      mayFind(module) && difference(closed, this.#listClosed(module)).length > 0;
    const opened = Object.keys(pickBy(status, hasOpened));
    const others: typeof status = omit(status, opened);
    for (const [module, progress] of Object.entries(others)) progress.closed = this.#listClosed(module);
    this.update({ status: others });
    return opened;
  }

  #listClosed(module: string): string[] {
    if (!mayFind(module)) return [EVERYTHING];
    const { records } = this.#storage;
    const { fields } = records.isKept(module) ? records.getStoredFields(module) : { fields: [] };
    return fields.filter((name) => !mayRead(module, name));
  }

  /** Continues with the queue, unless it is running already. */
  start(): void {
    if (this.#isWanted || !this.state.queue.length) return;
    this.#isWanted = true;
    this.#loop ??= this.#run();
  }

  /** Resolves when the current page is stored. */
  async stop(): Promise<void> {
    this.#isWanted = false;
    if (this.#loop) await this.#loop;
    else app.events.trigger('offline:bulkload:progress', 'stop');
  }

  /** Resets the download after the stored records were deleted. */
  clear(): void {
    this.#isWanted = false;
    this.#finished = undefined;
    this.#hasLoaded = false;
    this.#stored.clear();
  }

  async #run(): Promise<void> {
    this.#pull.pause();
    try {
      app.events.trigger('offline:bulkload:progress', 'start');
      for (let [bucket] = this.state.queue; bucket && this.#isWanted; [bucket] = this.state.queue) {
        const [order] = bucket.modules;
        if (order) await this.#loadModule(order);
        this.#removeFinishedBucket();
      }
    } catch (error) {
      logError('The download has stopped. ', error);
      this.#isWanted = false;
    }
    const isStopped = !this.#isWanted;
    this.#isWanted = false;
    this.#loop = undefined;
    this.module = null;
    this.#pull.resume();
    if (isStopped) app.events.trigger('offline:bulkload:progress', 'stop');
    this.#announceEnd();
  }

  #removeFinishedBucket(): void {
    const [bucket, ...others] = this.state.queue;
    if (!bucket || bucket.modules.length) return;
    // The user waits for the end of their own download, whatever else follows it.
    if (this.#finished !== 'complete') this.#finished = bucket.name;
    this.update({ queue: others });
  }

  #announceEnd(): void {
    const finished = this.#finished;
    if (!finished || this.state.queue.length) return;
    this.#finished = undefined;
    if (this.#hasLoaded) this.update({ lastCompletedTs: getTimestamp() });
    this.#hasLoaded = false;
    app.events.trigger('offline:bulkload:progress', 'complete', finished);
  }

  async #loadModule(order: ModuleOrder): Promise<void> {
    const progress = this.#begin(order.name);
    // The module may be removed from the download at any time.
    const isCurrent = () => this.state.status[order.name] === progress;
    while (this.#isWanted && progress.status === 'in_progress') {
      await new Promise((resolve) => setTimeout(resolve, app.config.offline.bulkLoad.requestDelay));
      if (!this.#isWanted || !isCurrent()) return;
      try {
        const page = await this.#loadPage(order, progress);
        this.#failures.reset();
        // If the metadata has changed in the meantime, the page may lack fields.
        if (isCurrent() && this.#fields) this.#advance(order, progress, page);
      } catch (error) {
        if (!isCurrent()) return;
        const outcome = await this.#failures.judge(error);
        if (isCurrent()) this.#handleFailure(order, progress, error, outcome);
      }
    }
  }

  #begin(module: string): ModuleProgress {
    const { status } = this.state;
    const progress: ModuleProgress = status[module] ?? {
      status: 'in_progress',
      closed: this.#listClosed(module),
      ...START,
    };
    progress.status = 'in_progress';
    this.module = module;
    this.#fields = undefined;
    this.update({ status: { ...status, [module]: progress } });
    return progress;
  }

  async #loadPage(order: ModuleOrder, progress: ModuleProgress): Promise<ServerPage> {
    const { name: module } = order;
    if (!app.metadata.getModule(module)) throw new Error(`Module meta of '${module}' is empty.`);
    app.events.trigger('offline:bulkload:progress', 'page_start');
    const { copies } = this.#storage;
    const { collectionFields } = this.#storage.records.getStoredFields(module);
    const askedAt = copies.changeCount;
    this.#fields ??= this.#listWanted(module);
    const fields = identify(this.#fields);
    if (progress.fields !== fields) Object.assign(progress, { ...START, fields });
    const parameters = buildParameters(order, progress, this.#fields);
    const page = await this.#server.ask<ServerPage>((server, callbacks) =>
      server.records('read', module, {}, parameters, callbacks, { needsWholeCollections: true }),
    );
    const { records = [] } = page;
    if (records.length)
      await copies.saveRecords({ module, records, collectionFields, askedAt, isWhole: true });
    return page;
  }

  /** The device takes a missing value for an empty one, so it needs the values by which it finds records, too. */
  #listWanted(module: string): string[] {
    const { fields: stored, collectionFields } = this.#storage.records.getStoredFields(module);
    // Forms copy values from records such as products, including fields that the product's own form doesn't show.
    if (getReferenceModules().includes(module)) return stored;
    const { basicFields = [], filters = {} } = app.metadata.getModule(module) ?? {};
    const filtered = Object.values(filters).flatMap((group) => Object.keys(group?.meta?.fields ?? {}));
    const fields = [
      ...this.#storage.records.getSearchFields(module),
      ...filtered,
      ...listShown(module),
      ...listRead(module),
    ];
    const finding = getPanelFieldNames([{ fields }], module).filter((name) => stored.includes(name));
    // A quote is of no use without its line items, nor a meeting without its guests.
    const parts = collectionFields.filter((name) => name !== COMMENTS);
    return uniq([...basicFields, ...finding, ...parts]);
  }

  /** Moves on only after the page is stored: reading a page twice does no harm, but skipping one does. */
  #advance(order: ModuleOrder, progress: ModuleProgress, { records = [], next_offset }: ServerPage): void {
    const overlap = getOverlap(progress);
    if (overlap && isFurtherDown(records[0], progress)) {
      // Records before the page were deleted, so it has moved up. Go back until the pages meet again.
      progress.serverOffset = Math.max(0, progress.serverOffset - order.pageSize);
      this.update({});
      return;
    }
    const isFirstPage = progress.serverOffset === 0;
    if (isFirstPage && records[0]) {
      progress.firstRecordTimestamp = getTimestamp(String(records[0].date_modified));
    }
    progress.currentCount += records.length - overlap;
    progress.serverOffset += records.length - overlap;
    const last = records.at(-1)?.date_modified;
    if (last) progress.lastRecordTimestamp = String(last);
    // Some servers leave the offset out on the last page.
    const isListEnd = (next_offset ?? -1) === -1;
    if (isListEnd) {
      progress.serverOffset = 0;
      progress.gtFilterTimestamp = progress.firstRecordTimestamp ?? progress.gtFilterTimestamp;
      progress.firstRecordTimestamp = null;
    }
    // Records that changed during the download have moved to the front of the list, so read the first page again.
    const isComplete = isListEnd && isFirstPage;
    if (isComplete || progress.currentCount >= order.limit) this.#end(order, progress, 200);
    else this.update({});
    app.events.trigger('offline:bulkload:progress', 'page_finish', { module: order.name });
  }

  #handleFailure(
    order: ModuleOrder,
    progress: ModuleProgress,
    error: unknown,
    outcome: Awaited<ReturnType<PageFailures['judge']>>,
  ): void {
    if (outcome === 'retry') return;
    if (outcome === 'wait' || outcome === 'hold') {
      this.#isWanted = false;
      this.isOnHold = outcome === 'hold';
      return;
    }
    logError(`Bulk Loader (${order.name}): ${outcome.status}. `, error);
    this.#end(order, progress, outcome.status);
  }

  #end(order: ModuleOrder, progress: ModuleProgress, status: ModuleProgress['status']): void {
    Object.assign(progress, { status, currentCount: 0 });
    this.#failures.reset();
    this.#hasLoaded ||= status === 200;
    // Other buckets can have the same module, and a new one may have come first in the meantime.
    const queue = this.state.queue.map((bucket) => ({ ...bucket, modules: without(bucket.modules, order) }));
    this.update({ queue });
  }
}

/** The number of records that the next page has in common with the one before it. */
function getOverlap({ serverOffset, lastRecordTimestamp }: ModuleProgress): number {
  return serverOffset > 0 && lastRecordTimestamp ? 1 : 0;
}

/** True if the list continues below the last record that was read. */
function isFurtherDown(first: Attributes | undefined, { lastRecordTimestamp = '' }: ModuleProgress): boolean {
  return !first || Date.parse(String(first.date_modified)) < Date.parse(lastRecordTimestamp);
}

const identify = (fields: string[]) => getHashCode(fields.join());

/** The fields that formulas of other records read, which the module's own screens needn't have. */
function listRead(module: string): string[] {
  return Object.values(app.metadata.getModules()).flatMap(({ fields = {}, dependencies = [] }) =>
    [dependencies]
      .flat()
      .map(readDependency)
      .flatMap(getFormulas)
      .flatMap(([formula]) => parser.getRelatedFieldsFromFormula(formula))
      .filter(({ link = '' }) => lookUp(fields, link)?.module === module)
      .map(({ relate = '' }) => String(relate)),
  );
}

/** Sorts by the newest changes first. */
function buildParameters(order: ModuleOrder, progress: ModuleProgress, names: string[]): QueryParams {
  const { name, pageSize, filter = [] } = order;
  const { gtFilterTimestamp, serverOffset } = progress;
  const overlap = getOverlap(progress);
  const fields = joinFields(names);
  const view = name === 'Quotes' ? 'record' : 'edit';
  return {
    max_num: pageSize + overlap,
    order_by: 'date_modified:desc',
    filter: gtFilterTimestamp ? [...filter, { date_modified: { $gt: gtFilterTimestamp } }] : filter,
    offset: serverOffset - overlap,
    e2e_skip: app.config.scheme === 'e2e' || undefined,
    erased_fields: 1,
    // With a view and no fields, the server would only send the fields of that view.
    view: fields && view,
    fields,
  };
}
