import { app } from '../../framework/app';
import { BrowserStore } from '../../framework/cache/browser-store';
import type { SyncBucket } from './bucket';

/**
 * Moves stored data to a new bucket, which has it at once. Moves the data from `localStorage` once, and the data of the
 * old bucket each time. The old data is only removed when the new bucket has stored it, because the phone can close the
 * app in between.
 */
export async function migrateKeyValueStore(newBucket: SyncBucket, oldBucket: SyncBucket): Promise<void> {
  const prefix = `${app.config.env}:${app.config.appId}:`;
  const versionKey = `${prefix}store:version`;
  const browserStore = new BrowserStore();
  const isDone = newBucket.get(versionKey) === newBucket.version;
  const inBrowser = isDone ? [] : copyEntries(browserStore, newBucket, prefix);
  const inBucket = copyEntries(oldBucket, newBucket);
  await newBucket.whenStored();
  newBucket.set(versionKey, newBucket.version);
  for (const key of inBrowser) browserStore.cut(key);
  for (const key of inBucket) oldBucket.cut(key);
}

/** Returns the keys of the copied entries. */
function copyEntries(from: Pick<SyncBucket, 'getAll'>, to: Pick<SyncBucket, 'set'>, prefix = ''): string[] {
  const entries = Object.entries(from.getAll()).filter(([key]) => key.startsWith(prefix));
  for (const [key, value] of entries) to.set(key, value);
  return entries.map(([key]) => key);
}
