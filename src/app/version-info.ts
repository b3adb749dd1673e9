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

/** Returns the app's version without the build. `sdkVersion` has the form "61.0.736-1.4.2-2". */
export function getTarvoVersion(): string {
  return /^([^-]*)\.[^-.]*-/.exec(app.config.sdkVersion)?.[1] ?? '';
}
