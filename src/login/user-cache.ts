import { updateAuthStore } from '../app/start-up/auth-store';
import { app } from '../framework/app';
import { membersOf } from '../framework/utils/members';

declare module '../framework/app' {
  interface Services {
    userCache: { saveUser: typeof saveUser; restoreUser: typeof restoreUser };
  }
}

const CACHE_KEY = 'user';

/** Stores the signed-in user for the next start of the app. */
export function saveUser(): void {
  app.cache.set(CACHE_KEY, app.user.toJSON());
  updateAuthStore();
  app.supportedFeaturesDetector.updateByUser();
}

/** Restores the user from the last start. */
export function restoreUser(): void {
  app.user.set(membersOf(app.cache.get(CACHE_KEY)));
  app.supportedFeaturesDetector.updateByUser();
}

/** Removes the stored user. */
export function forgetUser(): void {
  app.cache.cut('lang');
  app.user.clear();
  saveUser();
}

/** Whether the data on the device is that of another user than the signed-in one. */
export function isOtherUserStored(): boolean {
  const { id } = membersOf(app.cache.get(CACHE_KEY));
  return Boolean(id) && id !== app.user.get('id');
}
