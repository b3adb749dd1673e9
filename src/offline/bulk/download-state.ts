import { logError } from '../../app/logger';
import type { ExchangeProgress } from '../storage/offline-storage';

/**
 * `initial` has the small modules that others refer to. `complete` has all modules and is only downloaded on request.
 * `missing` has those of which new rights let the device store more.
 */
export type BucketName = 'initial' | 'complete' | 'missing';

/** Modules that are downloaded one after the other. */
export interface Bucket {
  name: BucketName;
  modules: ModuleOrder[];
}

/** What to download of a module. */
export interface ModuleOrder {
  name: string;
  /** The maximum number of records, rounded up to a whole page. */
  limit: number;
  pageSize: number;
  filter?: object[];
}

/** The progress of a module. */
export interface ModuleProgress {
  /** 200 after a successful download; otherwise the HTTP status or the error that ended it. */
  status: 'in_progress' | 'unknown_error' | `offline_error.Code:${string}` | number;
  /**
   * Identifies the fields that were requested. With others, the download starts from the beginning, because the device
   * would take new fields for empty. Missing before the first request.
   */
  fields?: number;
  /** What the user might not see at that time: fields, or everything. */
  closed: string[];
  /** Number of records in this download. */
  currentCount: number;
  /** The offset of the next page. If a download reaches its limit, the next one continues from here. */
  serverOffset: number;
  /** The date of the last record that was read. The next page starts with it, to show that no record is skipped. */
  lastRecordTimestamp?: string;
  /** Set once the whole list was downloaded. After that, only newer changes are read. */
  gtFilterTimestamp: string | null;
  /** The date of the newest change when the download of the list started. */
  firstRecordTimestamp: string | null;
}

/** Whether the module's last download ended with an error. */
export function hasFailed({ status }: Partial<ModuleProgress> = {}): boolean {
  return status !== undefined && status !== 200 && status !== 'in_progress';
}

export interface DownloadState {
  queue: Bucket[];
  status: Record<string, ModuleProgress>;
  pausedByUser: boolean;
  /** When the queue was last completed. */
  lastCompletedTs: string | null;
}

/** The queue and the progress of the download, stored with the records for the next run of the app. */
export class StoredDownload {
  readonly #progress: ExchangeProgress;
  #state = createState();
  #storedText = '';

  constructor(progress: ExchangeProgress) {
    this.#progress = progress;
  }

  get state(): Readonly<DownloadState> {
    return this.#state;
  }

  async load(): Promise<void> {
    const stored = await this.#progress.read('download').catch(logError);
    // Only this class stores it.
    if (stored) this.#state = stored as DownloadState;
    this.#storedText = JSON.stringify(this.#state);
  }

  /** Resolves when the changes are stored. Each start makes the same ones again. */
  async update(changes: Partial<DownloadState> = {}): Promise<void> {
    Object.assign(this.#state, changes);
    const text = JSON.stringify(this.#state);
    if (text === this.#storedText) return;
    this.#storedText = text;
    await this.#progress.store('download', this.#state).catch(logError);
  }

  /** Replaces the state object, so that code which still uses the old one changes nothing. */
  clear(): void {
    this.#state = createState();
  }
}

function createState(): DownloadState {
  return { queue: [], status: {}, pausedByUser: false, lastCompletedTs: null };
}
