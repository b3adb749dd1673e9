import { readdir, readFile } from 'node:fs/promises';
import { describe, expect } from 'vitest';
import { getTitle, signIn } from './journey.ts';
import { webServerJourney } from './web-server.ts';

/** The address of a screen from each part that loads later, and a text that it shows. */
const screens = {
  About: 'App Version',
  Settings: 'Font Size',
  Calendar: 'Plan the new showroom',
  'Dashboards/dashboard-1': 'My day',
  DocumentMerges: 'Service contract',
  Quotes: 'Oven line, phase 2',
  'Opportunities/create': 'Closes on',
  'PurchasedLineItems/create': 'Unit price',
  'Meetings/create': 'Repeats',
  'Notes/create': 'Attachments',
  'Emails/create': 'Signature',
  'Users/user-sally/edit': 'Job title',
};

const photo = {
  name: 'photo.heic',
  mimeType: 'image/heic',
  buffer: await readFile(new URL('files/photo.heic', import.meta.url)),
};

describe.each([
  ['in a folder of the CRM server', '/apps/phone/'],
  ['on a server of its own', '/'],
])('%s', (_place, folder) => {
  webServerJourney.override({ folder });

  webServerJourney(
    'the built app works with the headers that the documentation names',
    async ({ company, browser }) => {
      const page = await browser.newPage({ baseURL: company.address, viewport: { width: 390, height: 844 } });
      const refusals: string[] = [];
      page.on('console', (message) => {
        if (/Content Security Policy|CORS/.test(message.text())) refusals.push(message.text());
      });
      await page.goto('');
      await signIn(page, 'sally');
      await getTitle(page, 'Global Search').waitFor();
      for (const [address, text] of Object.entries(screens)) {
        await page.goto(`#${address}`);
        await page.getByText(text).filter({ visible: true }).first().waitFor();
      }

      await page.goto('#Emails/create');
      await page.getByRole('button', { name: 'Edit: Message' }).click();
      await page.frameLocator('.html-editor__text').getByText('Kind regards').waitFor();
      await page.getByRole('button', { name: 'Cancel' }).click();

      await page.goto('#Documents/create');
      await page.getByLabel('Name').fill('Plan of the shop');
      await page.locator('.field--file input').setInputFiles(photo);
      await page.getByText('photo.jpg').waitFor();
      await page.getByRole('button', { name: 'Save' }).click();
      await getTitle(page, 'Plan of the shop').waitFor();
      await page.getByRole('button', { name: 'Edit' }).click();
      await page.getByLabel('Name').fill('Plan of the house');
      await page.getByRole('button', { name: 'Save' }).click();
      await getTitle(page, 'Plan of the house').waitFor();

      await page.goto('#Accounts');
      await page.getByRole('article').first().click();
      await page.getByRole('button', { name: 'Map', exact: true }).click();
      await page.locator('.leaflet-tile-loaded').first().waitFor();
      expect(refusals).toEqual([]);
      await page.close();
    },
  );
});

webServerJourney('the built app has the licences of its parts, and no files for local runs', async () => {
  expect(await readdir('dist')).toEqual([
    'assets',
    'error-not-supported-platform.html',
    'img',
    'index.html',
    'license.md',
    'strings',
  ]);
  const licenses = await readFile('dist/license.md', 'utf8');
  for (const part of ['backbone', 'inter', 'open-sans', 'libheif-js', 'lucide-static'])
    expect(licenses).toMatch(new RegExp(`^## .*${part} - `, 'm'));
});
