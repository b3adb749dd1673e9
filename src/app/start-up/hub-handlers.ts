import { app } from '../../framework/app';
import type { Emitter } from '../../framework/emitter';
import type { AppEvents } from '../../framework/event-hub';
import type { NativeMessage } from '../../plugins/native-calls';
import { setSecureModeState } from '../device/secure-mode';
import { hideSplashScreen } from '../device/splash-screen';
import { setHTMLDirection } from '../device/text-direction';
import { closeNews } from '../errors/lasting-alert';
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
    /** A new build of the app runs for the first time. */
    'app:upgraded': [];
    'app:dashboards:changed': [];
    /** Filters were saved or deleted. The filter with this id becomes the active one. */
    'app:filters:changed': [id?: string];
    'app:list:fields:changed': [];
    /** The in-app browser can't show a page. */
    'childbrowser:error': [error?: unknown];
  }
}

type HubHandlers = { [Name in keyof AppEvents]?: (...args: AppEvents[Name]) => void };

/** The app's own event listeners. */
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
  'offline:encryption:start': onEncryptionStart,
  'offline:encryption:complete': onEncryptionComplete,
  'offline:failure': onOfflineFailure,
};

/** Events that can also be triggered on the application object. */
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
  // The table is also the listeners' context: extensions can remove them with it, and the hub tells them from others.
  app.events.owner = hubHandlers;
  hub.on(hubHandlers, hubHandlers);
  hub.on('all', callNamespacedListeners);
}

/** Called once the services run. Restores the user's data and decides whether the app must sync. */
function onInit(): void {
  app.serverInfo = app.metadata.getServerInfo();
  checkAppBuild();
  app.userCache.restoreUser();
  app.lang.setCurrentLanguage(app.lang.getLanguage() ?? app.user.getLanguage() ?? 'en_us');
  // The stored metadata still has the modules that this user may not see.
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

/** Removes everything that the next user must not see. */
function onLogout(): void {
  app.alert.dismiss('logout');
  closeNews();
  checkAppBuild({ isLoggedOut: true });
  app.localSecurityManager.toggleTouchIdOnLogin(false);
  app.data.declareModels();
  app.controller.clean({ disposeAll: true });
  deactivateMainMenu();
  app.calendarDataProvider?.reset();
  if (app.offlineEnabled) app.offlineProvider?.stop();
}

/**
 * Handles messages from the native side. The server's administration can open a screen of the app, and the phone
 * reports the state of calls.
 */
function onNativeMessage(message: NativeMessage): void {
  // The state of a call can come with its number.
  logProd('Received native message:', message.target);
  if (message.target === 'redirect' && message.path) app.controller.openFromOutside(message.path);
  else if (message.target === 'telephony') app.telephony.callStateChanged(message.calls);
}

async function onDashboardsChanged(): Promise<void> {
  await app.interruptions.untilFree();
  if (!app.api.isAuthenticated()) return;
  app.tarvo.dashboards.verifyDefaultView();
  if (!(await app.dialogs.showConfirm(app.lang.get('LBL_DASHBOARDS_CHANGED_PROMPT')))) return;
  app.alert.dismissAlerts();
  app.controller.navigateToDefaultView();
  // A form on top stays open while the user decides about what they have entered.
  app.controller.layoutManager._clean();
  app.tarvo.mainMenu?.render();
}
