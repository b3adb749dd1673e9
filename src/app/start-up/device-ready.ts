import { app } from '../../framework/app';
import { hasNativeBridge } from '../../plugins/native-bridge';
import { logError, logProd } from '../logger';
import { createClientInfo } from './client-info';
import { reportInternalError } from './internal-error';
import { onAppSyncComplete } from './post-sync';
import { startApp } from './start-app';
import { showStartFailure } from './start-failure';
import { appInit, postInit, preInit } from './start-up-steps';

/** The device is ready: starts the services, then shows the first screen. */
export async function deviceReady(): Promise<void> {
  logProd('Device is ready.');
  app.isNative = hasNativeBridge();
  app.tarvo.overrideConfig?.(app.config);
  app.clientInfo = createClientInfo();
  try {
    await preInit();
    await appInit();
    // The app works also when it doesn't look or behave in all as the user has set it up.
    await postInit().catch(reportInternalError);
    await showFirstScreen();
  } catch (error) {
    logError('Failed to init the app: ', error);
    showStartFailure(error);
  }
}

/** With metadata from the last run the app can be used at once; else the navigation finds out what is missing. */
async function showFirstScreen(): Promise<void> {
  if (!app.isSynced) {
    app.start();
    return;
  }
  await onAppSyncComplete();
  startApp();
}
