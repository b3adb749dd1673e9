import type { Cache } from '../../framework/cache/cache';

/** First the few records that others refer to; then, when the user wants them, those of all modules. */
export type BucketName = 'initial' | 'complete';

/** Modules that are downloaded one after the other. */
export interface Bucket {
  name: BucketName;
  modules: ModuleOrder[];
}

/** What is to be downloaded of a module. */
export interface ModuleOrder {
  name: string;
  /** The most records, give or take a page. */
  limit: number;
  pageSize: number;
  filter?: object[];
}

/** How far a module has come. */
export interface ModuleProgress {
  /** 200 when the last download has ended well, otherwise the HTTP status or the error that has ended it. */
  status: 'in_progress' | 'unknown_error' | `offline_error.Code:${string}` | number;
  /** Records of this download. */
  currentCount: number;
  /** Where the next page starts. A download that ends at its limit leaves the rest to the next one. */
  serverOffset: number;
  /** The whole list has been here: what has changed since is enough. */
  gtFilterTimestamp: string | null;
  /** The newest change when the list was begun. */
  firstRecordTimestamp: string | null;
}

export interface DownloadState {
  queue: Bucket[];
  /** Every bucket that was ever in the queue. */
  queuedBuckets: BucketName[];
  status: Record<string, ModuleProgress>;
  pausedByUser: boolean;
  /** When the queue was last worked off. */
  lastCompletedTs: string | null;
}

const CACHE_KEY = 'offline:bulkload:core:cache';

/** What is to be downloaded and how far that is, kept for the next run of the app. */
export class StoredDownload {
  readonly #cache: Pick<Cache, 'get' | 'set'>;
  #state: DownloadState;

  constructor(cache: Pick<Cache, 'get' | 'set'>) {
    this.#cache = cache;
    // Only this class writes it.
    this.#state = (cache.get(CACHE_KEY) as DownloadState | undefined) ?? createState();
  }

  get state(): Readonly<DownloadState> {
    return this.#state;
  }

  update(changes: Partial<DownloadState> = {}): void {
    Object.assign(this.#state, changes);
    this.#cache.set(CACHE_KEY, this.#state);
  }

  /** Whoever still works with the old state changes nothing any more. */
  clear(): void {
    this.#state = createState();
    this.update();
  }
}

function createState(): DownloadState {
  return { queue: [], queuedBuckets: [], status: {}, pausedByUser: false, lastCompletedTs: null };
}
