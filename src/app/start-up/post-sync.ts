import { app } from '../../framework/app';
import { setHTMLDirection } from '../device/text-direction';
import { logError, logProd } from '../logger';
import { reportInternalError } from './internal-error';

/** Delay before the progress panel closes, so that the first screen is ready behind it. */
const PANEL_DELAY = 300;

/**
 * Updates everything that depends on the metadata. Runs after each sync, and at starts that need no sync. If it fails,
 * the user can still use the app, and the next start tries again.
 */
export async function onAppSyncComplete(): Promise<void> {
  logProd('Starting app synced');
  try {
    await app.migrationManager.start();
    app.supportedFeaturesDetector.updateByMetadata();
    app.analyticsPendo.initialize();
    await startOfflineMode();
    // The user has chosen to return to the login screen because of another user's unsent changes.
    if (!app.isSynced) return;
    app.cache.set('app:synced', '1');
    setHTMLDirection();
    startDashboards();
    app.listLayouts.onSyncComplete();
    app.events.once('app:view:ready', startBackgroundWork);
  } catch (error) {
    reportInternalError(error);
  } finally {
    setTimeout(() => app.overlayManager.hide('app:sync', { animate: true }), PANEL_DELAY);
  }
}

/** The first screen doesn't need any of this, and appears sooner without it. */
function startBackgroundWork(): void {
  app.callerId?.start().catch(logError);
  app.mapsApps.updateAvailableMapsApps().catch(logError);
}

/** If offline mode fails to start, the app works without it. */
async function startOfflineMode(): Promise<void> {
  await app.offlineProvider?.start().catch(logError);
}

/** Stored metadata can be used without a sign-in, but then the server returns no dashboards. */
function startDashboards(): void {
  const { dashboards } = app.tarvo;
  const canFetch = app.supportedFeatures.dashboards && app.api.isAuthenticated();
  if (!canFetch || dashboards.isStarted()) return;
  dashboards.start();
  app.events.once('app:view:ready', () => {
    dashboards.fetchDashboards({ notifyIfChanged: true }).catch(() => {});
  });
}
