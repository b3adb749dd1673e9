import { isFunction, isObject } from 'lodash-es';
import { app } from '../../framework/app';
import { addCrashReportBreadcrumb } from '../../framework/breadcrumbs';
import type { ImportedFile } from '../../plugins/native-calls';
import { closeKeyboard } from '../device/close-keyboard';
import { logProd } from '../logger';
import { onFileImportEvent } from './imported-files';
import { startApp } from './start-app';

/** Listeners for the device's events, which arrive on the document. */
const deviceEvents: Record<string, (event: Event & Partial<ImportedFile>) => void> = {
  pause: onPause,
  resume: onResume,
  memoryWarning: onMemoryWarning,
  backbutton: onBackButtonClicked,
  // The event itself has the members that describe the file.
  onFileImportEvent,
};

/** How often an open app looks whether the day has changed, in milliseconds. */
const DAY_CHECK_INTERVAL = 60_000;

export function listenToDevice(): void {
  for (const [name, handler] of Object.entries(deviceEvents)) document.addEventListener(name, handler);
}

/** Reloads the screens of an app that stays open overnight or on a flight. In the background, it waits for its return. */
export function watchDay(): void {
  setInterval(() => {
    if (!document.hidden) app.controller.layoutManager.reloadOldScreens();
  }, DAY_CHECK_INTERVAL);
}

/** The app moves to the background. */
export function onPause(event?: Event): void {
  logProd('App was paused', event);
  addCrashReportBreadcrumb('onPause');
  app.tarvo.timePaused = Date.now();
  tellServices('onAppPause');
  app.controller.layoutManager.onAppPause();
}

/** The app returns to the foreground. Notifies the screens last, when the services they use are up to date. */
export async function onResume(event?: Event): Promise<void> {
  logProd('App resumed: ', (Date.now() - app.tarvo.timePaused) / 1000, event);
  addCrashReportBreadcrumb('onResume');
  tellServices('onAppResume');
  if (app.isSynced && app.setupBuddyManager.isActive()) app.setupBuddyManager.resume(startApp);
  await app.mapsApps.updateAvailableMapsApps().catch(() => {});
  app.controller.layoutManager.onAppResume();
}

/** Only disposes hidden layouts. A form on top of the screen may contain unsaved input. */
export function onMemoryWarning(): void {
  logProd('App received memory warning');
  addCrashReportBreadcrumb('onMemoryWarning');
  app.controller.layoutManager._clean();
}

/** Handles the device's Back button. Ignores it while an overlay covers the whole app. */
export function onBackButtonClicked(): void {
  if (app.overlayManager.isActiveGlobal()) return;
  app.alert.dismissAlerts();
  closeKeyboard();
  app.controller.handleBackButton();
}

function tellServices(hook: 'onAppPause' | 'onAppResume'): void {
  for (const service of Object.values(app.modules)) {
    const handler: unknown = isObject(service) ? Reflect.get(service, hook) : undefined;
    if (isFunction(handler)) handler.call(service);
  }
}
