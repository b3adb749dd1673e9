import type { AppConfig } from '../../framework/app';

/** Where an installation on a CRM server has its page, three folders below the server's own address. */
const SERVER_OF_PAGE = '../../..';

/** Adapts the settings to a plain web page: it belongs to one server, and keeps no records on the device. */
export function adaptToBrowser(config: AppConfig): void {
  config.siteUrl ||= SERVER_OF_PAGE;
  config.analytics = { isPendoEnabled: false };
  config.offline.dbEncryptionEnabled = false;
  if (config.scheme !== 'e2e') config.offline.enabled = false;
}
