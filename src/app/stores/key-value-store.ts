import { type AsyncBucket, type BucketRows, MemoryBucket, StoredBucket, type SyncBucket } from './bucket';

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

  /** Opens a bucket: one that answers at once, or one that reads the store each time. */
  initBucket(options: { name: BucketName; async: true }): Promise<AsyncBucket>;
  initBucket(options: { name: BucketName; async?: false; onFollow?: () => void }): Promise<SyncBucket>;
  async initBucket({
    name,
    async,
    onFollow,
  }: {
    name: BucketName;
    async?: boolean;
    /** Called when the bucket has taken over what another tab has stored. */
    onFollow?: () => void;
  }): Promise<AsyncBucket | SyncBucket> {
    const rows = await this.openRows(name);
    return async ? new StoredBucket(rows) : new MemoryBucket(rows, await rows.readAll(), onFollow);
  }
}
