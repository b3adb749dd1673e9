import { app } from '../../framework/app';
import { setHTMLDirection } from '../device/text-direction';
import { logError, logProd } from '../logger';
import { reportInternalError } from './internal-error';

/** The progress panel stays this long after the work is done, so that the first screen is there when it goes. */
const PANEL_DELAY = 300;

/**
 * Brings everything that stands on the metadata up to date: after each sync, and at a start that needs none.
 * A failure doesn't keep the user from the app; the next start does all of it again.
 */
export async function onAppSyncComplete(): Promise<void> {
  logProd('Starting app synced');
  try {
    await app.migrationManager.start();
    app.supportedFeaturesDetector.updateByMetadata();
    app.analyticsPendo.initialize();
    app.callerId?.start().catch(logError);
    await startOfflineMode();
    // The user has gone back to the sign-in, for the sake of somebody else's changes.
    if (!app.isSynced) return;
    app.cache.set('app:synced', '1');
    setHTMLDirection();
    startDashboards();
    app.listLayouts.onSyncComplete();
    app.mapsApps.updateAvailableMapsApps().catch(logError);
  } catch (error) {
    reportInternalError(error);
  } finally {
    setTimeout(() => app.overlayManager.hide('app:sync', { animate: true }), PANEL_DELAY);
  }
}

/** The app works without its offline mode. */
async function startOfflineMode(): Promise<void> {
  await app.offlineProvider?.start().catch(logError);
}

/** Metadata of the last run also serves while nobody is signed in, and then there is nothing to fetch. */
function startDashboards(): void {
  const { dashboards } = app.tarvo;
  const canFetch = app.supportedFeatures.dashboards && app.api.isAuthenticated();
  if (!canFetch || dashboards.isStarted()) return;
  dashboards.start();
  dashboards.fetchDashboards({ notifyIfChanged: true }).catch(() => {});
}
