import { type BucketRows, MemoryBucket, StoredBucket } from './bucket';

/** Rows that are stored nowhere. */
export const NO_ROWS: BucketRows = {
  read: async () => undefined,
  readAll: async () => [],
  write: async () => {},
  remove: async () => {},
  clear: async () => {},
};

/** Creates an empty bucket that only exists in memory. */
export const createBucket = () => new MemoryBucket(NO_ROWS, []);

/** Creates a bucket with asynchronous access, like that of the dashlets' data. */
export function createStoredBucket(): StoredBucket {
  const rows = new Map<string, string>();
  return new StoredBucket({
    read: async (key) => rows.get(key),
    readAll: async () => [...rows],
    write: async (key, text) => void rows.set(key, text),
    remove: async (key) => void rows.delete(key),
    clear: async () => rows.clear(),
  });
}
