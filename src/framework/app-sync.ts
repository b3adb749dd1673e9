import { once } from 'lodash-es';
import type { AppSyncOptions } from './app';
import { app } from './app';
import { versionCompare } from './utils/versions';

type Step = (callback: (error?: unknown) => void) => void;

/** Updates the user, the metadata and the record classes from the server. Stops at the first error. */
export async function syncWithServer(options: AppSyncOptions): Promise<void> {
  await finish((callback) => app.user.load(callback));
  const chosen = options.noUserUpdate ? undefined : getChosenLanguage(options);
  const language = chosen ?? options.language;
  const forceRefresh = options.forceRefresh || Boolean(chosen) || isInOtherLanguage();
  const beforeChange = once(() => storeLanguage(chosen));
  try {
    await finish((done) => app.metadata.sync(done, { ...options, language, forceRefresh, beforeChange }));
    // The server may have sent no labels.
    await beforeChange();
  } finally {
    // If the sync failed, the app continues with the metadata it has, and its records need their classes.
    app.data.declareModels();
  }
  switchExpressionsOff();
}

/** The language that the user has chosen since the last sync. */
function getChosenLanguage({ language }: AppSyncOptions): string | undefined {
  return language ?? (app.cache.has('langHasChanged') ? app.lang.getLanguage() : undefined);
}

/** Sends the user's choice to the server. The app has its labels by now, so both have the same language afterwards. */
async function storeLanguage(language?: string): Promise<void> {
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
