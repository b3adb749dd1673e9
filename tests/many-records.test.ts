import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { enter, journey, leaveOutBackground, noteRequests, signIn } from './journey.ts';

const getRows = (page: Page) => page.locator('#content article');

/** Holds a record in the list until it is selected, and then selects all records of the list. */
async function selectAll(page: Page): Promise<void> {
  await getRows(page)
    .first()
    .hover({ position: { x: 100, y: 20 } });
  await page.mouse.down();
  await page.getByText('1 selected').waitFor();
  await page.mouse.up();
  await chooseAction(page, 'Select all');
  await page.getByRole('button', { name: 'Select all' }).click();
}

async function chooseAction(page: Page, name: string): Promise<void> {
  await page.locator('.multiselect-panel__btn--actions').click();
  await page.getByRole('button', { name }).click();
}

/** Opens the deals whose names begin with a text. */
async function findDeals(page: Page, text: string): Promise<void> {
  await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('link', { name: 'Opportunities' }).click();
  await page.getByRole('heading', { name: 'Opportunities' }).waitFor();
  await page.getByRole('button', { name: 'Search' }).click();
  const search = page.waitForResponse((answer) => decodeURIComponent(answer.url()).includes(`=${text}&`));
  await page.keyboard.type(text);
  await search;
  // The rows of the previous response are about to disappear.
  await expect.poll(() => page.locator('#content [aria-busy=true]').count()).toBe(0);
}

/** What a colleague changes in the meantime. */
const deleteTwoMore = `(async () => {
  const { collection } = app.controller.layoutManager.getRootLayout();
  const deals = collection.filter((deal) => deal.hasDeleteAccess()).slice(0, 2);
  for (const { id } of deals) await app.api.callAsync('delete', app.api.buildURL('Opportunities', '', { id }));
})()`;

describe('without offline mode, where deleted records only disappear with the next sync', () => {
  journey.override({ server: { offline: false } });

  journey(
    'deletes all permitted deals out of 45, although a request fails and colleagues delete some first',
    async ({ app, page }) => {
      await enter(page, 'sally');
      await findDeals(page, 'tr');
      await selectAll(page);
      await page.getByText('45 selected').waitFor();
      await page.evaluate(deleteTwoMore);
      await app.fail({ method: 'DELETE', path: 'Opportunities/MassUpdate', status: 500, times: 1 });
      await chooseAction(page, 'Delete');
      await page.getByRole('button', { name: 'Delete' }).last().click();
      // Includes the two that colleagues had already deleted.
      await page.getByText('27 deleted.').waitFor();
      await page.getByText('18 left as they are').waitFor();
      await expect.poll(() => getRows(page).count()).toBe(18);
    },
  );
});

journey('a user exports all records that a search finds, in the order of the list', async ({ page }) => {
  await page.goto('/?phone=off');
  await signIn(page, 'sally');
  await findDeals(page, 'tr');
  await selectAll(page);
  await page.getByText('45 selected').waitFor();
  const requests = noteRequests(page);
  const download = page.waitForEvent('download');
  await chooseAction(page, 'Export CSV');
  const [header = '', ...rows] = (await readFile(await (await download).path(), 'utf8')).trim().split('\n');
  expect(header).toMatch(/^Name,/);
  expect(rows).toHaveLength(45);
  const names = await getRows(page).locator('.list-item__title').allInnerTexts();
  expect(rows.slice(0, names.length).map((row) => row.split('"')[1])).toEqual(names);
  expect(leaveOutBackground(requests)).toEqual(['GET Opportunities']);
});
