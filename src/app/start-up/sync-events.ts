import { HttpError } from '../../framework/api/http-error';
import { type AppSyncOptions, app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { logProd } from '../logger';
import { updateAuthStore, withholdHashes } from './auth-store';
import { holdChanges, releaseChanges } from './hold-changes';
import { reportInternalError } from './internal-error';
import { onAppSyncComplete } from './post-sync';
import { startApp } from './start-app';
import { syncApp } from './sync-app';

const PANEL = 'app:sync';
/** Milliseconds until the server may ask again for a sync that has failed. They double each time. */
const SHORTEST_RESPITE = 30_000;
const LONGEST_RESPITE = 5 * 60_000;
let respite = SHORTEST_RESPITE;

export function onSyncStart(): void {
  app.tarvo._isSyncing = true;
  app.overlayManager.show(PANEL, { template: 'preloader-panel' });
}

/** Updates everything that depends on the new metadata. */
export function onSyncComplete(): void {
  endSync();
  respite = SHORTEST_RESPITE;
  app.serverInfo = app.metadata.getServerInfo();
  app.loginManager.handleSyncComplete();
  app.hacks.hackModuleList();
  app.subpanelUtils.initSubpanels();
  app.hacks.hackAcls();
  app.userCache.saveUser();
  app.contextMetaManager.initializeContextMeta();
  app.enumOptionsManager.clearCache();
  updateAuthStore();
  app.mainMenuItemsStore.onSyncComplete();
  logProd('Tarvo app sync complete');
}

/**
 * Without a connection, or while the server is out of order, the app continues with what it knows. If it knows nothing
 * yet, or the server refuses the sync, the user can only try again or return to the login screen.
 */
export function onSyncError(error: unknown, options?: AppSyncOptions): void {
  const { code } = membersOf(error);
  if (error instanceof HttpError && code !== 'invalid_grant') {
    const isSynced = app.cache.get('app:synced') === '1';
    if (isSynced && !isStarting()) keepUnsynced();
    else if (isSynced && !error.isRefusal) continueUnsynced().catch(reportInternalError);
    else offerRetry(options);
    return;
  }
  endSync();
  if (code === 'cookie_error') app.loginManager.logout({ clear: true, isForced: true });
  else if (code === 'invalid_grant' && error instanceof HttpError) signInAgain(error);
  else showReason(error);
}

/** Otherwise the user has chosen another language, and the screen where they did so is still open. */
const isStarting = () => document.documentElement.classList.contains('syncApp');

/**
 * Returns to the stored data. On a weak connection, only the large response with the metadata may get lost. So the user is
 * asked again later, or when the connection has changed, not at the next request.
 */
function keepUnsynced(): void {
  endSync();
  app.isSynced = true;
  app.userCache.restoreUser();
  withholdHashes();
  holdChanges();
  setTimeout(expectQuestion, respite);
  respite = Math.min(respite * 2, LONGEST_RESPITE);
  app.events.once('network:changed', expectQuestion);
}

/** Starts as after a restart. */
async function continueUnsynced(): Promise<void> {
  keepUnsynced();
  // The sync has closed all screens, and with them the dashboards.
  app.tarvo.dashboards.reset();
  await onAppSyncComplete();
  // The start of offline mode has released them.
  holdChanges();
  document.documentElement.classList.remove('syncApp');
  startApp();
}

/** The server asks for a sync as soon as it sees the old hashes. */
function expectQuestion(): void {
  if (!app.isSynced) return;
  updateAuthStore();
  releaseChanges();
}

function endSync(): void {
  app.tarvo._isSyncing = false;
  app.tarvo._hasAskedForSync = false;
}

function signInAgain(error: HttpError): void {
  app.overlayManager.hide(PANEL);
  app.error.handleInvalidGrantError(error);
}

/** The sync stays active until the user answers. Otherwise another one could start and make the question pointless. */
async function offerRetry(options?: AppSyncOptions): Promise<void> {
  const question = app.dialogs.showConfirm(app.lang.get('LBL_MOBILE_META_SYNC_FAILED_RETRY'), {
    title: app.lang.get('ERR_GENERIC_TITLE'),
    buttonLabels: [app.lang.get('LBL_MOBILE_RELOGIN_BUTTON'), app.lang.get('LBL_YES')],
    safeButton: 2,
  });
  const isRetryWanted = await question.finally(endSync);
  app.alert.dismissAlerts();
  if (isRetryWanted) syncApp({ language: options?.language });
  else leave();
}

function showReason(error: unknown): void {
  app.dialogs.showAlert(describe(error), {
    title: app.lang.get('ERR_GENERIC_TITLE'),
    callback() {
      app.alert.dismissAlerts();
      leave();
    },
  });
}

function leave(): void {
  app.overlayManager.hide(PANEL, { animate: true });
  app.loginManager.logout({ isForced: true });
}

/** Returns the message for the user: why the app can't work with the server, or the error's own text. */
function describe(error: unknown): string {
  const { label, server_info } = membersOf(error);
  const { minServerVersion, supportedServerFlavors } = app.config;
  const context = {
    version: 'N/A',
    flavor: 'N/A',
    minVersion: minServerVersion,
    supportedFlavors: supportedServerFlavors.join(', '),
    ...membersOf(server_info),
  };
  if (label) return app.lang.get(String(label), undefined, context);
  return typeof error === 'string' ? error : app.lang.get('LBL_MOBILE_META_SYNC_FAILED');
}
