import type { AppConfig } from '../../framework/app';

/** The page is installed on a CRM server, three folders below the server's address. */
export const SERVER_OF_PAGE = '../../..';

/** Adapts the settings to a plain web page, which belongs to one server and keeps no records on the device. */
export function adaptToBrowser(config: AppConfig): void {
  config.siteUrl ||= SERVER_OF_PAGE;
  config.analytics = { isPendoEnabled: false };
  config.offline.dbEncryptionEnabled = false;
  if (config.scheme !== 'e2e') config.offline.enabled = false;
}
