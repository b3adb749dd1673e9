import type { Page } from 'playwright';
import { expect } from 'vitest';
import { enter, journey, leaveOutBackground, noteRequests } from './journey.ts';

journey.override('server', { large: true, offline: false });

/** Scrolls down until a row appears, however far down it is. The list loads the next page by itself. */
async function scrollTo(page: Page, index: number): Promise<void> {
  const rows = page.locator('#content article');
  // The last row may be replaced at this moment.
  while ((await rows.count()) <= index)
    await rows
      .last()
      .scrollIntoViewIfNeeded()
      .catch(() => {});
  await rows.nth(index).scrollIntoViewIfNeeded();
  await rows.nth(index + 1).waitFor({ state: 'attached' });
  await expect.poll(() => page.locator('#content [aria-busy=true]').count()).toBe(0);
}

journey('a user changes a contact, and returns to the same place in the list', async ({ page }) => {
  const rows = page.locator('#content article');
  await enter(page, 'sally');
  await page.getByRole('heading', { name: 'Global Search' }).waitFor();
  await rows.first().waitFor();
  await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('link', { name: 'Contacts' }).click();

  await page.getByRole('button', { name: 'Search' }).click();
  const search = page.waitForResponse((answer) => decodeURIComponent(answer.url()).includes('[$starts]=a&'));
  await page.keyboard.type('a');
  await search;
  await scrollTo(page, 499);
  const { y } = (await rows.nth(499).boundingBox()) ?? {};
  await rows.nth(499).click();
  await page.getByRole('button', { name: 'Edit' }).click();
  await page.getByLabel('Last name').fill('Zebrowski');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await page.getByRole('heading', { name: 'Zebrowski' }).waitFor();

  const requests = noteRequests(page);
  await page.getByRole('button', { name: 'Back' }).click();
  await rows.nth(499).getByRole('button', { name: 'Zebrowski' }).first().waitFor();
  expect((await rows.nth(499).boundingBox())?.y).toBe(y);
  expect(await page.getByRole('searchbox').inputValue()).toBe('a');
  expect(leaveOutBackground(requests)).toEqual([]);
});
