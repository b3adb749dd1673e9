import { isString } from 'lodash-es';
import { getProxyPrefix } from '../app/device/local-proxy';
import { buildEndpointUrl } from '../framework/api/urls';
import { app } from '../framework/app';
import { membersOf } from '../framework/utils/members';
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

/** Asks a server at the address that every version has, and returns the one that fits its present version. */
export async function findServerUrl(siteUrl: string): Promise<string | undefined> {
  const base = buildServerUrl(siteUrl, app.config.restVersion);
  const { platform, timeout } = app.api;
  const url = buildEndpointUrl(base, 'metadata', 'public', null, { type_filter: 'server_info', platform });
  const answer = await app.api.http.request({ url, headers: {}, timeout, dataType: 'json' });
  const { version } = membersOf(membersOf(answer).server_info);
  return isString(version) ? buildServerUrl(siteUrl, chooseRestVersion(version)) : undefined;
}

/** Returns whether a response came over HTTPS. */
export function isSecureAnswer(url: string): boolean {
  return isHttps(url.replace(getProxyPrefix(), ''));
}
