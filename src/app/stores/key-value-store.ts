import {
  type AsyncBucket,
  type BucketRows,
  type Callback,
  MemoryBucket,
  StoredBucket,
  type SyncBucket,
  tell,
} from './bucket';

declare module '../../framework/app' {
  interface Services {
    /** The active store: one for phones, another for browsers. */
    keyValueStore: KeyValueStore;
    sqlKeyValueStore: KeyValueStore;
    localStorageKeyValueStore: KeyValueStore;
  }
}

/** The app's buckets. A name becomes a table name in SQL, so it must never come from data. */
export type BucketName = 'ac' | 'dashlet_data' | 'filters';

export interface StoreOptions {
  name: string;
  native?: boolean;
  encrypt?: boolean;
  forceEncryption?: boolean;
}

interface BucketOptions {
  name: BucketName;
  async?: boolean;
  /** Called after the bucket has loaded changes from another tab. */
  onFollow?: () => void;
}

/** Stores small data in named buckets, so that it survives a restart. */
export abstract class KeyValueStore {
  /** Opens the store. Throws an error with the reason if that isn't possible. */
  abstract open(options: StoreOptions): Promise<void>;

  /** Opens the rows of a bucket. Creates the bucket if it doesn't exist. */
  protected abstract openRows(name: BucketName): BucketRows;

  /** Opens a bucket, either with a copy in memory or with direct access to the store. */
  initBucket(options: { name: BucketName; async: true }, callback?: Callback): Promise<AsyncBucket>;
  initBucket(options: BucketOptions & { async?: false }, callback?: Callback): Promise<SyncBucket>;
  initBucket(options: BucketOptions, callback?: Callback): Promise<AsyncBucket | SyncBucket> {
    return tell(this.#openBucket(options), callback);
  }

  async #openBucket({ name, async, onFollow }: BucketOptions): Promise<AsyncBucket | SyncBucket> {
    const rows = this.openRows(name);
    return async ? new StoredBucket(rows) : new MemoryBucket(rows, await rows.readAll(), onFollow);
  }
}
