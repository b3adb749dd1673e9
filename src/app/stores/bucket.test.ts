/*
 * Checks which changes a memory bucket passes on to its rows, and what a stored bucket hands to
 * callbacks.
 */
import { expect, test, vi } from 'vitest';
import { MemoryBucket, StoredBucket } from './bucket';
import { createStoredBucket, NO_ROWS } from './test-bucket';

test("only writes a value again if it has changed or wasn't stored", async () => {
  const write = vi.fn(async () => {});
  const rows = { write, read: vi.fn(), readAll: vi.fn(), remove: vi.fn(), clear: vi.fn() };
  const bucket = new MemoryBucket(rows, [['theme', '"dark"']]);
  bucket.set('theme', 'dark');
  expect(write).not.toHaveBeenCalled();
  write.mockRejectedValueOnce('full');
  bucket.set('theme', 'light');
  // Lets the bucket handle the rejection and mark the key as unstored. Otherwise the next call
  // would find the same text in memory and skip the write.
  await Promise.resolve();
  bucket.set('theme', 'light');
  bucket.set('theme', 'light');
  expect(write).toHaveBeenCalledTimes(2);
});

test('also calls back with the answer or the error, for extensions', async () => {
  const callback = vi.fn();
  const bucket = createStoredBucket();
  await bucket.set('theme', 'dark', callback);
  await bucket.get('theme', callback);
  const broken = new StoredBucket({ ...NO_ROWS, read: () => Promise.reject('gone') });
  await broken.has('theme', callback).catch(() => {});
  // A failed call passes only the error, so its entry has one element.
  expect(callback.mock.calls).toEqual([[null, undefined], [null, 'dark'], ['gone']]);
});
