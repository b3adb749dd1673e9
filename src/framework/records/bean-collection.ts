import { defaults, omit, pick } from 'lodash-es';
import type { RequestHandle, RequestMethod } from '../api/record-requests';
import { app } from '../app';
import type { BeanLink } from './bean';
import { Collection, Model, type RecordSource, type SetOptions } from './model';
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
  /** The record whose related records these are, and the link field that leads to them. */
  link?: BeanLink;
}

export type BeanSource = RecordSource<TarvoBean>;

type StepCallback<Direction> = (record: TarvoBean | undefined, direction: Direction) => void;

/** An ordered list of records of one module, loaded page by page, or of the records linked to one record. */
export class BeanCollection extends Collection<TarvoBean> {
  declare model: BeanClass;
  declare module: string;
  declare cid: string;
  declare plugins?: PluginEntry[];
  declare link?: BeanLink;

  /** The number of matching records on the server, as far as it has told. */
  declare total: number | null;
  /** Where the next page starts. */
  declare offset: Offset;
  /** The server's word on where the next page starts; -1 after the last one. */
  declare next_offset?: Offset;
  /** The number of pages loaded so far. */
  declare page?: number;
  declare orderBy?: SortOrder | null;
  declare dataFetched?: boolean;
  declare inSync?: boolean | null;
  declare offlineReadDisabled?: boolean;

  // What the last load asked for; the next one asks the same unless told otherwise.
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
    // Records take their ids from the same counter, so the two never meet.
    this.cid = new Model().cid;
    // Without a module of its own the list can hold records of any.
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
    // The server may not have the module: then its records have no class that names it.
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

  override reset(records?: BeanSource | BeanSource[] | null, options?: SetOptions): TarvoBean | TarvoBean[] {
    this.resetDelta();
    return super.reset(records ?? [], options);
  }

  /**
   * Takes out a record that the list wouldn't have on the server, such as a closed one in a list of open
   * ones.
   */
  removeOutdated(record: TarvoBean): void {
    if (this.remove(record)) this.onRecordGone(record);
  }

  /** The links that await the saving of the record that owns them. */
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

  /** Has the next save of the owner create or link every record that is here. */
  linkAll(): void {
    this.linkChanges.clear();
    for (const record of this.models) this.linkChanges.recordAdded(record);
  }

  // Pages

  override sync(method: RequestMethod, _collection: unknown, options: SyncOptions): SyncResult {
    this.activeFetchOptions = options;
    const request = app.data.sync(method, this, options);
    // The device may have answered already.
    if (this.activeFetchOptions === options) this._activeFetchRequest = request || null;
    return request;
  }

  /** Loads the first page, or the one at the given offset. A load that still runs is given up. */
  override fetch(options?: FetchOptions<this>): SyncResult {
    this.abortFetchRequest();
    const lastCriteria = pick(this, ['fields', 'myItems', 'favorites', 'query']);
    const settings = defaults({}, options, this._persistentOptions, lastCriteria, { reset: true });
    this.fields = settings.fields;
    return super.fetch(settings);
  }

  getFetchRequest(): RequestHandle | null {
    return this._activeFetchRequest;
  }

  abortFetchRequest(): void {
    this._activeFetchRequest?.abort();
    this._activeFetchRequest = null;
  }

  /** Loads a further page, which replaces the loaded records, or joins them with the option `add`. */
  paginate(options: FetchOptions<this> = {}): SyncResult {
    const settings = defaults({}, options, { reset: false });
    if (typeof this.offset === 'number') {
      settings.offset = this.offset + ((options.page ?? 1) - 1) * this.getPageSize(options);
    }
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
    return isPaged ? Math.ceil(Number(this.offset) / this.getPageSize(options)) : 1;
  }

  hasMoreRecords(): boolean {
    return hasMoreRecords(this.next_offset);
  }

  /** Gets to know `total` and hands it on. */
  fetchTotal(options?: CountOptions): void {
    fetchTotal(this, options);
  }

  /** Asks the server for so many ids to find out whether there are as many records. Empties the list. */
  hasAtLeast(count: number, options?: ProbeOptions): void {
    hasAtLeast(this, count, options);
  }

  private getPageSize(options: SyncSettings): number {
    return options.limit ?? this._persistentOptions.limit ?? app.config.maxQueryResult;
  }

  // From record to record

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

  /** Finds the record after the given one, behind the last loaded one with the next page. */
  getNext(record: TarvoBean, callback: StepCallback<'next'>): void {
    if (!this.hasNextModel(record)) return;
    const answer = () => callback(this.at(this.getModelIndex(record) + 1), 'next');
    if (this.getModelIndex(record) < this.length - 1) answer();
    else this.paginate({ add: true, success: answer });
  }

  /** Options laid under those of every load. */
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

  unsetOption(name?: string): this {
    if (name) return this.setOption(name, undefined);
    this._persistentOptions = {};
    return this;
  }

  /** What a user did, and not what an answer of the server brought: such options name a method. */
  private isUserChange(options?: SetOptions): boolean {
    return Boolean(this.link) && !options?.method;
  }

  private onFetchComplete(_method: RequestMethod, options: SyncOptions): void {
    // The events of the records arrive here as well.
    if (options !== this.activeFetchOptions) return;
    this.activeFetchOptions = undefined;
    this._activeFetchRequest = null;
  }

  private onSync(target: unknown): void {
    if (this.link && target === this) this.resetDelta();
  }

  private onRemove(): void {
    // While an answer is applied, `total` is the server's own and counts the records that make way.
    if (this.total && !this.inSync) this.total -= 1;
  }

  /** The pages behind a record move up when it leaves the list on the server. */
  private onRecordGone(record: TarvoBean): void {
    if (record.isNew()) return;
    this.offset = moveUp(this.offset, record.get('_link'));
    this.next_offset &&= moveUp(this.next_offset, record.get('_link'));
  }
}
