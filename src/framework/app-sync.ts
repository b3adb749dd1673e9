import type { AppSyncOptions } from './app';
import { app } from './app';
import { versionCompare } from './utils/versions';

type Step = (callback: (error?: unknown) => void) => void;

/** Updates the user, the metadata and the record classes from the server. Stops at the first error. */
export async function syncWithServer(options: AppSyncOptions): Promise<void> {
  if (!options.noUserUpdate) await storeLanguage(options.language);
  await finish((callback) => app.user.load(callback));
  const forceRefresh = options.forceRefresh || isInOtherLanguage();
  try {
    await finish((callback) => app.metadata.sync(callback, { ...options, forceRefresh }));
  } finally {
    // If the sync failed, the app continues with the metadata it has, and its records need their classes.
    app.data.declareModels();
  }
  switchExpressionsOff();
}

/** Sends the language to the server if the user has chosen another one since the last sync. */
async function storeLanguage(chosen?: string): Promise<void> {
  const language = chosen ?? (app.cache.has('langHasChanged') ? app.lang.getLanguage() : undefined);
  if (!language) return;
  await finish((callback) => app.user.updateLanguage(language, callback));
  app.cache.cut('langHasChanged');
}

/** The app's labels aren't in the user's language. They have to be loaded even if the metadata hasn't changed. */
function isInOtherLanguage(): boolean {
  const language = app.lang.getLanguage();
  return !!language && !!app.user.get('preferences') && language !== app.user.getLanguage();
}

/** Older servers write formulas that the app doesn't understand. */
function switchExpressionsOff(): void {
  const { korvelLogic } = app.config;
  const { version } = app.metadata.getServerInfo();
  if (!versionCompare(version, korvelLogic.minServerVersion, '>=')) korvelLogic.enabled = false;
}

function finish(step: Step): Promise<void> {
  return new Promise((resolve, reject) => step((error) => (error ? reject(error) : resolve())));
}
