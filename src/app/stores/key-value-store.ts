import {
  type AsyncBucket,
  type BucketRows,
  type Callback,
  MemoryBucket,
  report,
  StoredBucket,
  type SyncBucket,
} from './bucket';

declare module '../../framework/app' {
  interface Services {
    /** The store in use: the one for phones or the one for browsers. */
    keyValueStore: KeyValueStore;
    sqlKeyValueStore: KeyValueStore;
    localStorageKeyValueStore: KeyValueStore;
  }
}

/** The buckets that the app uses. A name becomes the name of a table: it never comes from data. */
export type BucketName = 'ac' | 'dashlet_data' | 'filters';

export interface StoreOptions {
  name: string;
  native?: boolean;
  encrypt?: boolean;
  forceEncryption?: boolean;
}

/** Small data that survives a restart, in named buckets. */
export abstract class KeyValueStore {
  /** Opens the store; the error says why when that is impossible. */
  abstract open(options: StoreOptions): Promise<void>;

  /** Finds the rows of a bucket, and makes the bucket when it is new. */
  protected abstract openRows(name: BucketName): Promise<BucketRows>;

  initBucket(options: { name: BucketName; async: true }, callback: Callback<AsyncBucket>): void;
  initBucket(options: { name: BucketName; async?: false }, callback: Callback<SyncBucket>): void;
  initBucket(
    { name, async }: { name: BucketName; async?: boolean },
    callback: Callback<AsyncBucket> & Callback<SyncBucket>,
  ): void {
    if (async) report<AsyncBucket>(this.#openStored(name), callback);
    else report<SyncBucket>(this.#openMemory(name), callback);
  }

  async #openStored(name: BucketName): Promise<AsyncBucket> {
    return new StoredBucket(await this.openRows(name));
  }

  async #openMemory(name: BucketName): Promise<SyncBucket> {
    const rows = await this.openRows(name);
    return new MemoryBucket(rows, await rows.readAll());
  }
}
