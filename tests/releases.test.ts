import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright';
import { expect } from 'vitest';
import type { App } from '../src/framework/app.ts';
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

/** Scales a picture as forms do. Returns "scaled", or the message for the user. */
const scale = (page: Page, { mimeType: type, buffer }: typeof photo) =>
  page.evaluate(
    ([imageType, bytes]) =>
      new Promise<string>((resolve) => {
        const { fileUtils } = (Reflect.get(window, 'app') as App).tarvo.utils;
        fileUtils.resizeImage({
          type: imageType,
          inputBinary: new Uint8Array(bytes).buffer,
          callback: ({ message = 'scaled' }) => resolve(message),
        });
      }),
    [type, [...buffer]] as const,
  );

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

    expect(await scale(page, drawing)).toContain(NEW_PAGE);
    // Without a connection, a new page would be none at all.
    await page.context().setOffline(true);
    expect(await scale(page, drawing)).toContain('Try again later.');
    await page.context().setOffline(false);
    company.remove(/^$/);
    expect(await scale(page, drawing)).toBe('scaled');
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
    expect(await scale(page, drawing)).toBe('scaled');
    // The decoder for these photos is too large to load it ahead of time.
    expect(await scale(page, photo)).toContain(NEW_PAGE);
    // Neither are the names of the months in all languages.
    await page.evaluate(() => (Reflect.get(window, 'app') as App).lang.setCurrentLanguage('de_DE'));
    await page.getByText(NEW_PAGE).waitFor();
  },
);

companyPage.for([
  ['scripts', /^assets.*js$/],
  ['styles', /^assets.*css$/],
] as const)('a page whose %s are gone offers to load it again', async ([, files], { company, page }) => {
  // Those of an extension are still there.
  await page.addInitScript(() => {
    Object.assign(window, { KORVEL: { forms: {} } });
    addEventListener('DOMContentLoaded', () => document.head.append(document.createElement('style')));
  });
  company.remove(files);
  await page.goto('');
  await page.getByText('The app could not be loaded.').waitFor();
  company.remove(/^$/);
  await page.getByRole('button', { name: 'Load the page again' }).click();
  await page.getByLabel('Username').waitFor();
});
