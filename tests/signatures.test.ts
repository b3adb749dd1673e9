/*
 * Walks through signing documents, from a record's dashboard to the signed file. The signing
 * itself happens in a window that the app opens, after which the journey returns to the first page
 * to fetch the result.
 */
import type { Page } from 'playwright';
import { enter, getTitle, journey, onEachDevice } from './journey.ts';

/** Uses the last match: on a tablet, the list beside it has buttons with the same names. */
const tap = (page: Page, name: string) => page.getByRole('button', { name }).last().click();

onEachDevice(() => {
  journey('a user sends documents in an envelope, signs it and finds it', async ({ page }) => {
    await enter(page, 'sally');
    await page.goto('/#Accounts/account-1');
    await page.getByRole('tab', { name: 'Dashboards' }).click();
    await tap(page, 'Signatures');
    await tap(page, 'New Envelope');
    await tap(page, 'Choose documents');
    await tap(page, 'Price list');
    await tap(page, 'The new shop');
    await tap(page, 'Done');
    // Takes one of the two chosen documents out again, so the envelope is later found under the
    // name of the other.
    await tap(page, 'More: The new shop');
    await tap(page, 'Exclude');
    await tap(page, 'Send to DocuSign');
    await tap(page, 'Inês Duarte');
    // Waits for the window before the tap that opens it, because the event could otherwise be
    // missed.
    const opening = page.waitForEvent('popup');
    await tap(page, 'Done');
    const service = await opening;
    await service.getByRole('button', { name: 'Sign and finish' }).click();
    await service.getByText('Signed.').waitFor();

    await page.getByRole('tab', { name: 'Envelopes' }).click();
    await page.getByRole('button', { name: 'Price list', exact: true }).click();
    await getTitle(page, 'Envelope').waitFor();
    await tap(page, 'Actions');
    await tap(page, 'Fetch completed document');
    await page.getByText('Document added on record!').waitFor();
    await page.getByRole('link', { name: 'Price list, signed' }).waitFor();
  });
});
