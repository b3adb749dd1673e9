import { app } from '../../framework/app';
import { tellOfInterruptedUploads } from '../errors/interrupted-uploads';
import { logError, logProd } from '../logger';
import { openPendingFile } from './imported-files';

/** Shows the main menu and the screen of the current address, or the start screen. */
export function startApp(): void {
  logProd('Starting app');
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
