import { app } from '../../framework/app';
import { deepCopy } from '../../framework/utils';

/**
 * Checks whether the stored metadata is still usable. If the app has a new build, or the metadata is missing, resets to
 * the metadata that ships with the app and requires a sync.
 */
export function checkAppBuild({ isLoggedOut = false } = {}): void {
  const { appBuild, cacheMeta } = app.config;
  const isOtherBuild = app.cache.get('app:build') !== appBuild;
  const isRebuilt = isOtherBuild || !cacheMeta || !app.metadata.isCached();
  if (isRebuilt) rebuildMetadata(isOtherBuild);
  if (isRebuilt || isLoggedOut) app.cache.set('app:synced', '0');
  app.isSynced = !isRebuilt && !isLoggedOut && app.cache.get('app:synced') === '1';
}

/** Whether the app can start with what it has stored, without its own metadata. */
export function isReadyToStart(): boolean {
  const { appBuild, cacheMeta } = app.config;
  const isSynced = app.cache.get('app:build') === appBuild && app.cache.get('app:synced') === '1';
  return isSynced && cacheMeta && app.metadata.isCurrent();
}

function rebuildMetadata(isOtherBuild: boolean): void {
  const hash = app.metadata.getHash();
  const metadata = deepCopy(app.baseMetadata);
  // With the old hash, the server can tell whether the metadata has changed.
  if (!isOtherBuild && hash) metadata._hash = hash;
  app.metadata.clearCache();
  app.cache.cut('user');
  app.metadata.set(metadata, false, true);
  app.cache.set('app:build', app.config.appBuild);
  app.trigger('app:upgraded');
  app.loginManager.handleAppUpgrade();
}
