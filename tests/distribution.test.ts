import { readdir, readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, normalize } from 'node:path/posix';
import { expect } from 'vitest';
import { createSampleServer } from '../server/index.ts';
import { getTitle, journey, signIn } from './journey.ts';

const FOLDER = '/apps/phone/';

const types: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
};

const settings = JSON.stringify({
  siteUrl: '/',
  loginSettings: { defaultServerUrl: '/' },
  ui: { showTutorial: false },
});

/** A company's web server: it serves the CRM, and beside it the built app in a folder, with settings in its page. */
const webServerJourney = journey.extend('company', async ({ server }, { onCleanup }) => {
  const crm = createSampleServer(server);
  const http = createServer(async (request, response) => {
    const path = normalize(request.url?.split('?')[0] ?? '');
    if (!path.startsWith(FOLDER)) return crm.handle(request, response);
    const name = path.slice(FOLDER.length) || 'index.html';
    const file = await readFile(`dist/${name}`).catch(() => undefined);
    const withSettings = (page: string) =>
      page.replace('<head>', `<head><script type="application/json" id="settings">${settings}</script>`);
    response.writeHead(file ? 200 : 404, {
      'Content-Type': types[extname(name)] ?? 'application/octet-stream',
    });
    response.end(name === 'index.html' ? withSettings(String(file)) : file);
  });
  await new Promise<void>((resolve) => http.listen(0, 'localhost', resolve));
  onCleanup(() => {
    http.close();
    http.closeAllConnections();
  });
  return `http://localhost:${(http.address() as AddressInfo).port}${FOLDER}`;
});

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

webServerJourney('the built app works from a folder on a web server', async ({ company, browser }) => {
  expect(await readdir('dist')).toEqual([
    'assets',
    'error-not-supported-platform.html',
    'img',
    'index.html',
    'strings',
  ]);
  const page = await browser.newPage({ baseURL: company, viewport: { width: 390, height: 844 } });
  await page.goto('');
  await signIn(page, 'sally');
  await getTitle(page, 'Global Search').waitFor();
  for (const [address, text] of Object.entries(screens)) {
    await page.goto(`#${address}`);
    await page.getByText(text).filter({ visible: true }).first().waitFor();
  }
  await page.close();
});
