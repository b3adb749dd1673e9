import { getProxyPrefix } from '../app/device/local-proxy';
import { app } from '../framework/app';
import { versionCompare } from '../framework/utils/versions';
import { isHttps } from './login-config';

/** Returns the newest REST version that a server supports, according to the configuration. */
export function chooseRestVersion(serverVersion: string | undefined): string {
  const { serverRestVersion, restVersion } = app.config;
  const [newest = ''] = Object.keys(serverRestVersion)
    .filter((since) => versionCompare(serverVersion, since, '>='))
    .sort((a, b) => versionCompare(b, a));
  return serverRestVersion[newest] ?? restVersion;
}

/** Returns the base address of a server's REST interface for a version. */
export function buildServerUrl(siteUrl: string, restVersion: string): string {
  return `${getProxyPrefix()}${siteUrl}/rest/v${restVersion}`;
}

/** Returns whether a response came over HTTPS. */
export function isSecureAnswer(url: string): boolean {
  return isHttps(url.replace(getProxyPrefix(), ''));
}
