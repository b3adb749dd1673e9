import { app } from '../../framework/app';
import { askForSync } from '../errors/stale-metadata';
import { logError } from '../logger';
import type { AsyncBucket, SyncBucket } from '../stores/bucket';
import { withholdHashes } from './auth-store';
import { hideStartFailure, StorageError, showStartFailure } from './start-failure';

/** Buckets of the device's store, besides the app's cache. */
export interface AppStores {
  /** Data of dashlets. */
  dashlets?: AsyncBucket;
  /** Saved filters by module. */
  filters?: SyncBucket;
}

/** How long the start waits in silence for the store. */
const PATIENCE = 10_000;

/** Opens the device's store: the phone's database or the browser's storage. The cache uses it from then on. */
export async function initStores(): Promise<void> {
  // Some phones and browsers never say that they have no storage.
  const waiting = setTimeout(() => showStartFailure(new StorageError()), PATIENCE);
  try {
    await openStores();
    hideStartFailure();
  } catch (cause) {
    throw new StorageError(cause);
  } finally {
    clearTimeout(waiting);
  }
}

async function openStores(): Promise<void> {
  const { appId, env } = app.config;
  app.tarvo.stores = {};
  app.keyValueStore = app.isNative ? app.sqlKeyValueStore : app.localStorageKeyValueStore;
  await app.keyValueStore.open({
    name: `store-${appId}-${env}`,
    native: app.isNative,
    encrypt: false,
    forceEncryption: false,
  });
  await Promise.all([openCache(), openDashlets(), openFilters()]);
}

async function openCache(): Promise<void> {
  try {
    app.cache.store = await app.keyValueStore.initBucket({
      name: 'ac',
      onFollow: noticeNews,
    });
  } catch (error) {
    logError('Failed to init keyValueStore bucket: ', error);
    throw error;
  }
}

/**
 * Called when another tab has changed the stored data. Asks a signed-in user to sync if the metadata is outdated.
 * Others load the new metadata when they sign in.
 */
function noticeNews(): void {
  if (!app.api.isAuthenticated() || !app.metadata.isOutdated()) return;
  // The hashes are those of the other tab. With them, the sync would find nothing new.
  withholdHashes();
  askForSync();
}

async function openDashlets(): Promise<void> {
  app.tarvo.stores.dashlets = await app.keyValueStore.initBucket({ name: 'dashlet_data', async: true });
}

async function openFilters(): Promise<void> {
  app.tarvo.stores.filters = await app.keyValueStore.initBucket({ name: 'filters' });
}
