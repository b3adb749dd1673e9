import { Collection as LibraryCollection, Model as LibraryModel } from 'backbone';
import type { RequestMethod } from '../api/record-requests';
import { callRecordListeners } from '../call-listeners';
import type { Emitter } from '../emitter';
import type { FetchOptions, SaveOptions, SyncOptions, SyncResult } from './sync-options';

/** Values of a record or context by name. They come from outside, so their type is unknown. */
export interface Attributes {
  id?: string;
  [name: string]: unknown;
}

/** How values or records are set. Listeners get these options too, including unknown ones. */
export interface SetOptions {
  silent?: boolean;
  unset?: boolean;
  add?: boolean;
  remove?: boolean;
  merge?: boolean;
  at?: number;
  [option: string]: unknown;
}

/**
 * The options for values and records that come from the server, not from the user. Records that are added to a list or
 * removed from it like this don't count as links to save.
 */
export const FROM_SERVER = { method: 'read' } as const;

interface PlainModel<A extends Attributes> extends Emitter {
  attributes: A;
  changed: Partial<A>;
  id?: string;
  cid: string;
  collection?: Collection;
  preinitialize(attributes?: A | null, options?: SetOptions): void;
  initialize(attributes?: A | null, options?: SetOptions): void;
  get<Name extends keyof A & string>(name: Name): A[Name];
  has(name: string): boolean;
  set(values: Partial<A> | null | undefined, options?: SetOptions): this;
  set(name: string, value: unknown, options?: SetOptions): this;
  unset(name: string, options?: SetOptions): this;
  clear(options?: SetOptions): this;
  isNew(): boolean;
  isValid(): boolean;
  previous(name: string): unknown;
  previousAttributes(): Partial<A>;
  hasChanged(name?: string): boolean;
  changedAttributes(diff?: Attributes): Attributes | false;
  toJSON(options?: object): Attributes;
  clone(): this;
  parse(answer: unknown, options?: SetOptions): unknown;
  sync(method: RequestMethod, model: unknown, options: SyncOptions): SyncResult;
  fetch(options?: FetchOptions<this>): SyncResult;
  save(attributes?: Partial<A> | null, options?: SaveOptions<this>): SyncResult;
  destroy(options?: SaveOptions<this>): SyncResult;
}

/** The event library's collection, typed for this app. */
export interface Collection<M extends Model = Model> extends Emitter, Iterable<M> {
  models: M[];
  length: number;
  cid?: string;
  comparator?: string | ((record: M) => string | number) | ((left: M, right: M) => number);
  preinitialize(records?: RecordSource<M>[] | null, options?: SetOptions): void;
  initialize(records?: RecordSource<M>[] | null, options?: SetOptions): void;
  _prepareModel(source: RecordSource<M>, options?: SetOptions): M;
  at(index: number): M | undefined;
  get(key: string | { id?: string; cid?: string } | null | undefined): M | undefined;
  has(key: string | M): boolean;
  add(record: RecordSource<M>, options?: SetOptions): M;
  add(records: RecordSource<M>[], options?: SetOptions): M[];
  remove(record: M | string, options?: SetOptions): M | undefined;
  remove(records: (M | string)[], options?: SetOptions): M[];
  set(records: RecordSource<M>[] | RecordSource<M>, options?: SetOptions): M[] | M | undefined;
  reset(records?: RecordSource<M>[] | RecordSource<M> | null, options?: SetOptions): M[] | M;
  push(record: RecordSource<M>, options?: SetOptions): M;
  unshift(record: RecordSource<M>, options?: SetOptions): M;
  sort(options?: SetOptions): this;
  pluck(name: string): unknown[];
  slice(start?: number, end?: number): M[];
  indexOf(record: M | undefined): number;
  first(): M | undefined;
  last(): M | undefined;
  isEmpty(): boolean;
  where(values: Attributes): M[];
  findWhere(values: Attributes): M | undefined;
  forEach(visit: (record: M, index: number) => void): void;
  map<Result>(convert: (record: M, index: number) => Result): Result[];
  filter(test: (record: M) => boolean): M[];
  find(test: (record: M) => boolean): M | undefined;
  some(test: (record: M) => boolean): boolean;
  every(test: (record: M) => boolean): boolean;
  groupBy(key: (record: M) => string): Record<string, M[]>;
  toJSON(options?: object): Attributes[];
  clone(): this;
  /** Turns the records of an answer into those of the collection. */
  parse(records: Attributes[], options?: SetOptions): Attributes[];
  sync(method: RequestMethod, collection: unknown, options: SyncOptions): SyncResult;
  fetch(options?: FetchOptions<this>): SyncResult;
}

/** A record, or the values to create one. */
export type RecordSource<M extends Model = Model> = M | Attributes;

interface ModelConstructor {
  new <A extends Attributes = Attributes>(attributes?: A | null, options?: SetOptions): PlainModel<A>;
}

interface CollectionConstructor {
  new <M extends Model = Model>(records?: RecordSource<M>[] | null, options?: SetOptions): Collection<M>;
}

// The event library's own types accept any value as `any`, and hide members that subclasses may override.
const TypedModel = LibraryModel as unknown as ModelConstructor;

export const Collection = LibraryCollection as unknown as CollectionConstructor;

/** A set of named values that fires events when they change. */
export class Model<A extends Attributes = Attributes> extends TypedModel<A> {
  override trigger(name: string, ...args: unknown[]): this {
    callRecordListeners(this, name, args);
    return this;
  }

  /** Reports whether the values are valid. Records have the same method, so screens can call it on both. */
  doValidate(_fields: unknown, callback?: (isValid: boolean) => void): void {
    callback?.(this.isValid());
  }
}
