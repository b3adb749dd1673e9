import { logError } from '../logger';

/** The stored rows of a bucket: key to JSON text. Implemented by each type of storage. */
export interface BucketRows {
  read(key: string): Promise<string | undefined>;
  readAll(): Promise<[key: string, text: string][]>;
  write(key: string, text: string): Promise<void>;
  remove(key: string): Promise<void>;
  clear(): Promise<void>;
  /** Calls back when another tab has changed a key or cleared the bucket. Missing on phones, which have no tabs. */
  follow?(onChange: (key?: string) => void): void;
}

/** A group of stored values that can be read synchronously. */
export interface SyncBucket {
  readonly version: number;
  get(key: string): unknown;
  /** Returns a function that parses the current value. It returns the same value after a change. */
  defer(key: string): () => unknown;
  getAll(): Record<string, unknown>;
  has(key: string): boolean;
  set(key: string, value: unknown): void;
  cut(key: string): void;
  cutAll(): void;
  /** Resolves once the store has all changes made so far. Rejects if it fails to write one of them. */
  whenStored(): Promise<void>;
}

/** Gets the error, or null and the result. */
export type Callback = (error: unknown, result?: unknown) => void;

/** A group of stored values that is read from the store on every call. */
export interface AsyncBucket {
  readonly version: number;
  get(key: string): Promise<unknown>;
  getAll(): Promise<Record<string, unknown>>;
  has(key: string): Promise<boolean>;
  set(key: string, value: unknown): Promise<void>;
  cut(key: string): Promise<void>;
  cutAll(): Promise<void>;
}

const VERSION = 1;

/**
 * Reads from a copy in memory, which is loaded when the bucket opens, and writes changes to the store in the
 * background. The copy holds JSON texts, so callers can change the values they get without affecting it.
 */
export class MemoryBucket implements SyncBucket {
  readonly version = VERSION;
  readonly #rows: BucketRows;
  readonly #texts: Map<string, string>;
  /** Keys that the store failed to write, and that only exist in memory. */
  readonly #unstored = new Set<string>();
  /** Changes that the store is writing. */
  readonly #pending = new Set<Promise<void>>();
  /** Number of local changes. */
  #changes = 0;

  constructor(rows: BucketRows, texts: [key: string, text: string][], onFollow = () => {}) {
    this.#rows = rows;
    this.#texts = new Map(texts);
    rows.follow?.((key) => this.#reread(key).then(onFollow).catch(logError));
  }

  /**
   * Loads the changes of another tab. Reads again if a local change happened in the meantime, because that one is
   * newer.
   */
  async #reread(key?: string): Promise<void> {
    let changes: number;
    let stored: [key: string, text: string | undefined][];
    do {
      changes = this.#changes;
      stored = key === undefined ? await this.#rows.readAll() : [[key, await this.#rows.read(key)]];
    } while (changes !== this.#changes);
    if (key === undefined) this.#texts.clear();
    for (const [each, text] of stored) {
      if (text === undefined) this.#texts.delete(each);
      else this.#texts.set(each, text);
    }
  }

  get(key: string): unknown {
    return this.defer(key)();
  }

  defer(key: string): () => unknown {
    const text = this.#texts.get(key);
    return () => parse(text);
  }

  getAll(): Record<string, unknown> {
    return parseAll([...this.#texts]);
  }

  has(key: string): boolean {
    return this.#texts.has(key);
  }

  set(key: string, value: unknown): void {
    const text = serialize(value);
    // Each start sets many unchanged values again.
    if (this.#texts.get(key) === text && !this.#unstored.has(key)) return;
    this.#texts.set(key, text);
    this.#unstored.delete(key);
    this.#follow(this.#rows.write(key, text), key);
  }

  cut(key: string): void {
    this.#texts.delete(key);
    this.#follow(this.#rows.remove(key), key);
  }

  cutAll(): void {
    this.#texts.clear();
    this.#follow(this.#rows.clear(), 'all');
  }

  async whenStored(): Promise<void> {
    await Promise.all(this.#pending);
  }

  /**
   * The caller doesn't wait for the store. If writing fails, the value lasts until the app closes, and the error is
   * logged.
   */
  #follow(written: Promise<void>, key: string): void {
    this.#changes += 1;
    this.#pending.add(written);
    written
      .catch((error) => {
        this.#unstored.add(key);
        logError(`Failed to store a change of "${key}": `, error);
      })
      .finally(() => this.#pending.delete(written));
  }
}

/** Reads and writes the store on every call. */
export class StoredBucket implements AsyncBucket {
  readonly version = VERSION;
  readonly #rows: BucketRows;

  constructor(rows: BucketRows) {
    this.#rows = rows;
  }

  get(key: string, callback?: Callback): Promise<unknown> {
    return tell(this.#rows.read(key).then(parse), callback);
  }

  getAll(callback?: Callback): Promise<Record<string, unknown>> {
    return tell(this.#rows.readAll().then(parseAll), callback);
  }

  has(key: string, callback?: Callback): Promise<boolean> {
    const reading = this.#rows.read(key).then((text) => text !== undefined);
    return tell(reading, callback);
  }

  set(key: string, value: unknown, callback?: Callback): Promise<void> {
    return tell(this.#rows.write(key, serialize(value)), callback);
  }

  cut(key: string, callback?: Callback): Promise<void> {
    return tell(this.#rows.remove(key), callback);
  }

  cutAll(callback?: Callback): Promise<void> {
    return tell(this.#rows.clear(), callback);
  }
}

/** Also passes the result of a promise to a callback, if there is one. Extensions use them. */
export function tell<Result>(promise: Promise<Result>, callback?: Callback): Promise<Result> {
  if (callback) promise.then((result) => callback(null, result), callback);
  return promise;
}

function serialize(value: unknown): string {
  return JSON.stringify(value) ?? 'undefined';
}

/** Returns undefined for a text that isn't JSON, such as "undefined". */
function parse(text: string | undefined): unknown {
  if (text === undefined) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function parseAll(texts: [key: string, text: string][]): Record<string, unknown> {
  return Object.fromEntries(texts.map(([key, text]) => [key, parse(text)]));
}
