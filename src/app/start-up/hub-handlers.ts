import { app } from '../../framework/app';
import type { Emitter } from '../../framework/emitter';
import type { AppEvents } from '../../framework/event-hub';
import type { NativeMessage } from '../../plugins/native-calls';
import { setSecureModeState } from '../device/secure-mode';
import { hideSplashScreen } from '../device/splash-screen';
import { setHTMLDirection } from '../device/text-direction';
import { followNetwork } from '../errors/error-alerts';
import { logError, logProd } from '../logger';
import { updateAuthStore } from './auth-store';
import { checkAppBuild } from './build-check';
import { callNamespacedListeners } from './namespaced-events';
import { onEncryptionComplete, onEncryptionStart, onOfflineFailure } from './offline-events';
import { deactivateMainMenu } from './start-app';
import { syncApp } from './sync-app';
import { onSyncComplete, onSyncError, onSyncStart } from './sync-events';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** The app runs in a new build for the first time. */
    'app:upgraded': [];
    'app:dashboards:changed': [];
    /** Filters were saved or deleted. The one with this id is to be used from now on. */
    'app:filters:changed': [id?: string];
    'app:list:fields:changed': [];
    /** The phone tells that its browser over the app can't show a page. */
    'childbrowser:error': [error?: unknown];
  }
}

type HubHandlers = { [Name in keyof AppEvents]?: (...args: AppEvents[Name]) => void };

/** What the app itself does when something has happened in it. */
export const hubHandlers: HubHandlers = {
  'app:init': onInit,
  'app:start': onStart,
  'app:login:success': onLoginSuccess,
  'app:sync': onSyncStart,
  'app:sync:complete': onSyncComplete,
  'app:sync:error': onSyncError,
  'app:logout': onLogout,
  'app:locale:change': setHTMLDirection,
  'app:dashboards:changed': onDashboardsChanged,
  nativeMessage: onNativeMessage,
  'network:changed': followNetwork,
  'offline:encryption:start': onEncryptionStart,
  'offline:encryption:complete': onEncryptionComplete,
  'offline:failure': onOfflineFailure,
};

/** Events that can be triggered on the application object as well as on the hub. */
export const globalEvents = [
  'app:orientation:changed',
  'nativeMessage',
  'app:upgraded',
  'app:dashboards:changed',
  'app:filters:changed',
  'app:list:fields:changed',
  'childbrowser:error',
] as const satisfies (keyof AppEvents)[];

export function listenToHub(): void {
  for (const name of globalEvents) app.events.register(name, app);
  const hub: Emitter = app.events;
  // The table is also the handlers' context: whoever replaces them takes them off by it.
  hub.on(hubHandlers, hubHandlers);
  hub.on('all', callNamespacedListeners);
}

/** The services run: brings back what the app knows of the user, and decides whether it has to sync. */
function onInit(): void {
  app.serverInfo = app.metadata.getServerInfo();
  checkAppBuild();
  app.userCache.restoreUser();
  app.lang.setCurrentLanguage(app.lang.getLanguage() ?? app.user.getLanguage() ?? 'en_us');
  // The metadata is stored as the server sent it.
  if (app.isSynced) app.hacks.hackModuleList();
  app.offlineProvider?.updateOfflineUserSetting();
  app.subpanelUtils.initSubpanels();
  app.data.declareModels();
  updateAuthStore();
  if (app.isSynced) app.contextMetaManager.initializeContextMeta();
  hideSplashScreen();
}

function onStart(): void {
  app.started = true;
}

function onLoginSuccess(): void {
  app.loginManager.handleLoginSuccess();
  setSecureModeState().catch(logError);
  syncApp();
}

/** Nothing of the user who leaves may show through for the next one. */
function onLogout(): void {
  app.alert.dismiss('logout');
  checkAppBuild({ isLoggedOut: true });
  app.localSecurityManager.toggleTouchIdOnLogin(false);
  app.data.declareModels();
  app.controller.clean({ disposeAll: true });
  deactivateMainMenu();
  app.calendarDataProvider?.reset();
  if (app.offlineEnabled) app.offlineProvider?.stop();
}

/** The server's administration can send a user to a screen of the app; a phone tells how a call is doing. */
function onNativeMessage(message: NativeMessage): void {
  logProd(`Received native message: ${JSON.stringify(message)}`);
  if (message.target === 'redirect' && message.path) app.controller.navigate(message.path);
  else if (message.target === 'telephony') app.telephony.callStateChanged(message.calls);
}

async function onDashboardsChanged(): Promise<void> {
  if (!app.api.isAuthenticated()) return;
  app.tarvo.dashboards.verifyDefaultView();
  if (!(await app.dialogs.showConfirm(app.lang.get('LBL_DASHBOARDS_CHANGED_PROMPT')))) return;
  app.alert.dismissAlerts();
  app.controller.navigateToDefaultView();
  app.controller.clean();
  app.tarvo.mainMenu?.render();
}
