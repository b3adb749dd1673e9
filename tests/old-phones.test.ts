import { expect } from 'vitest';
import { changeSettings, enter, getTitle, journey } from './journey.ts';

/**
 * Functions that the oldest supported phones don't have. The type check doesn't know those of the browser, and packages
 * could use the others.
 */
const NEWER = [
  'AbortSignal.any',
  'Array.fromAsync',
  ...['toReversed', 'toSorted', 'toSpliced', 'with'].map((name) => `Array.prototype.${name}`),
  // Pages served over plain http don't have it at all.
  'Crypto.prototype.randomUUID',
  'Element.prototype.checkVisibility',
  ...['filter', 'map', 'toArray'].map((name) => `Iterator.prototype.${name}`),
  'Map.groupBy',
  'Object.groupBy',
  'Promise.try',
  'Promise.withResolvers',
  ...['difference', 'intersection', 'union'].map((name) => `Set.prototype.${name}`),
  'URL.canParse',
  'URL.parse',
];

journey('a new user sets up the app on an old phone, and writes an email', async ({ app, page }) => {
  await page.addInitScript((newer) => {
    for (const path of newer) {
      const [name = '', ...owners] = path.split('.').reverse();
      const owner = owners.reduceRight((object, part) => Reflect.get(object, part), globalThis);
      Reflect.deleteProperty(owner, name);
    }
  }, NEWER);
  await changeSettings(page, { siteUrl: '', loginSettings: { defaultServerUrl: '' } });
  await page.getByLabel('Server URL').pressSequentially(`no-ssl://${new URL(app.address).host}`);
  await page.getByRole('button', { name: 'Continue' }).click();
  await enter(page, 'sally');
  await getTitle(page, 'Global Search').waitFor();
  await page.goto('/#Emails/create');
  await page.getByRole('button', { name: 'Edit: Message' }).click();
  await page.frameLocator('.html-editor__text').getByText('Kind regards').waitFor();
});

journey('a phone that is too old for the app asks for an update', async ({ page }) => {
  await page.addInitScript(() => {
    CSS.supports = () => false;
    const exec = (...[, , service, action]: unknown[]) => document.body.append(`${service}.${action}`);
    Object.assign(window, { nativeBridge: { exec } });
  });
  await page.reload();
  await page.getByText('iOS 16.4 or later').waitFor();
  expect(await page.locator('#tarvo').count()).toBe(0);
  // The phone shows its splash screen until the page hides it.
  await page.evaluate(() => document.dispatchEvent(new Event('deviceready')));
  await page.getByText('SplashScreen.hide').waitFor();
});
