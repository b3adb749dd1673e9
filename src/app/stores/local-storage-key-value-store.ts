import { app } from '../../framework/app';
import type { BucketRows } from './bucket';
import { type BucketName, KeyValueStore, type StoreOptions } from './key-value-store';

const ENTRIES = 'entries';

/**
 * Stores the buckets in the browser, all in one object store with keys of the form "<bucket>:<key>". Uses IndexedDB,
 * because the server's metadata is too large for `localStorage`.
 */
export class LocalStorageKeyValueStore extends KeyValueStore {
  #database?: IDBDatabase;

  async open({ name }: StoreOptions): Promise<void> {
    const request = indexedDB.open(name);
    request.onupgradeneeded = () => request.result.createObjectStore(ENTRIES);
    this.#database = await finish(request);
  }

  protected openRows(bucket: BucketName): BucketRows {
    const database = this.#database;
    if (!database) throw new Error('The key-value store is not open');
    return indexedRows(database, `${bucket}:`);
  }
}

/** A message that tells other tabs about a change. */
interface Change {
  /** Missing if the whole bucket was cleared. */
  key?: string;
  user?: string;
}

function indexedRows(database: IDBDatabase, prefix: string): BucketRows {
  const otherTabs = new BroadcastChannel(`${database.name}:${prefix}`);
  const ownKeys = IDBKeyRange.bound(prefix, `${prefix}\uffff`);
  const reading = () => database.transaction(ENTRIES).objectStore(ENTRIES);

  /** Waits for the end of the transaction, because a full disk is only reported there. */
  const change = (work: (entries: IDBObjectStore) => void, key?: string) =>
    new Promise<void>((resolve, reject) => {
      const transaction = database.transaction(ENTRIES, 'readwrite');
      const news: Change = { key, user: app.user.id };
      transaction.oncomplete = () => {
        otherTabs.postMessage(news);
        resolve();
      };
      transaction.onabort = () => reject(transaction.error);
      work(transaction.objectStore(ENTRIES));
    });

  return {
    async read(key) {
      return finish<string | undefined>(reading().get(prefix + key));
    },
    async readAll() {
      const entries = reading();
      const [keys, texts] = await Promise.all([
        finish(entries.getAllKeys(ownKeys)),
        finish<string[]>(entries.getAll(ownKeys)),
      ]);
      return texts.map((text, index) => [String(keys[index]).slice(prefix.length), text]);
    },
    write: (key, text) => change((entries) => entries.put(text, prefix + key), key),
    remove: (key) => change((entries) => entries.delete(prefix + key), key),
    clear: () => change((entries) => entries.delete(ownKeys)),
    follow(onChange) {
      otherTabs.onmessage = ({ data: { key, user } }: MessageEvent<Change>) => {
        // Each tab has its own sign-in. Ignore the changes of other users.
        if (user === app.user.id) onChange(key);
      };
    },
  };
}

function finish<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
