import { app } from '../../framework/app';
import type { SyncBucket } from './bucket';

/**
 * Moves what the app has stored into a new bucket: once what lies in the browser's local storage, and whatever
 * is in the old bucket.
 */
export function migrateKeyValueStore(newBucket: SyncBucket, oldBucket: SyncBucket): void {
  const prefix = `${app.config.env}:${app.config.appId}:`;
  const versionKey = `${prefix}store:version`;
  if (newBucket.get(versionKey) !== newBucket.version) {
    moveLocalStorage(prefix, newBucket);
    newBucket.set(versionKey, newBucket.version);
  }
  for (const [key, value] of Object.entries(oldBucket.getAll())) newBucket.set(key, value);
  oldBucket.cutAll();
}

function moveLocalStorage(prefix: string, bucket: SyncBucket): void {
  for (const [key, text] of Object.entries({ ...localStorage })) {
    if (!key.startsWith(prefix)) continue;
    bucket.set(key, parse(text));
    localStorage.removeItem(key);
  }
}

/** A text that is no JSON is a value too. */
function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
