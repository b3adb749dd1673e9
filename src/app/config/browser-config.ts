import type { AppConfig } from '../../framework/app';
import { resolveUrl } from '../../framework/utils/urls';

/** The page is installed on a CRM server, three folders below the server's address. */
export const SERVER_OF_PAGE = '../../..';

/** The whole address of a server, for users to read. A web page may only know it relative to itself. */
export function completeAddress(siteUrl: string): string {
  return siteUrl.startsWith('..') ? resolveUrl(siteUrl, location.href).replace(/\/$/, '') : siteUrl;
}

/** Adapts the settings to a plain web page, which belongs to one server and keeps no records on the device. */
export function adaptToBrowser(config: AppConfig): void {
  config.siteUrl ||= SERVER_OF_PAGE;
  config.analytics = { isPendoEnabled: false };
  config.offline.dbEncryptionEnabled = false;
  if (config.scheme !== 'e2e') config.offline.enabled = false;
}
