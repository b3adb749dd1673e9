import { type BucketRows, MemoryBucket } from './bucket';

const NO_ROWS: BucketRows = {
  read: async () => undefined,
  readAll: async () => [],
  write: async () => {},
  remove: async () => {},
  clear: async () => {},
};

/** An empty bucket that nothing is stored behind. */
export const createBucket = () => new MemoryBucket(NO_ROWS, []);
