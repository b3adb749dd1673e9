import { defaults, omit, pick } from 'lodash-es';
import type { RequestHandle, RequestMethod } from '../api/record-requests';
import { app } from '../app';
import { callRecordListeners } from '../call-listeners';
import type { BeanLink } from './bean';
import { type Attributes, Collection, Model, type RecordSource, type SetOptions } from './model';
import { hasMoreRecords, moveUp, type Offset } from './offsets';
import type { PluginEntry } from './plugin-manager';
import { type CountOptions, fetchTotal, hasAtLeast, type ProbeOptions } from './record-count';
import { LinkChanges } from './relations/link-changes';
import type { FetchOptions, FilterDefinition, SyncOptions, SyncResult, SyncSettings } from './sync-options';
import type { BeanClass, TarvoBean } from './tarvo-bean';

export interface SortOrder {
  field: string;
  direction: 'asc' | 'desc';
}

export interface CollectionOptions extends SetOptions {
  /** The parent record and its link field. The collection contains the records related through it. */
  link?: BeanLink;
}

export type BeanSource = RecordSource<TarvoBean>;

type StepCallback<Direction> = (record: TarvoBean | undefined, direction: Direction) => void;

/**
 * An ordered list of records of one module, loaded page by page. It can also contain the records linked to one record.
 */
export class BeanCollection extends Collection<TarvoBean> {
  declare model: BeanClass;
  declare module: string;
  declare cid: string;
  declare plugins?: PluginEntry[];
  declare link?: BeanLink;

  /** The total number of matching records on the server, if known. */
  declare total: number | null;
  /** Where the next page starts. */
  declare offset: Offset;
  /** Where the next page starts according to the server; -1 after the last page. */
  declare next_offset?: Offset;
  /** The number of pages loaded so far. */
  declare page?: number;
  /** The server's next page no longer follows the loaded records, so it wasn't added. They have to be loaded again. */
  declare hasShifted?: boolean;
  /** Others have added records between the loaded ones, or moved them there. They are missing until the next load. */
  declare hasGained?: boolean;
  declare orderBy?: SortOrder | null;
  declare dataFetched?: boolean;
  declare inSync?: boolean | null;
  declare offlineReadDisabled?: boolean;

  // Criteria of the last load, which the next one uses by default.
  declare fields?: string[] | null;
  declare myItems?: boolean;
  declare favorites?: boolean;
  declare query?: string;
  declare filterDef?: FilterDefinition;
  declare modelList?: unknown;

  declare _persistentOptions: SyncSettings;
  declare _activeFetchRequest: RequestHandle | null;
  declare private activeFetchOptions?: SyncOptions;
  declare private linkChanges: LinkChanges;

  override preinitialize(_records?: BeanSource[] | null, options?: CollectionOptions): void {
    // Records and collections share one counter, so their client ids never collide.
    this.cid = new Model().cid;
    // Without a module, the list can contain records of any module.
    if (!this.module) this.model = app.data.getBeanClass();
    this.link = options?.link;
    this.total = null;
    this.offset = 0;
    this._persistentOptions = {};
    this._activeFetchRequest = null;
    this.linkChanges = new LinkChanges();
    app.plugins.attach(this, 'collection');
  }

  override initialize(_records?: BeanSource[] | null, options?: CollectionOptions): void {
    this.setOption(omit(options, 'link'));
    this.on('data:sync:complete', this.onFetchComplete);
    this.on('remove', this.onRemove);
    this.on('destroy', this.onRecordGone);
    this.on('sync', this.onSync);
  }

  override trigger(name: string, ...args: unknown[]): this {
    callRecordListeners(this, name, args);
    return this;
  }

  dispose(): void {
    app.plugins.detach(this, 'collection');
  }

  override toString(): string {
    const owner = this.link?.bean;
    return `coll:${owner ? `${owner.module}/${owner.id}/` : ''}${this.module}-${this.length}`;
  }

  override clone(): this {
    const copy = super.clone();
    copy.link = this.link && { ...this.link };
    copy._persistentOptions = { ...this._persistentOptions };
    return copy;
  }

  // Records and their links

  override _prepareModel(source: BeanSource, options?: SetOptions): TarvoBean {
    const { _search, ...values } = source instanceof Model ? {} : source;
    const record = super._prepareModel(source instanceof Model ? source : values, options);
    if (_search) record.searchInfo = _search;
    record.link ??= this.link;
    // The server may not have the module. Then the record's class doesn't define it.
    record.module ??= this.module;
    return record;
  }

  override add(record: BeanSource, options?: SetOptions): TarvoBean;
  override add(records: BeanSource[], options?: SetOptions): TarvoBean[];
  override add(records: BeanSource | BeanSource[], options?: SetOptions): TarvoBean | TarvoBean[] {
    const known = new Set(this.link ? this.models : []);
    const result = Array.isArray(records) ? super.add(records, options) : super.add(records, options);
    if (!this.isUserChange(options)) return result;
    for (const record of [result].flat()) {
      if (!known.has(record)) this.linkChanges.recordAdded(record);
    }
    return result;
  }

  override remove(record: TarvoBean | string, options?: SetOptions): TarvoBean | undefined;
  override remove(records: (TarvoBean | string)[], options?: SetOptions): TarvoBean[];
  override remove(
    records: TarvoBean | string | (TarvoBean | string)[],
    options?: SetOptions,
  ): TarvoBean | TarvoBean[] | undefined {
    const result = Array.isArray(records) ? super.remove(records, options) : super.remove(records, options);
    if (!result || !this.isUserChange(options)) return result;
    for (const record of [result].flat()) this.linkChanges.recordRemoved(record);
    return result;
  }

  /**
   * With `keepsRecords`, records that stay in the list stay the same objects: the user may be asked about one, or wait for the
   * server's answer.
   */
  override reset(records?: BeanSource | BeanSource[] | null, options?: SetOptions): TarvoBean | TarvoBean[] {
    this.resetDelta();
    if (!options?.keepsRecords) return super.reset(records ?? [], options);
    // Only the answer to a request is parsed, and it is plain data.
    const found = options.parse ? this.parse(records as Attributes[], options) : [records ?? []].flat();
    const kept = found.map((source) => {
      const present = this._prepareModel(source, options);
      const record = this.get(source.id);
      if (!record) return present;
      const { attributes, searchInfo } = present;
      record.setSyncedAttributes(attributes);
      // A form may have given the record more values than lists have. Others may have changed them since.
      record.set(omit(record.attributes, Object.keys(attributes)), { unset: true, silent: true });
      return Object.assign(record.set(attributes, { silent: true }), { searchInfo });
    });
    return super.reset(kept, { ...options, parse: false });
  }

  /**
   * Removes a record that no longer matches the list's filter on the server, such as a closed one in a list of open
   * ones.
   */
  removeOutdated(record: TarvoBean): void {
    if (this.remove(record)) this.onRecordGone(record);
  }

  /** The link changes to send when the parent record is saved. */
  getDelta(): Record<string, unknown> {
    const { name, bean } = this.link ?? {};
    const opposite = bean && name && app.data.getOppositeLink(bean.module, name);
    return this.linkChanges.toDelta((opposite && app.data.getRelationFields(this.module, opposite)) || []);
  }

  hasDelta(): boolean {
    return !this.linkChanges.isEmpty();
  }

  resetDelta(): void {
    this.linkChanges.clear();
  }

  /** Makes the next save of the parent record create or link all records in the list. */
  linkAll(): void {
    this.linkChanges.clear();
    for (const record of this.models) this.linkChanges.recordAdded(record);
  }

  // Pages

  override sync(method: RequestMethod, _collection: unknown, options: SyncOptions): SyncResult {
    this.activeFetchOptions = options;
    const request = app.data.sync(method, this, options);
    // If the device has already answered, the load has ended.
    if (this.activeFetchOptions === options) this._activeFetchRequest = request || null;
    return request;
  }

  /** Loads the first page, or the one at the given offset. Aborts a running load. */
  override fetch(options?: FetchOptions<this>): SyncResult {
    this.abortFetchRequest();
    const lastCriteria = pick(this, ['fields', 'myItems', 'favorites', 'query']);
    const settings = defaults({}, options, this._persistentOptions, lastCriteria, { reset: true });
    this.fields = settings.fields;
    return super.fetch(settings);
  }

  /**
   * Loads the collection and resolves with it: with the server's records, or with the device's if the server can't be
   * reached. Rejects if the request fails or is canceled.
   */
  fetchAsync(options: FetchOptions<this> = {}): Promise<this> {
    return new Promise((resolve, reject) => {
      this.fetch({
        isServerFirst: true,
        ...options,
        success: resolve,
        error: (collection, error, settings) => {
          options.error?.(collection, error, settings);
          reject(error);
        },
        complete: (request) => {
          options.complete?.(request);
          reject(new DOMException('The records were not loaded.', 'AbortError'));
        },
      });
    });
  }

  getFetchRequest(): RequestHandle | null {
    return this._activeFetchRequest;
  }

  /** Whether the options belong to the running load. A collection also fires the events of its records. */
  isLoadingWith(options: SyncOptions): boolean {
    return options === this.activeFetchOptions;
  }

  abortFetchRequest(): void {
    this._activeFetchRequest?.abort();
    this._activeFetchRequest = null;
  }

  /**
   * Loads another page. It replaces the loaded records, or is added to them with the option `add`. With the option
   * `overlap`, it also has the record before it, which shows whether records have left the list since.
   */
  paginate(options: FetchOptions<this> = {}): SyncResult {
    const settings = defaults({}, options, { reset: false });
    const size = this.getPageSize(options);
    if (typeof this.offset === 'number') settings.offset = this.offset + ((options.page ?? 1) - 1) * size;
    const start = Number(settings.offset);
    settings.overlap = Boolean(options.overlap) && start > 0;
    if (settings.overlap) Object.assign(settings, { offset: start - 1, limit: size + 1 });
    if (options.add) defaults(settings, { update: true, remove: false });
    return this.fetch(settings);
  }

  resetPagination(): void {
    this.offset = this._persistentOptions.offset ?? 0;
    this.next_offset = 0;
    this.page = this._persistentOptions.page ?? 1;
  }

  getPageNumber(options: SyncSettings = {}): number {
    const isPaged = typeof this.offset === 'number' && this.offset > 0;
    const size = this.getPageSize(options) - (options.overlap ? 1 : 0);
    return isPaged ? Math.ceil(Number(this.offset) / size) : 1;
  }

  hasMoreRecords(): boolean {
    return hasMoreRecords(this.next_offset);
  }

  getPageSize(options: SyncSettings = {}): number {
    return options.limit ?? this._persistentOptions.limit ?? app.config.maxQueryResult;
  }

  // Previous and next record

  /** Default options of all loads. */
  getOption(): SyncSettings;
  getOption(name: string): unknown;
  getOption(name?: string): unknown {
    return name === undefined ? this._persistentOptions : this._persistentOptions[name];
  }

  setOption(options: SyncSettings): this;
  setOption(name: string, value: unknown): this;
  setOption(entry: string | SyncSettings, value?: unknown): this {
    Object.assign(this._persistentOptions, typeof entry === 'string' ? { [entry]: value } : entry);
    return this;
  }

  /** Whether the user made the change. The options of changes from the server contain a method. */
  private isUserChange(options?: SetOptions): boolean {
    return Boolean(this.link) && !options?.method;
  }

  private onFetchComplete(_method: RequestMethod, options: SyncOptions): void {
    if (!this.isLoadingWith(options)) return;
    this.activeFetchOptions = undefined;
    this._activeFetchRequest = null;
  }

  private onSync(target: unknown): void {
    if (this.link && target === this) this.resetDelta();
  }

  private onRemove(): void {
    // While an answer is being applied, `total` comes from the server and is already correct.
    if (this.total && !this.inSync) this.total -= 1;
  }

  /** When a record leaves the list on the server, the following pages move up. */
  private onRecordGone(record: TarvoBean): void {
    if (record.isNew()) return;
    this.offset = moveUp(this.offset, record.get('_link'));
    this.next_offset &&= moveUp(this.next_offset, record.get('_link'));
  }

  // For extensions

  /** Loads the number of matching records, stores it in `total`, and passes it to the callback. */
  fetchTotal(options?: CountOptions): void {
    fetchTotal(this, options);
  }

  /** Requests only this many ids to check whether there are enough records. Empties the list. */
  hasAtLeast(count: number, options?: ProbeOptions): void {
    hasAtLeast(this, count, options);
  }

  getModelIndex(record: TarvoBean): number {
    return record.id ? this.indexOf(this.get(record.id)) : -1;
  }

  hasPreviousModel(record: TarvoBean): boolean {
    return this.getModelIndex(record) > 0;
  }

  hasNextModel(record: TarvoBean): boolean {
    const index = this.getModelIndex(record);
    return index >= 0 && (index < this.length - 1 || this.hasMoreRecords());
  }

  getPrev(record: TarvoBean, callback: StepCallback<'prev'>): void {
    const index = this.getModelIndex(record);
    callback(index > 0 ? this.at(index - 1) : undefined, 'prev');
  }

  /** Finds the next record. After the last loaded one, it loads the next page. */
  getNext(record: TarvoBean, callback: StepCallback<'next'>): void {
    if (!this.hasNextModel(record)) return;
    const answer = () => callback(this.at(this.getModelIndex(record) + 1), 'next');
    if (this.getModelIndex(record) < this.length - 1) answer();
    else this.paginate({ add: true, success: answer });
  }

  unsetOption(name?: string): this {
    if (name) return this.setOption(name, undefined);
    this._persistentOptions = {};
    return this;
  }
}
