import { app } from '../../framework/app';
import { hasNativeBridge } from '../../plugins/native-bridge';
import { logError, logProd } from '../logger';
import { createClientInfo } from './client-info';
import { reportInternalError } from './internal-error';
import { overrideConfig } from './override-config';
import { onAppSyncComplete } from './post-sync';
import { startApp } from './start-app';
import { showStartFailure } from './start-failure';
import { appInit, postInit, preInit } from './start-up-steps';

/** Called when the device is ready. Starts the services and shows the first screen. */
export async function deviceReady(): Promise<void> {
  logProd('Device is ready.');
  app.isNative = hasNativeBridge();
  overrideConfig();
  app.clientInfo = createClientInfo();
  // The phone may already ask for a screen.
  const admitInterruptions = app.interruptions.hold();
  try {
    await preInit();
    await appInit();
    admitInterruptions();
    // If the user's device settings can't be applied, the app still works.
    await postInit().catch(reportInternalError);
    await showFirstScreen();
  } catch (error) {
    logError('Failed to init the app: ', error);
    showStartFailure(error);
  }
}

/** With stored metadata, the app can be used at once. Otherwise the navigation finds out what is missing. */
async function showFirstScreen(): Promise<void> {
  if (!app.isSynced) {
    app.start();
    return;
  }
  await onAppSyncComplete();
  app.setupBuddyManager.showLast(startApp);
}
