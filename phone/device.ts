import { APP_BUILD, APP_VERSION } from '../src/app/config/version.ts';
import type { StorageInformation } from '../src/plugins/native-calls.ts';
import { ask } from './dialogs.ts';
import type { Answers } from './stand-in-phone.ts';

export type PhonePlatform = 'ios' | 'android';

const MODELS = {
  ios: { osVersion: '18.5', model: 'iPhone17,1', modelName: 'iPhone 16 Pro' },
  android: { osVersion: '15', model: 'Pixel 9', modelName: 'Pixel 9' },
};

const UUID = '5e1f7c9a-3b52-4d0e-9a64-0d7c2f18b6e3';

/** What the phone says about itself, and the parts of it that the app switches. */
export function device(platform: PhonePlatform): Answers {
  const { osVersion, ...model } = MODELS[platform];
  return {
    App: {
      exit: leaveApp,
    },
    Clipboard: {
      copy: (text) => navigator.clipboard.writeText(text),
    },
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
    FileViewerPlugin: {
      deleteFile() {},
      deleteAll() {},
      getImportedFileInfo: () => undefined,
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

/** Databases and files together: the browser doesn't tell them apart. */
async function measureStorage(): Promise<StorageInformation> {
  const { usage = 0, quota = 0 } = await navigator.storage.estimate();
  return { dbSize: usage, totalDiskSpace: quota, freeDiskSpace: quota - usage };
}

const nativeParameters = {
  darkModeState: () => (matchMedia('(prefers-color-scheme: dark)').matches ? 2 : 1),
  cameraAccess: () => 0,
  appDownloadUrl: () => '',
};
