/*
 * Checks what the migration copies to a new bucket, what it removes from `localStorage` and the
 * old bucket, and what a failed write leaves behind. The buckets are memory buckets whose rows
 * store nothing, so the values they return come from their copies in memory.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { createConfig } from '../config/config';
import { type BucketRows, MemoryBucket, type SyncBucket } from './bucket';
import { migrateKeyValueStore } from './migrate-key-value-store';

const rows: BucketRows = {
  read: async () => undefined,
  readAll: async () => [],
  write: async () => {},
  remove: async () => {},
  clear: async () => {},
};

function bucket(values: Record<string, unknown> = {}): SyncBucket {
  const filled = new MemoryBucket(rows, []);
  for (const [key, value] of Object.entries(values)) filled.set(key, value);
  return filled;
}

// Tests in other tabs use the same storage.
afterEach(() => {
  for (const key of ['other', 'prod:tarvo:lang']) localStorage.removeItem(key);
});

test('moves the old bucket each time and the browser storage once', async () => {
  app.config = createConfig();
  localStorage.setItem('prod:tarvo:lang', '"de_DE"');
  // Lacks the prefix "prod:tarvo:", so it must stay where it is.
  localStorage.setItem('other', '1');
  const target = bucket();
  const old = bucket({ a: [1] });

  await migrateKeyValueStore(target, old);
  expect(target.getAll()).toEqual({ 'prod:tarvo:lang': 'de_DE', 'prod:tarvo:store:version': 1, a: [1] });
  expect(old.getAll()).toEqual({});
  expect(localStorage).toMatchObject({ other: '1' });
  expect(localStorage).not.toHaveProperty('prod:tarvo:lang');

  // The target now holds version 1, so the migration no longer looks at `localStorage`, and
  // "fr_FR" doesn't replace "de_DE".
  localStorage.setItem('prod:tarvo:lang', '"fr_FR"');
  await migrateKeyValueStore(target, bucket({ b: 2 }));
  expect(target.getAll()).toMatchObject({ 'prod:tarvo:lang': 'de_DE', b: 2 });
});

test('keeps the old data until the new bucket has stored it, and tries again after a failure', async () => {
  app.config = createConfig();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  localStorage.setItem('prod:tarvo:lang', '"de_DE"');
  const old = bucket({ a: [1] });
  // The first write is that of the language, because the browser's entries are copied before those
  // of the old bucket.
  const write = vi.fn().mockRejectedValueOnce(new Error('full')).mockResolvedValue(undefined);
  const target = new MemoryBucket({ ...rows, write }, []);

  const moving = migrateKeyValueStore(target, old);
  // Runs before the migration is awaited, because the new bucket must have the values at once.
  expect(target.getAll()).toMatchObject({ 'prod:tarvo:lang': 'de_DE', a: [1] });
  await expect(moving).rejects.toThrow('full');
  expect([localStorage.getItem('prod:tarvo:lang'), old.getAll()]).toEqual(['"de_DE"', { a: [1] }]);

  // The failed run stored no version, so this one copies the browser's entries again.
  await migrateKeyValueStore(target, old);
  expect([localStorage.getItem('prod:tarvo:lang'), old.getAll()]).toEqual([null, {}]);
});
