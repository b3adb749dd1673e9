import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import type { Fault } from '../server/index.ts';
import { signInAt } from '../server/test-client.ts';
import type { App } from '../src/framework/app.ts';
import { enter, getTitle, journey, signIn, startBusySync, waitForAreas } from './journey.ts';

/** Without a type, as on systems that don't know iPhone photos. */
const photo = {
  name: 'photo.heic',
  mimeType: '',
  buffer: readFileSync(new URL('files/photo.heic', import.meta.url)),
};
const plan = { name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Counter: 260 cm') };

/** Creates a document, and closes the app while it uploads the file. */
async function closeDuringUpload(
  app: { fail(fault: Fault): unknown; recover(): unknown },
  page: Page,
): Promise<void> {
  await page.goto('/#Documents/create');
  await enter(page, 'sally');
  await page.getByLabel('Name').fill('Plan of the shop');
  await page.locator('.field--file input').setInputFiles(plan);
  await app.fail({ method: 'POST', path: 'Documents/*/file/filename', silent: true });
  const upload = page.waitForRequest(/file\/filename/);
  await page.getByRole('button', { name: 'Save' }).click();
  await upload;
  // On a slow connection, the request is still on its way to the server.
  await page.goto('about:blank');
  await app.recover();
  await page.goto('/');
}

/** Waits until the server has the document once, with its file. */
async function expectOnePlan(address: string): Promise<void> {
  const colleague = await signInAt(address, 'max');
  const query = { 'filter[0][name]': 'Plan of the shop' };
  const readFiles = async () => {
    const { body } = await colleague.send('GET Documents', { query });
    return body.records.map(({ filename }: { filename: string }) => filename);
  };
  await expect.poll(readFiles, { timeout: 30_000 }).toEqual([expect.stringMatching(/^plan.*txt$/)]);
}

/** Chooses a photo on the card of a person, which saves it at once. */
async function choosePhoto(page: Page): Promise<void> {
  await page.locator('.bizcard__avatar input').setInputFiles(photo);
  await page.getByRole('button', { name: 'Small size' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
}

/** The width of the photo on the card, which is 400 for the chosen one. */
function getPhotoWidth(page: Page): Promise<number> {
  return page.locator('.bizcard__avatar img').evaluate((image: HTMLImageElement) => image.naturalWidth);
}

describe('without offline mode, which would store the file', () => {
  journey.override({ server: { offline: false } });

  journey('a new document is saved once when the upload of its file fails', async ({ app, page }) => {
    await page.goto('/#Documents/create');
    await enter(page, 'sally');
    await page.getByLabel('Name').fill('Plan of the shop');
    await page.locator('.field--file input').setInputFiles(plan);
    await app.fail({ method: 'POST', path: 'Documents/*/file/filename', drop: 'before' });
    const save = page.getByRole('button', { name: 'Save' });
    await save.click();
    await page.getByText("Can't reach the server.").waitFor();
    await app.recover();
    // Then the session ends.
    for (const path of ['Documents/*/file/filename', 'oauth2/token'])
      await app.fail({ method: 'POST', path, status: 401, body: { error: 'invalid_grant' }, times: 1 });
    await save.click();
    await page.getByText('Your session expired.').waitFor();
    await signIn(page, 'sally');
    await save.click();
    await getTitle(page, 'Plan of the shop').waitFor();
    await page.getByRole('button', { name: 'File', exact: true }).click();
    await page.getByText('Counter: 260 cm').waitFor();

    const colleague = await signInAt(app.address, 'max');
    const { body } = await colleague.send('GET Documents', { query: { max_num: 50 } });
    const names = body.records.map(({ name }: { name: string }) => name);
    expect(names.filter((name: string) => name === 'Plan of the shop')).toHaveLength(1);
  });

  journey('a new photo of a contact can be sent again until the server takes it', async ({ app, page }) => {
    await page.goto('/#Contacts/contact-1');
    await enter(page, 'max');
    const path = 'Contacts/*/file/picture';
    await app.fail({ method: 'POST', path, status: 503, times: 1 });
    await choosePhoto(page);
    await page.getByText('The server is busy.').waitFor();
    await page.getByRole('button', { name: 'Cancel' }).click();
    await expect.poll(() => getPhotoWidth(page)).not.toBe(400);

    await app.fail({ method: 'POST', path, status: 500, times: 1 });
    await app.fail({ method: 'POST', path, drop: 'before' });
    await choosePhoto(page);
    await page.getByText('Internal error (500).').waitFor();
    await page.getByRole('button', { name: 'Try again' }).click();
    await page.getByText("Can't reach the server.").waitFor();
    await app.recover();
    await page.getByRole('button', { name: 'Try again' }).click();
    await page.getByText('Uploaded').waitFor();
    await page.reload();
    await expect.poll(() => getPhotoWidth(page)).toBe(400);
  });

  journey('a new document returns with its file after the app was closed', async ({ app, page }) => {
    await closeDuringUpload(app, page);
    await page.getByText(/^plan.*txt$/).waitFor();
    await page.getByRole('button', { name: 'Save' }).click();
    await getTitle(page, 'Plan of the shop').waitFor();
    await expectOnePlan(app.address);
  });
});

journey(
  'the file of a new document is uploaded although the app was closed during the save',
  async ({ app, page }) => {
    await closeDuringUpload(app, page);
    await expectOnePlan(app.address);
  },
);

/** From now on, the phone has no space for files. Returns a function that frees some. */
async function fillPhone(page: Page): Promise<() => Promise<void>> {
  await page.evaluate(() => {
    const { nativeBridge: bridge } = window;
    if (!bridge) return;
    const { exec } = bridge;
    const free = () => Object.assign(bridge, { exec });
    window.addEventListener('space', free, { once: true });
    bridge.exec = (success, failure, service, action, args) => {
      if (`${service}.${action}` === 'FileSystem.write') failure(new Error('No space left'));
      else exec(success, failure, service, action, args);
    };
  });
  return () => page.evaluate(() => void window.dispatchEvent(new Event('space')));
}

journey('a form on a full phone keeps its file until there is space for it', async ({ app, page }) => {
  await startBusySync(page);
  await waitForAreas(page);
  await page.goto('/#Documents/create');
  await page.getByLabel('Name').fill('Plan of the shop');
  await page.locator('.field--file input').setInputFiles(plan);
  const freeSpace = await fillPhone(page);
  const save = page.getByRole('button', { name: 'Save' });
  // The phone is connected, but not to the server. The document must not wait without its file.
  await app.fail({ path: '*', drop: 'before' });
  await save.click();
  await page.getByText("Can't reach the server.").waitFor();
  await page.context().setOffline(true);
  await save.click();
  await page.getByText('Free up some space and try again').waitFor();
  expect(await page.locator('.alert').count()).toBe(1);

  await freeSpace();
  await save.click();
  await getTitle(page, 'Plan of the shop').waitFor();
  await app.recover();
  await page.context().setOffline(false);
  await expectOnePlan(app.address);
});

journey('a photo of a contact stays until the server or the phone has taken it', async ({ app, page }) => {
  await startBusySync(page);
  await page.goto('/#Contacts/contact-1');
  await app.fail({ method: 'POST', path: 'Contacts/*/file/picture', status: 500, times: 1 });
  await choosePhoto(page);
  await page.getByText('Internal error (500).').waitFor();
  const freeSpace = await fillPhone(page);
  await page.context().setOffline(true);
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText('Free up some space and try again').waitFor();
  await freeSpace();
  await page.getByRole('button', { name: 'Try again' }).click();
  // This soon takes the place of the alert about the file.
  await page.getByText('Your changes are saved on this device.').waitFor();
  await expect.poll(() => getPhotoWidth(page)).toBe(400);
});

journey(
  'a photo of a contact outlives a sync, a new sign-in and the end of the app, until the user discards it',
  async ({ app, page }) => {
    const path = 'Contacts/*/file/picture';
    const sendAgain = async () => {
      await page.getByText(/^The file "photo.*" in "Picture" was not saved/).waitFor();
      await page.getByRole('button', { name: 'Try again' }).click();
      await page.getByText('Uploaded').waitFor();
      await expect.poll(() => getPhotoWidth(page)).toBe(400);
    };
    await startBusySync(page);
    await page.goto('/#Contacts/contact-1');
    await app.fail({ method: 'POST', path, status: 412, times: 1 });
    await choosePhoto(page);
    await page.getByRole('button', { name: 'OK' }).click();
    await sendAgain();

    for (const place of [path, 'oauth2/token'])
      await app.fail({
        method: 'POST',
        path: place,
        status: 401,
        body: { error: 'invalid_grant' },
        times: 1,
      });
    await choosePhoto(page);
    await signIn(page, 'sally');
    await sendAgain();

    await app.fail({ method: 'POST', path, status: 500, times: 1 });
    await choosePhoto(page);
    await page.getByText('Internal error (500).').waitFor();
    await page.getByRole('button', { name: 'Cancel' }).click();
    // The app opens with the record. Back closes the question without an answer.
    const discard = page.getByRole('button', { name: 'Discard' });
    const returnToRecord = async () => {
      await page.goto('/#Contacts');
      await page.goto('/#Contacts/contact-1');
    };
    await page.goto('about:blank');
    await page.goto('/');
    await discard.waitFor();
    await page.goBack();
    await expect.poll(() => discard.count()).toBe(0);
    await returnToRecord();
    await discard.click();
    await returnToRecord();
    await expect.poll(() => getPhotoWidth(page)).toBe(400);
    expect(await discard.count()).toBe(0);
  },
);

journey(
  'a photo that could not be sent does not replace a later one from the form',
  async ({ app, page }) => {
    await page.goto('/#Contacts/contact-1');
    await enter(page, 'max');
    await app.fail({ method: 'POST', path: 'Contacts/*/file/picture', status: 500, times: 1 });
    await choosePhoto(page);
    await page.getByText('Internal error (500).').waitFor();
    await page.getByRole('button', { name: 'Cancel' }).click();
    await page.goto('/#Contacts/contact-1/edit');
    await page.locator('.field--image input').setInputFiles(photo);
    await page.getByRole('button', { name: 'Remove: Picture' }).waitFor();
    await page.getByRole('button', { name: 'Save' }).click();
    await expect.poll(() => getPhotoWidth(page)).toBe(400);
    // The app no longer asks about the former photo.
    await page.goto('/#Contacts');
    await page.goto('/#Contacts/contact-1');
    await expect.poll(() => getPhotoWidth(page)).toBe(400);
    expect(await page.getByRole('button', { name: 'Discard' }).count()).toBe(0);
  },
);

/** Replaces the file of the price list while the server can't take it. */
async function replacePrices(app: { fail(fault: Fault): unknown }, page: Page): Promise<void> {
  await startBusySync(page);
  await page.goto('/#Documents');
  await page.getByText('Price list', { exact: true }).click();
  await page.getByRole('button', { name: 'Edit' }).click();
  await page.locator('.field--file input').setInputFiles({ ...plan, name: 'new prices.txt' });
  await app.fail({ method: 'POST', path: 'Documents/*/file/filename', drop: 'before' });
  await page.context().setOffline(true);
  await page.getByRole('button', { name: 'Save' }).click();
  await getTitle(page, 'Price list').waitFor();
  await page.context().setOffline(false);
}

describe('a document whose new file waits on the phone', () => {
  const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click();

  /**
   * Lets the server take the file, and waits until the phone has sent it. A file that got no answer rests until there is
   * Wi-Fi again.
   */
  async function sendPrices(app: { recover(): unknown }, page: Page): Promise<void> {
    await app.recover();
    await page.context().setOffline(true);
    await page.context().setOffline(false);
    const countChanges = () =>
      page.evaluate(async () => {
        const { offline }: App = Reflect.get(window, 'app');
        return (await offline?.storage?.log.countTransactions())?.totalTransactions;
      });
    await expect.poll(countChanges, { timeout: 30_000 }).toBe(0);
  }

  journey('is only mailed with that file', async ({ app, page }) => {
    await replacePrices(app, page);
    await page.goto('/#Emails');
    await page.getByText('Width of the oven').click();
    for (const name of ['Reply', 'Attach', 'Korvel Document', 'Price list', 'Done', 'Send'])
      await tap(page, name);
    await page.getByText('The latest file of “Price list”').waitFor();
    await sendPrices(app, page);
    await tap(page, 'Send');
    await page.getByRole('button', { name: 'Forward' }).waitFor();
    const outbox = await (await fetch(`${app.address}/_sample/outbox`)).json();
    expect(outbox).toMatchObject([{ files: [expect.stringMatching(/^new prices/)] }]);
  });

  journey('is only sent to be signed with that file', async ({ app, page }) => {
    await replacePrices(app, page);
    await page.goto('/#Accounts/account-1');
    await page.getByRole('tab', { name: 'Dashboards' }).click();
    for (const name of ['Signatures', 'New Envelope', 'Choose documents', 'Price list', 'Done'])
      await tap(page, name);
    await tap(page, 'Send to DocuSign');
    await page.getByText('The latest file of “Price list”').waitFor();
    await sendPrices(app, page);
    await tap(page, 'Send to DocuSign');
    await page.getByRole('button', { name: 'Inês Duarte' }).waitFor();
  });
});

journey('a user corrects the address of a contact and adds a photo', async ({ page }) => {
  await page.goto('/#Contacts/contact-1/edit');
  await enter(page, 'max');
  await page
    .getByRole('button', { name: /^Address/ })
    .first()
    .click();
  await page.getByLabel('City').fill('Porto');
  await page.getByRole('button', { name: 'Done' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('tabpanel').getByText('Porto').waitFor();

  await choosePhoto(page);
  await page.getByText('Uploaded').waitFor();
  await expect.poll(() => getPhotoWidth(page)).toBe(400);
});
