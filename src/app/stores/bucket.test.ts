import { expect, test, vi } from 'vitest';
import { MemoryBucket } from './bucket';

test("only writes a value again if it has changed or wasn't stored", async () => {
  const write = vi.fn(async () => {});
  const rows = { write, read: vi.fn(), readAll: vi.fn(), remove: vi.fn(), clear: vi.fn() };
  const bucket = new MemoryBucket(rows, [['theme', '"dark"']]);
  bucket.set('theme', 'dark');
  expect(write).not.toHaveBeenCalled();
  write.mockRejectedValueOnce('full');
  bucket.set('theme', 'light');
  await Promise.resolve();
  bucket.set('theme', 'light');
  bucket.set('theme', 'light');
  expect(write).toHaveBeenCalledTimes(2);
});
