import { omit, pick } from 'lodash-es';
import { app } from '../../framework/app';
import type { Platform } from '../../framework/utils/platform';
import { callNative } from '../../plugins/native-bridge';
import type { DeviceInformation } from '../../plugins/native-calls';
import { logError } from '../logger';
import { getTarvoVersion } from '../version-info';

/** What the app tells servers and support about itself. */
export interface ClientInfo {
  app: {
    name: string;
    rebrandName: string;
    version: string;
    sdkVersion: string;
    isNative: boolean;
    productVersion?: string;
    productBuild?: string;
    bundleId?: string;
  };
  /** A phone describes itself. For a browser, only the operating system is known. Empty until the app has asked. */
  device: Partial<Omit<DeviceInformation, 'appVersion' | 'appBuild' | 'bundleId'> & Platform>;
  browser: Partial<Platform> & { userAgent: string };
}

declare module '../../framework/app' {
  interface Services {
    clientInfo: ClientInfo;
  }
}

/** Creates the information that is available before the device is asked. */
export function createClientInfo(): ClientInfo {
  const { appId, appName, sdkVersion } = app.config;
  return {
    app: {
      name: appId,
      rebrandName: appName,
      version: getTarvoVersion(),
      sdkVersion,
      isNative: app.isNative,
    },
    device: {},
    browser: {
      ...pick(app.platform, 'desktop', 'chromeMobile', 'chromeWeb'),
      userAgent: navigator.userAgent,
    },
  };
}

/** Adds the details that the phone reports, or those of the browser if the phone doesn't answer. */
export async function completeClientInfo(info: ClientInfo): Promise<void> {
  const details = app.isNative && (await askPhone().catch(logError));
  if (details) {
    const { appVersion: productVersion, appBuild: productBuild, bundleId } = details;
    Object.assign(info.app, { productVersion, productBuild, bundleId });
    info.device = omit(details, 'appVersion', 'appBuild', 'bundleId');
  } else {
    const { appVersion: productVersion, appBuild: productBuild } = app.config;
    Object.assign(info.app, { productVersion, productBuild });
    info.device = pick(app.platform, 'ios', 'android', 'version', 'phone', 'tablet');
  }
}

async function askPhone(): Promise<DeviceInformation> {
  const { uuid, version } = await callNative('Device', 'getInfo');
  return callNative('DeviceInfo', 'getDeviceInfo', { uuid, osVersion: version });
}
