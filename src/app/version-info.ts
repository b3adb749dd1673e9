import { app } from '../framework/app';
import { buildWebPageUrl } from '../framework/utils/urls';

/** The app's version and build, with what tells a test build from others, such as "61.0.736 (qa) rc1". */
export function getProductVersion(): string {
  const { productVersion, productBuild } = app.clientInfo.app;
  const { env, buildTag } = app.config;
  const marks = [env !== 'prod' && `(${env})`, buildTag];
  return [`${productVersion}.${productBuild}`, ...marks].filter(Boolean).join(' ');
}

/** The server's version and edition; "N/A" without a sign-in. */
export function getServerVersion(): string {
  const { version, flavor } = app.metadata.getServerInfo();
  return version && app.api.isAuthenticated() ? `${version} ${flavor}` : 'N/A';
}

/** Address of the server's own web pages, for those who prefer them. */
export function getDesktopUrl(route?: string): string {
  return buildWebPageUrl(route);
}

/** The app's version alone: `sdkVersion` reads "61.0.736-1.4.2-2", with the build behind it. */
export function getTarvoVersion(): string {
  return /^([^-]*)\.[^-.]*-/.exec(app.config.sdkVersion)?.[1] ?? '';
}
