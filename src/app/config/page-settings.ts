import type { ConfigChanges } from './config';

/** Id of the page element that holds settings: `<script type="application/json" id="settings">`. */
export const SETTINGS_ID = 'settings';

/**
 * Reads the settings embedded in the page, so that an administrator can configure the app without rebuilding it. A
 * server address may be relative to the page: "/" is the server that hosts the page.
 */
export function readPageSettings(page: Document = document): ConfigChanges {
  const text = page.getElementById(SETTINGS_ID)?.textContent;
  if (!text?.trim()) return {};
  const settings: ConfigChanges = JSON.parse(text);
  const { siteUrl, loginSettings } = settings;
  if (siteUrl) settings.siteUrl = toAbsolute(siteUrl, page);
  if (loginSettings?.defaultServerUrl) {
    loginSettings.defaultServerUrl = toAbsolute(loginSettings.defaultServerUrl, page);
  }
  return settings;
}

function toAbsolute(address: string, page: Document): string {
  return new URL(address, page.baseURI).href.replace(/\/+$/, '');
}
