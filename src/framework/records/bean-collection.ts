import type { RequestHandle } from '../api/record-requests';
import type { BeanLink } from './bean';
import { type Attributes, Collection, type RecordSource, type SetOptions } from './model';
import type { FetchOptions, FilterDefinition, Offset, SyncSettings } from './sync-options';
import type { BeanClass, TarvoBean } from './tarvo-bean';

export interface SortOrder {
  field: string;
  direction: 'asc' | 'desc';
}

/** Records to create, link and unlink when the record that they belong to is saved. */
export interface LinkDelta {
  create?: Attributes[];
  add?: Attributes[];
  delete?: string[];
}

export interface CollectionOptions extends SetOptions {
  link?: BeanLink;
}

export interface CountOptions {
  filterDef?: FilterDefinition;
  success?: (total: number) => void;
  [option: string]: unknown;
}

/** An ordered, paged list of records of one module, or of the records linked to one record. */
export declare class BeanCollection extends Collection<TarvoBean> {
  model: BeanClass;
  module: string;
  link?: BeanLink;
  cid: string;
  total: number | null;
  offset: Offset;
  next_offset?: Offset;
  page?: number;
  fields?: string[] | null;
  orderBy?: SortOrder | null;
  myItems?: boolean;
  favorites?: boolean;
  query?: string;
  filterDef?: FilterDefinition;
  modelList?: unknown;
  dataFetched?: boolean;
  inSync?: boolean | null;
  offlineReadDisabled?: boolean;

  constructor(records?: RecordSource<TarvoBean>[] | null, options?: CollectionOptions);
  getDelta(): LinkDelta | Record<string, LinkDelta>;
  hasDelta(): boolean;
  resetDelta(): void;
  /** Records left the list for good (deleted, unlinked, closed): the pages behind them move up. */
  recordsGone(count?: number): void;
  dispose(): void;
  fetch(options?: FetchOptions<this>): RequestHandle | undefined;
  getFetchRequest(): RequestHandle | null;
  abortFetchRequest(): void;
  resetPagination(): void;
  paginate(options?: FetchOptions<this>): void;
  fetchTotal(options?: CountOptions): void;
  hasAtLeast(count: number, options?: SyncSettings): void;
  getPageNumber(options?: SyncSettings): number;
  getNext(record: TarvoBean, callback: (record: TarvoBean | undefined, direction: 'next') => void): void;
  getPrev(record: TarvoBean, callback: (record: TarvoBean | undefined, direction: 'prev') => void): void;
  hasNextModel(record: TarvoBean): boolean;
  hasPreviousModel(record: TarvoBean): boolean;
  getModelIndex(record: TarvoBean): number;
  setOption(options: SyncSettings): this;
  setOption(name: string, value: unknown): this;
  unsetOption(name?: string): this;
  getOption(): SyncSettings;
  getOption(name: string): unknown;
}
