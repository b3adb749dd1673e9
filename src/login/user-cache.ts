import { isEqual } from 'lodash-es';
import { logError } from '../app/logger';
import { updateAuthStore } from '../app/start-up/auth-store';
import type { UserAttributes } from '../framework/access/user';
import { app } from '../framework/app';
import { INCOMPLETE_HASH } from '../framework/metadata/metadata-cache';
import { membersOf } from '../framework/utils/members';

declare module '../framework/app' {
  interface Services {
    userCache: { saveUser: typeof saveUser; restoreUser: typeof restoreUser };
  }
}

const CACHE_KEY = 'user';
/** The hash of the metadata that the stored user's modules and rights were adapted to. */
const METADATA_KEY = 'user:metadata';

/** The user whose data the device has. */
export function getStoredUser(): UserAttributes {
  return membersOf(app.cache.get(CACHE_KEY)); // `saveUser` wrote it
}

/** Stores the signed-in user for the next start of the app. */
export function saveUser(): void {
  const { acl } = getStoredUser();
  // The stored answers of dashlets can have what the user may no longer see.
  if (acl && !isEqual(acl, app.user.getAcls())) app.tarvo.stores.dashlets?.cutAll().catch(logError);
  app.cache.set(CACHE_KEY, app.user.toJSON());
  app.cache.set(METADATA_KEY, app.metadata.getHash());
  if (app.user.id) app.api.nameUser(app.user.id);
  updateAuthStore();
  app.supportedFeaturesDetector.updateByUser();
}

/** Restores the user from the last start. */
export function restoreUser(): void {
  app.user.set(membersOf(app.cache.get(CACHE_KEY)));
  // The device has lost the stored user. Without one, the waiting changes would count as somebody else's.
  if (!app.user.id) {
    app.isSynced = false;
    app.cache.set('app:synced', '0');
  }
  // The app was closed during a sync, when it had stored the new metadata but not the user.
  const hash = app.cache.get(METADATA_KEY);
  if (hash && hash !== app.metadata.getHash()) app.user.set({ _hash: INCOMPLETE_HASH });
  app.supportedFeaturesDetector.updateByUser();
}

/** Removes the stored user. The app can't start without one, so it needs a complete sync first. */
export function forgetUser(): void {
  app.cache.set('app:synced', '0');
  app.cache.cut('lang');
  app.user.clear();
  saveUser();
}

/** Whether the data on the device is that of another user than the signed-in one. */
export function isOtherUserStored(): boolean {
  const { id } = getStoredUser();
  return Boolean(id) && id !== app.user.get('id');
}
