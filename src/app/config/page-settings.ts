import type { ConfigChanges } from './config';

/** The element of the page that holds settings: `<script type="application/json" id="settings">`. */
export const SETTINGS_ID = 'settings';

/**
 * Reads the settings that came with the page. They let whoever serves the app set it up without building it
 * anew. A server's address may be relative to the page's own: "/" is the server that the page came from.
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
