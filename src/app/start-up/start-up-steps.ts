import { createRestClient } from '../../framework/api/create-rest-client';
import { TOKEN_KEYS } from '../../framework/api/tokens';
import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';
import { setFontSize } from '../device/font-size';
import { setSecureModeState } from '../device/secure-mode';
import { initTheme } from '../device/theme';
import { logDev, logError } from '../logger';
import { isTestBuild } from '../utils/connection';
import { completeClientInfo } from './client-info';
import { listenToDevice } from './lifecycle';
import { loadLocalLabels } from './local-labels';
import { listenToPhone } from './phone-events';
import { initStores } from './stores';

/** One thing to be done before the first screen. */
interface StartUpStep {
  name: string;
  run(): unknown;
}

/** What the services need before they start. */
const preInitSteps: StartUpStep[] = [
  { name: 'open the store', run: initStores },
  { name: 'find out what the device can do', run: () => app.supportedFeaturesDetector.init() },
  { name: 'know every address', run: () => app.navigation.manager.init() },
  { name: 'listen to the phone', run: listenToPhone },
  { name: 'read the tokens', run: readTokens },
  { name: 'describe the device', run: () => completeClientInfo(app.clientInfo) },
  { name: 'read the labels', run: readLabels },
];

const appInitSteps: StartUpStep[] = [
  { name: 'make the client of the server', run: () => app.augment('api', createRestClient()) },
  { name: 'start the services', run: () => app.init({ el: '#tarvo' }) },
  { name: 'load offline mode ahead', run: () => app.offlineProvider?.loadAhead() },
];

/** How the device looks and behaves. */
const postInitSteps: StartUpStep[] = [
  { name: 'listen to the device', run: listenToDevice },
  { name: 'apply the theme', run: initTheme },
  { name: 'apply the secure mode', run: () => setSecureModeState().catch(logError) },
  { name: 'apply the font size', run: () => setFontSize(app.loginManager.getSetting('fontSize')) },
  { name: 'follow the sign-in', run: followSignIn },
  { name: 'forget the calls of the last run', run: () => app.telephony.clearCallLog() },
  { name: 'forget the documents of the last run', run: () => app.deviceServices.removeCachedDoc() },
  { name: 'make errors for testers', run: loadErrorEmulator },
];

export const preInit = () => runSteps(preInitSteps);
export const appInit = () => runSteps(appInitSteps);

/** None of these steps needs another one: all are tried before it fails. */
export async function postInit(): Promise<void> {
  const failures: unknown[] = [];
  for (const step of postInitSteps) await runSteps([step]).catch((error) => failures.push(error));
  if (failures.length) throw new AggregateError(failures, 'The device is not as the user has set it up');
}

/** A failure ends the list. */
async function runSteps(steps: StartUpStep[]): Promise<void> {
  for (const { name, run } of steps) {
    logDev(`Start: ${name}`);
    await run();
  }
}

/** A phone keeps the tokens in its keychain. In a browser they end with the page. */
async function readTokens(): Promise<void> {
  const { keychain } = app;
  if (!app.isNative || !keychain) return;
  app.config.authStore = 'keychain';
  await Promise.all(Object.values(TOKEN_KEYS).map((token) => keychain.fetch(token)));
}

async function loadErrorEmulator(): Promise<void> {
  if (isTestBuild()) await app.areas.load('errorEmulator');
}

async function readLabels(): Promise<void> {
  if (app.isNative && app.config.transMap) await loadLocalLabels('strings/tarvo');
}

/** A single sign-on that has ended must start afresh, not with what its pages have stored. */
function followSignIn(): void {
  app.api.setRefreshTokenErrorCallback(() => {
    if (app.loginManager.getSetting('isSSO')) callNative('InAppBrowser', 'clearStorage').catch(() => {});
  });
}
