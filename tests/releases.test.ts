import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { getTitle, signIn, waitForAreas } from './journey.ts';
import { webServerJourney } from './web-server.ts';

const photo = {
  name: 'photo.heic',
  mimeType: 'image/heic',
  buffer: await readFile(new URL('files/photo.heic', import.meta.url)),
};
const drawing = {
  name: 'drawing.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
};

const NEW_PAGE = 'Save your work, then load the page again.';

const companyPage = webServerJourney.extend('page', async ({ company, browser }, { onCleanup }) => {
  const page = await browser.newPage({ baseURL: company.address, viewport: { width: 390, height: 844 } });
  onCleanup(() => page.close());
  return page;
});

async function start(page: Page): Promise<void> {
  await page.goto('');
  await signIn(page, 'sally');
  await getTitle(page, 'Global Search').waitFor();
}

const editMessage = async (page: Page) => {
  await page.goto('#Emails/create');
  await page.getByRole('button', { name: 'Edit: Message' }).click();
};

companyPage(
  'a page that is older than the files on the server says what to do for each part that is gone',
  async ({ company, page }) => {
    company.remove(/squire|picture-worker|address-edit/);
    await start(page);
    await editMessage(page);
    await page.getByRole('dialog').getByText(NEW_PAGE).waitFor();
    await page.getByRole('button', { name: 'OK', exact: true }).click();
    // The form is still there.
    await page.getByRole('button', { name: 'Send' }).waitFor();

    await page.goto('#Accounts/create');
    await page
      .getByRole('button', { name: /^Address/ })
      .first()
      .click();
    await page.getByRole('dialog').getByText(NEW_PAGE).waitFor();
    expect(await page.getByRole('button', { name: 'Try again' }).count()).toBe(0);
    await page.getByRole('button', { name: 'OK', exact: true }).click();

    await page.goto('#Documents/create');
    await page.locator('.field--file input').setInputFiles(drawing);
    await page.getByText(NEW_PAGE).waitFor();
    // Without a connection, a new page would be none at all.
    await page.context().setOffline(true);
    await page.locator('.field--file input').setInputFiles(drawing);
    await page.getByText('Try again later.').waitFor();
    await page.context().setOffline(false);
    company.remove(/^$/);
    await page.locator('.field--file input').setInputFiles(drawing);
    await page.getByText('drawing.jpg').waitFor();
  },
);

companyPage(
  'after a release, an open page still edits emails and scales photos',
  async ({ company, page }) => {
    await start(page);
    await waitForAreas(page);
    company.remove(/^assets/);
    await editMessage(page);
    await page.frameLocator('.html-editor__text').getByText('Kind regards').waitFor();
    await page.getByRole('button', { name: 'Cancel' }).click();
    await page.goto('#Documents/create');
    await page.locator('.field--file input').setInputFiles(drawing);
    await page.getByText('drawing.jpg').waitFor();
    // The decoder for these photos is too large to load it ahead of time.
    await page.locator('.field--file input').setInputFiles(photo);
    await page.getByText(NEW_PAGE).waitFor();
  },
);

companyPage('a page whose scripts are gone offers to load it again', async ({ company, page }) => {
  company.remove(/^assets/);
  await page.goto('');
  await page.getByText('The app could not be loaded.').waitFor();
  company.remove(/^$/);
  await page.getByRole('button', { name: 'Load the page again' }).click();
  await page.getByLabel('Username').waitFor();
});
