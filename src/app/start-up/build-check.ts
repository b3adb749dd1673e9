import { app } from '../../framework/app';
import { deepCopy } from '../../framework/utils';

/**
 * Decides whether the metadata of the last run still serves. Another build of the app starts afresh with the
 * metadata that it ships, and syncs. So does an app whose metadata got lost.
 */
export function checkAppBuild({ isLoggedOut = false } = {}): void {
  const { appBuild, cacheMeta } = app.config;
  const isOtherBuild = app.cache.get('app:build') !== appBuild;
  const isRebuilt = isOtherBuild || !cacheMeta || !app.metadata.isCached();
  if (isRebuilt) rebuildMetadata(isOtherBuild);
  if (isRebuilt || isLoggedOut) app.cache.set('app:synced', '0');
  app.isSynced = !isRebuilt && !isLoggedOut && app.cache.get('app:synced') === '1';
}

function rebuildMetadata(isOtherBuild: boolean): void {
  const hash = app.metadata.getHash();
  const metadata = deepCopy(app.baseMetadata);
  // The server knows by the old hash whether anything has changed since.
  if (!isOtherBuild && hash) metadata._hash = hash;
  app.metadata.clearCache();
  app.cache.cut('user');
  app.metadata.set(metadata, false, true);
  app.cache.set('app:build', app.config.appBuild);
  app.trigger('app:upgraded');
  app.loginManager.handleAppUpgrade();
}
