/*
 * Checks how the app's configuration comes about in a browser: built-in settings are copied, the
 * page's settings are merged in, and `adaptToBrowser` then changes the result in place. Pages are
 * separate documents made for the test.
 */
import { expect, test } from 'vitest';
import { adaptToBrowser } from './browser-config';
import { createConfig } from './config';
import { readPageSettings } from './page-settings';

test('page settings change single values and replace lists', () => {
  const page = document.implementation.createHTMLDocument();
  // The addresses are relative to the base element: "../crm/" from "/app/" leads to "/crm".
  page.head.innerHTML = `<base href="https://crm.example/app/"><script type="application/json" id="settings">
    {"siteUrl": "/", "loginSettings": {"defaultServerUrl": "../crm/"}, "supportedServerFlavors": ["MIV"]}
  </script>`;
  const config = createConfig(readPageSettings(page));
  expect(config.siteUrl).toBe('https://crm.example');
  expect(config.loginSettings).toMatchObject({ defaultServerUrl: 'https://crm.example/crm', useHttps: true });
  // Merging by position would have kept the other three built-in entries.
  expect(config.supportedServerFlavors).toEqual(['MIV']);
});

test('uses the built-in settings when the page has none, with a fresh copy for each start', () => {
  const config = createConfig(readPageSettings(document.implementation.createHTMLDocument()));
  config.modules.unsupportedModules.push('Notes');
  expect(config.siteUrl).toBe('');
  expect(createConfig().modules.unsupportedModules).not.toContain('Notes');
});

test('uses the server that hosts the page when no server is set', () => {
  const config = createConfig();
  adaptToBrowser(config);
  // The site address is "../../..", which leads from "/crm/a/b/c/" up to "/crm/".
  expect(new URL(`${config.siteUrl}/rest`, 'https://crm.example/crm/a/b/c/index.html').pathname).toBe(
    '/crm/rest',
  );
  expect(config.offline.enabled).toBe(false);

  // A server that is already set stays, and the "e2e" scheme keeps offline storage on.
  const configured = createConfig({ siteUrl: 'https://a.example', scheme: 'e2e' });
  adaptToBrowser(configured);
  expect(configured).toMatchObject({ siteUrl: 'https://a.example', offline: { enabled: true } });
});
