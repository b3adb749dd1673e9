import { APP_BUILD, APP_VERSION } from '../src/app/config/version.ts';
import type { LogLine, StorageInformation } from '../src/plugins/native-calls.ts';
import { getColorScheme } from './color-scheme.ts';
import { ask } from './dialogs.ts';
import { getSetting } from './settings.ts';
import type { Answers } from './stand-in-phone.ts';

export type PhonePlatform = 'ios' | 'android';

const MODELS = {
  ios: { osVersion: '18.5', model: 'iPhone17,1', modelName: 'iPhone 16 Pro' },
  android: { osVersion: '15', model: 'Pixel 9', modelName: 'Pixel 9' },
};

/** The user agent of each phone's web view. */
export const USER_AGENTS = {
  ios: 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148',
  android:
    'Mozilla/5.0 (Linux; Android 15; Pixel 9; wv) AppleWebKit/537.36 (KHTML, like Gecko) Version/4.0 Chrome/138.0.0.0 Mobile Safari/537.36',
};

/** A copy of the browser's console, because the app redirects the original to the phone. */
const browserConsole = { ...console };

/** Used when the browser doesn't report its space. More than the app ever needs. */
const UNKNOWN_SPACE = 1e10;

const UUID = '5e1f7c9a-3b52-4d0e-9a64-0d7c2f18b6e3';

/** Device information, and the device functions that the app controls. */
export function device(platform: PhonePlatform): Answers {
  const { osVersion, ...model } = MODELS[platform];
  return {
    App: {
      exit: leaveApp,
    },
    Clipboard: {
      copy: (text) => navigator.clipboard.writeText(text),
    },
    Console: log,
    Device: {
      getInfo: () => ({ uuid: UUID, version: osVersion }),
    },
    DeviceInfo: {
      getDeviceInfo: (details) => ({
        ...details,
        ...model,
        platform,
        appVersion: APP_VERSION,
        appBuild: APP_BUILD,
        bundleId: 'com.korvelcrm.tarvo',
        locale: navigator.language,
        faceIdSupported: platform === 'ios',
        touchIdSupported: platform === 'android',
      }),
      getNativeParam: (name) => nativeParameters[name](),
      forceColorScheme() {},
      setSecureModeState() {},
    },
    Logger: log,
    MDMPlugin: {
      watchManagedConfig() {},
      getManagedConfig: () => ({}),
    },
    NetworkActivity: {
      start() {},
      stop() {},
    },
    SplashScreen: {
      show() {},
      hide() {},
    },
    StatusBar: {
      setStyle(color) {
        document.querySelector('meta[name=theme-color]')?.setAttribute('content', color);
      },
    },
    StorageInfo: {
      getInfo: measureStorage,
    },
  };
}

/** A page can't close its own tab. */
async function leaveApp(): Promise<void> {
  await ask({ title: 'The app is closed', buttonLabels: ['Open it again'] });
  location.reload();
}

/** Databases and files together, because the browser only reports the sum. */
async function measureStorage(): Promise<StorageInformation> {
  // Pages served over plain http get no estimate.
  const { usage = 0, quota = UNKNOWN_SPACE } =
    'storage' in navigator ? await navigator.storage.estimate() : {};
  return { dbSize: usage, totalDiskSpace: quota, freeDiskSpace: quota - usage };
}

/** A browser has no log file to send. */
const log = {
  getLogFilename: () => '',
  write: ({ level, message }: LogLine) => browserConsole[level](...message),
};

const nativeParameters = {
  darkModeState: getColorScheme,
  cameraAccess: () => (getSetting('camera') === 'forbidden' ? 1 : 0),
  appDownloadUrl: () => '',
};
