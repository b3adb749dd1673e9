import type { SyncOptions } from './app';
import { app } from './app';
import { versionCompare } from './utils/versions';

type Step = (callback: (error?: unknown) => void) => void;

/** Brings the user, the metadata and the record classes up to date with the server. The first error ends it. */
export async function syncWithServer(options: SyncOptions): Promise<void> {
  if (!options.noUserUpdate) await storeLanguage(options.language);
  await finish((callback) => app.user.load(callback));
  const forceRefresh = options.forceRefresh || isInOtherLanguage();
  try {
    await finish((callback) => app.metadata.sync(callback, { ...options, forceRefresh }));
  } finally {
    // The app goes on with the metadata it has, so its records need their classes whatever came of the sync.
    app.data.declareModels();
  }
  switchExpressionsOff();
}

/** Tells the server the language that the user has chosen since the last sync. */
async function storeLanguage(chosen?: string): Promise<void> {
  const language = chosen ?? (app.cache.has('langHasChanged') ? app.lang.getLanguage() : undefined);
  if (!language) return;
  await finish((callback) => app.user.updateLanguage(language, callback));
  app.cache.cut('langHasChanged');
}

/** The labels that the app holds are not in the user's language, though their metadata may be unchanged. */
function isInOtherLanguage(): boolean {
  const language = app.lang.getLanguage();
  return !!language && !!app.user.get('preferences') && language !== app.user.getLanguage();
}

/** Servers below a version write formulas that the app doesn't understand. */
function switchExpressionsOff(): void {
  const { korvelLogic } = app.config;
  const { version } = app.metadata.getServerInfo();
  if (!versionCompare(version, korvelLogic.minServerVersion, '>=')) korvelLogic.enabled = false;
}

function finish(step: Step): Promise<void> {
  return new Promise((resolve, reject) => step((error) => (error ? reject(error) : resolve())));
}
