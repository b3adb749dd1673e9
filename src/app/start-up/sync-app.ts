import { type AppSyncOptions, app } from '../../framework/app';
import { holdChanges } from './hold-changes';
import { reportInternalError } from './internal-error';
import { onAppSyncComplete } from './post-sync';
import { preloadDashboards, preloadPdfTemplates } from './preloads';
import { startApp } from './start-app';

/**
 * Updates everything that the server describes, then shows the first screen. Listeners of the sync events show the
 * progress and report failures. `language` is one that the user has just chosen.
 */
export async function syncApp({ language }: Pick<AppSyncOptions, 'language'> = {}): Promise<void> {
  const { classList } = document.documentElement;
  classList.add('syncApp');
  holdChanges();
  if (await fails(language)) return;
  try {
    app.loginManager.updateRestVersion();
    await preloadDashboards();
    await preloadPdfTemplates(['Quotes']);
  } catch (error) {
    reportInternalError(error);
  }
  await onAppSyncComplete();
  classList.remove('syncApp');
  if (app.isSynced) app.setupBuddyManager.show(startApp);
}

function fails(language?: string): Promise<boolean> {
  return new Promise((resolve) => {
    app.sync({
      language,
      forceRefresh: !app.config.cacheMeta,
      callback: (error) => resolve(Boolean(error)),
    });
  });
}
