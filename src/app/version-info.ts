import { app } from '../framework/app';
import { buildWebPageUrl } from '../framework/utils/urls';

/** Returns the app's version and build. Test builds add more details, as in "61.0.736 (qa) rc1". */
export function getProductVersion(): string {
  const { productVersion, productBuild } = app.clientInfo.app;
  const { env, buildTag } = app.config;
  const marks = [env !== 'prod' && `(${env})`, buildTag];
  return [`${productVersion}.${productBuild}`, ...marks].filter(Boolean).join(' ');
}

/** Returns the server's version and edition, or "N/A" without a sign-in. */
export function getServerVersion(): string {
  const { version, flavor } = app.metadata.getServerInfo();
  return version && app.api.isAuthenticated() ? `${version} ${flavor}` : 'N/A';
}

/** Returns the address of the server's own web pages, for users who prefer them. */
export function getDesktopUrl(route?: string): string {
  return buildWebPageUrl(route);
}

/** The SDK version has the form "61.0.736-1.4.2-2": the app's version and build, the tools' version, the API level. */
const SDK_VERSION = /^(?<version>[^-]*)\.(?<build>[^-.]*)-(?:(?<tools>.*)-)?(?<apiLevel>.*)$/;

function readSdkVersion(part: 'version' | 'build' | 'tools' | 'apiLevel'): string {
  return SDK_VERSION.exec(app.config.sdkVersion)?.groups?.[part] ?? '';
}

/** Returns the app's version without the build. */
export function getTarvoVersion(): string {
  return readSdkVersion('version');
}

/** For extensions that depend on a version of the app or the server. */
export const versionInfo = {
  getProductVersion,
  getServerVersion,
  getDesktopUrl,
  getTarvoVersion,
  getTarvoBuild: () => readSdkVersion('build'),
  getToolsVersion: () => readSdkVersion('tools'),
  getApiLevel: () => readSdkVersion('apiLevel'),
  getSdkVersion: () => app.config.sdkVersion,
};

declare module '../framework/app' {
  interface Services {
    versionInfo: typeof versionInfo;
  }
}
