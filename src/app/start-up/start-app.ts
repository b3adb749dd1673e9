import { app } from '../../framework/app';
import { tellOfInterruptedUploads } from '../errors/interrupted-uploads';
import { logError, logProd } from '../logger';
import { readSetting } from '../stores/general-settings';
import { openPendingFile } from './imported-files';

/**
 * Shows the main menu and the screen of the current address, or the start screen. If the app was closed while the user was
 * writing, the form opens first.
 */
export async function startApp(): Promise<void> {
  logProd('Starting app');
  const hasDrafts = app.isSynced && app.api.isAuthenticated() && readSetting('hasDrafts');
  if (hasDrafts) await returnToDrafts().catch(logError);
  app.events.once('app:view:ready', () => app.pushNotifications.initialize().catch(logError));
  initMainMenu();
  if (app.started) {
    app.navigation.history.restore();
    app.router.refresh();
  } else {
    app.start();
  }
  if (!app.isSynced) return;
  openPendingFile();
  tellOfInterruptedUploads().catch(logError);
}

async function returnToDrafts(): Promise<void> {
  await app.areas.load('forms');
  await app.drafts?.comeBack();
}

/** Starts the main menu for the user who has just signed in. The menu itself is only created once. */
export function initMainMenu(): void {
  const { tarvo } = app;
  const menuClass = app.componentRegistry.getViewClass('main-menu');
  if (tarvo.mainMenu) tarvo.mainMenu.unbindGlobalEvents();
  else if (menuClass) tarvo.mainMenu = app.view.createView({ name: menuClass, el: '#menu-left' });
  tarvo.mainMenu?.bindGlobalEvents();
  tarvo.mainMenu?.start();
}

/** Stops the main menu's listeners while no user is signed in. */
export function deactivateMainMenu(): void {
  app.tarvo.mainMenu?.unbindGlobalEvents();
}
