import { app } from '../../framework/app';
import { BrowserStore } from '../../framework/cache/browser-store';
import type { SyncBucket } from './bucket';

/**
 * Moves stored data to a new bucket. Moves the data from `localStorage` once, and the data of the old bucket each time.
 */
export function migrateKeyValueStore(newBucket: SyncBucket, oldBucket: SyncBucket): void {
  const prefix = `${app.config.env}:${app.config.appId}:`;
  const versionKey = `${prefix}store:version`;
  if (newBucket.get(versionKey) !== newBucket.version) {
    moveEntries(new BrowserStore(), newBucket, prefix);
    newBucket.set(versionKey, newBucket.version);
  }
  moveEntries(oldBucket, newBucket);
}

function moveEntries(
  from: Pick<SyncBucket, 'getAll' | 'cut'>,
  to: Pick<SyncBucket, 'set'>,
  prefix = '',
): void {
  const entries = Object.entries(from.getAll()).filter(([key]) => key.startsWith(prefix));
  for (const [key, value] of entries) {
    to.set(key, value);
    from.cut(key);
  }
}
