import { getProxyPrefix } from '../app/device/local-proxy';
import { app } from '../framework/app';
import { versionCompare } from '../framework/utils/versions';
import { isHttps } from './login-config';

/** The newest version of the interface that a server has, by the table of the configuration. */
export function chooseRestVersion(serverVersion: string | undefined): string {
  const { serverRestVersion, restVersion } = app.config;
  const [newest = ''] = Object.keys(serverRestVersion)
    .filter((since) => versionCompare(serverVersion, since, '>='))
    .sort((a, b) => versionCompare(b, a));
  return serverRestVersion[newest] ?? restVersion;
}

/** Base address of a version of a server's interface. */
export function buildServerUrl(siteUrl: string, restVersion: string): string {
  return `${getProxyPrefix()}${siteUrl}/rest/v${restVersion}`;
}

/** Whether an answer came over a secure connection. */
export function isSecureAnswer(url: string): boolean {
  return isHttps(url.replace(getProxyPrefix(), ''));
}
