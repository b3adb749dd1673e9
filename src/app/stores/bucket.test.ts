import { expect, test, vi } from 'vitest';
import { MemoryBucket } from './bucket';

test('a value is stored again only when it is another one, or when it was not stored', async () => {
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
