import { type BucketRows, MemoryBucket, StoredBucket } from './bucket';

const NO_ROWS: BucketRows = {
  read: async () => undefined,
  readAll: async () => [],
  write: async () => {},
  remove: async () => {},
  clear: async () => {},
};

/** An empty bucket that nothing is stored behind. */
export const createBucket = () => new MemoryBucket(NO_ROWS, []);

/** A bucket that is read each time, as the data of dashlets is. */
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
