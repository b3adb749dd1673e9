/*
 * Ends the app in the middle of unfinished work and checks that the entries are still there, first
 * on the screen and then on the server. The journeys type into a form, call endApp and go on with
 * the same page object, so locators made before the end serve after it too. The second journey
 * loses answers on the way, and the third cuts the connection and makes the server refuse changes.
 * Each journey that checks the server's records signs in there with a client of its own, so the
 * app's own storage can't stand in for them.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import type { App } from '../src/framework/app.ts';
import { endApp } from './device-store.ts';
import { enter, getTitle, journey, waitForAreas } from './journey.ts';

/**
 * The exact name matters where one label contains another, as "New Opportunity" contains
 * "Opportunity". With both on the screen, a looser match would find two buttons, and Playwright
 * refuses to click then.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

journey(
  'a note with a photo, and a quote with a new line item, survive the end of the app',
  async ({ app, page }) => {
    await enter(page, 'sally');
    await waitForAreas(page);
    await page.goto('/#Notes/create');
    await page.getByLabel('Subject').fill('Visit');
    // The wait starts before the click and is awaited after it, because the event could otherwise
    // pass before anybody listens.
    const chooser = page.waitForEvent('filechooser');
    await press(page, 'Attach');
    const buffer = readFileSync(new URL('files/photo.heic', import.meta.url));
    await (await chooser).setFiles({ name: 'shop.heic', mimeType: 'image/heic', buffer });
    await page.getByText(/^shop/).waitFor();
    // The note isn't saved yet, so the photo can only come back from what the device has kept.
    await endApp(page);
    await page.getByText(/^shop/).waitFor();
    await page.getByLabel('Subject').fill('Visit at the shop');
    await press(page, 'Save');
    await getTitle(page, 'Visit at the shop').waitFor();
    await page.getByText(/^shop/).waitFor();

    await page.goto('/#Quotes/quote-1/edit');
    const openItems = () => page.getByRole('tab', { name: 'Line items' }).click();
    // A locator is looked up at each use. After the click on the add button it means the new row,
    // and after the app's end the restored one.
    const item = page.locator('.qli-group').first().locator('.qli-item').last();
    await openItems();
    await page.locator('.qli-group__add').first().click();
    await item.getByRole('button', { name: 'Product' }).click();
    await page.getByRole('article').filter({ hasText: 'Training day' }).click();
    await item.getByLabel('Quantity').fill('4');
    await endApp(page);
    await openItems();
    expect(await item.getByLabel('Quantity').inputValue()).toBe('4.00');
    await press(page, 'Save');
    await page.getByText('Saved', { exact: true }).waitFor();
    const sally = await signInAt(app.address, 'sally');
    const { body } = await sally.send('GET Quotes/quote-1');
    // Matches the quantity as a number or as a text: "4.00" counts, because a word boundary
    // follows the 4, but "40" doesn't. Exactly one match shows that the new item was saved, and
    // not twice.
    const items = JSON.stringify(body.bundles).match(/"quantity":"?4\b/g);
    expect(items).toHaveLength(1);
  },
);

journey(
  'a change after a lost answer survives if the app ends again before the server has it',
  async ({ app, page }) => {
    await enter(page, 'sally');
    await waitForAreas(page);
    await page.goto('/#Accounts/create');
    await page.getByLabel('Name', { exact: true }).fill('Albatross Ferries');
    let writes = 0;
    // The server gets the new record, but not the change that follows. The app gets no answer to either.
    await page.route(/\/Accounts(?!\/duplicateCheck)/, async (route) => {
      const method = route.request().method();
      // With no writes the POST is lost, and with one write the PUT. From two on everything
      // passes, and so does a POST that is repeated in between.
      const isLost = (method === 'POST' && writes === 0) || (method === 'PUT' && writes === 1);
      if (!isLost) return route.fallback();
      if (method === 'POST') await route.fetch();
      // Counts only after the server has answered the POST, so a count of 1 proves that the record
      // exists before the app ends. Without a fulfil or an abort the request stays open in the
      // page.
      writes += 1;
    });
    await press(page, 'Save');
    await expect.poll(() => writes).toBe(1);
    await endApp(page);
    const phone = page.getByLabel('Phone', { exact: true });
    await phone.fill('+44 113 496 0931');
    await press(page, 'Save');
    await expect.poll(() => writes).toBe(2);
    await endApp(page);
    expect(await phone.inputValue()).toBe('+44 113 496 0931');
    await press(page, 'Save');
    await getTitle(page, 'Albatross Ferries').waitFor();
    const sally = await signInAt(app.address, 'sally');
    const { body } = await sally.send('GET Accounts', { query: { filter: [{ name: 'Albatross Ferries' }] } });
    // The list must have exactly one entry, so this also fails if the repeated save has created a
    // second account.
    expect(body.records).toEqual([expect.objectContaining({ phone_office: '+44 113 496 0931' })]);
  },
);

journey(
  'a lead is converted with everything that was entered before the app ended, and with earlier changes that waited',
  async ({ app, page }) => {
    await enter(page, 'sally');
    await waitForAreas(page);
    await page.goto('/#Leads/lead-3');
    await getTitle(page, 'Nicolò Conti').waitFor();
    await page.goto('/#Leads/lead-3/edit');
    await page.getByLabel('Status').selectOption('Contacted');
    await page.context().setOffline(true);
    await press(page, 'Save');
    await getTitle(page, 'Nicolò Conti').waitFor();
    // Once the phone is online again, the waiting change of the status would go out. The 503 holds
    // it back until recover, so the first conversion meets a change that the server doesn't have.
    await app.fail({ method: 'PUT', path: 'Leads*', status: 503 });
    await page.context().setOffline(false);
    await press(page, 'Convert');
    await page.getByText('Creating New Contact').waitFor();
    await press(page, 'Account');
    await press(page, 'Edit');
    const name = page.getByLabel('Name', { exact: true });
    await name.fill('Juniper Tiles');
    await press(page, 'Save');
    await press(page, 'Opportunity');
    await press(page, 'New Opportunity');
    await name.fill('Kiln');
    // The app ends before the opportunity is saved. Its name isn't typed again, so "Kiln" in the
    // article below shows that the form came back.
    await endApp(page);
    await page.getByRole('tab', { name: 'Line items' }).click();
    await press(page, 'New Line item');
    await page.getByLabel('What is sold').fill('Gas kiln');
    await page.getByLabel('Total').fill('900');
    await press(page, 'Save');
    await endApp(page);
    await page.getByRole('article').filter({ hasText: 'Kiln' }).getByText('Juniper Tiles').waitFor();
    const convert = async () => {
      await press(page, 'Convert');
      await press(page, 'Yes');
    };
    await convert();
    await page.getByText('The lead is not converted yet').waitFor();
    await app.recover();
    // The connection breaks right after the conversion.
    let isLast = false;
    await page.route(/\/rest\//, (route) => {
      if (isLast) return route.abort();
      // The conversion sets the flag but still passes, since the flag was read one line earlier.
      // The request after it is the first to be aborted.
      isLast = route.request().url().includes('/convert');
      return route.fallback();
    });
    await convert();
    await page.getByText('You successfully converted the lead').waitFor();
    const readStatus = () =>
      page.evaluate(async () => {
        // Reads the lead from the app's storage, because the connection is broken by now. Without
        // a storage the result is undefined, and the expectation fails instead of this function.
        const { offline } = Reflect.get(window, 'app') as App;
        return (await offline?.storage?.records.read('Leads', 'lead-3'))?.status;
      });
    expect(await readStatus()).toBe('Converted');
    const sally = await signInAt(app.address, 'sally');
    const { body } = await sally.send('GET RevenueLineItems', { query: { filter: [{ name: 'Gas kiln' }] } });
    const deal = { opportunity_name: 'Kiln', account_name: 'Juniper Tiles' };
    expect(body.records).toEqual([expect.objectContaining(deal)]);
    expect((await sally.send('GET Leads/lead-3')).body.status).toBe('Converted');
  },
);
