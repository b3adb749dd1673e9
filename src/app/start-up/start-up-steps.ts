import { createRestClient } from '../../framework/api/create-rest-client';
import { TOKEN_KEYS } from '../../framework/api/tokens';
import { app } from '../../framework/app';
import { answerInTime } from '../../framework/utils/answer-in-time';
import { callNative } from '../../plugins/native-bridge';
import { setFontSize } from '../device/font-size';
import { setSecureModeState } from '../device/secure-mode';
import { initTheme } from '../device/theme';
import { logDev, logError } from '../logger';
import { isTestBuild } from '../utils/connection';
import { isReadyToStart } from './build-check';
import { completeClientInfo } from './client-info';
import { listenToDevice, watchDay } from './lifecycle';
import { loadLocalLabels } from './local-labels';
import { listenToPhone } from './phone-events';
import { initStores } from './stores';

/** A task that runs before the first screen. */
interface StartUpStep {
  name: string;
  run(): unknown;
}

/** Tasks that must finish before the services start. */
const preInitSteps: StartUpStep[] = [
  { name: 'ask the phone', run: askPhone },
  { name: 'detect the features of the device', run: () => app.supportedFeaturesDetector.init() },
  { name: 'register the routes', run: () => app.navigation.manager.init() },
  { name: 'listen to the phone', run: listenToPhone },
  { name: 'read the labels', run: readLabels },
];

const appInitSteps: StartUpStep[] = [
  { name: 'create the API client', run: () => app.augment('api', createRestClient()) },
  { name: 'choose the server', run: chooseServer },
  { name: 'load the metadata of the app', run: loadOwnMetadata },
  { name: 'start the services', run: startServices },
];

/** Tasks that set up the device's look and behavior. */
const postInitSteps: StartUpStep[] = [
  { name: 'listen to the device', run: listenToDevice },
  { name: 'watch the day', run: watchDay },
  { name: 'apply the theme', run: initTheme },
  { name: 'apply the secure mode', run: () => answerInTime(setSecureModeState()).catch(logError) },
  { name: 'apply the font size', run: () => setFontSize(app.loginManager.getSetting('fontSize')) },
  { name: 'watch the session', run: followSession },
  { name: 'clear the call log', run: () => app.telephony.clearCallLog() },
  { name: 'delete cached documents', run: deleteDocuments },
  { name: 'load the error emulator', run: loadErrorEmulator },
];

export const preInit = () => runSteps(preInitSteps);
export const appInit = () => runSteps(appInitSteps);

/** These steps are independent, so none waits for another. Runs all of them, then throws if any has failed. */
export async function postInit(): Promise<void> {
  const failures: unknown[] = [];
  await Promise.all(postInitSteps.map((step) => runSteps([step]).catch((error) => failures.push(error))));
  if (failures.length) throw new AggregateError(failures, 'Failed to apply the device settings');
}

/** Stops at the first failure. */
async function runSteps(steps: StartUpStep[]): Promise<void> {
  for (const { name, run } of steps) {
    logDev(`Start: ${name}`);
    await run();
  }
}

/** The phone can answer all of this at the same time. */
async function askPhone(): Promise<void> {
  app.offlineProvider?.loadCode();
  await Promise.all([initStores(), readTokens(), completeClientInfo(app.clientInfo)]);
}

/** A phone stores the tokens in its keychain. In a browser they are lost when the page closes. */
async function readTokens(): Promise<void> {
  const { keychain } = app;
  if (!app.isNative || !keychain) return;
  app.config.authStore = 'keychain';
  await Promise.all(Object.values(TOKEN_KEYS).map((token) => keychain.fetch(token)));
}

/** The services start after the requests for styles and public metadata, which already need the current server. */
function chooseServer(): void {
  const { loadCss, syncConfig } = app.config;
  if (!loadCss && !syncConfig) return;
  app.cache.init();
  app.loginManager.init();
  // Until the user has entered a server, a phone has none to ask.
  if (app.isNative && !app.config.siteUrl) app.setConfig({ loadCss: undefined, syncConfig: false });
}

async function loadOwnMetadata(): Promise<void> {
  app.cache.init();
  if (!isReadyToStart()) await app.metadata.prepare();
}

/** Waits until the services run. They don't if the server refuses the public metadata. */
function startServices(): Promise<void> {
  return new Promise((resolve, reject) => {
    app.init({ el: '#tarvo', callback: () => resolve(), onFailure: reject });
  });
}

async function loadErrorEmulator(): Promise<void> {
  if (isTestBuild()) await app.areas.load('errorEmulator');
}

/** What the user has viewed or passed on to other apps. */
function deleteDocuments(): void {
  app.deviceServices.removeCachedDoc();
  app.localFileStore.clearViewerCache().catch(logError);
}

async function readLabels(): Promise<void> {
  if (app.isNative && app.config.transMap) await loadLocalLabels('strings/tarvo');
}

/**
 * When the session has ended, opens the login screen, even if the refused request ran in the background or its screen
 * shows failures itself. After single sign-on, also clears the browser's storage so that the next sign-in starts fresh.
 */
function followSession(): void {
  app.api.setRefreshTokenErrorCallback((refusal) => {
    if (app.loginManager.getSetting('isSSO')) callNative('InAppBrowser', 'clearStorage').catch(() => {});
    app.error.handleInvalidGrantError(refusal);
  });
}
