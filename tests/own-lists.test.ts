/*
 * Builds a filter and a row layout through the screens, then finds out where they are kept by
 * looking at rows, requests and restarts. The filter's journey is one chain: it is applied, saved
 * without a request to the server, sent there with POST Filters, read back after a reload, and at
 * last refused. Each stage starts from the state that the one before has left. The layout's
 * journey runs outside the describe block, so its override doesn't apply there.
 */
import type { Locator, Page } from 'playwright';
import { describe, expect } from 'vitest';
import { reload, restart } from './device-store.ts';
import { enter, journey, noteRequests } from './journey.ts';

/**
 * Each condition of a filter is one item, counted from 0, so index 1 is the second condition.
 */
const getItem = (page: Page, index = 0) => page.locator('.filter-item').nth(index);

/** The cities at the end of the rows. */
async function getCities(page: Page): Promise<(string | undefined)[]> {
  const items = await page.locator('#content article').allInnerTexts();
  // The set drops repeated cities: three rows from Porto give ['Porto']. A list without rows gives
  // [], so a comparison with ['Porto'] also proves that rows are there.
  return [...new Set(items.map((text) => text.split('\n').at(-1)))];
}

async function openAccounts(page: Page): Promise<void> {
  await enter(page, 'sally');
  await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('link', { name: 'Accounts' }).click();
  await page.getByRole('heading', { name: 'Accounts' }).waitFor();
}

async function chooseFilter(page: Page, name: string): Promise<void> {
  // Names match in part, so this finds the button whichever filter it shows at the moment, such as
  // "Filter: All Accounts".
  await page.getByRole('button', { name: 'Filter:' }).click();
  await page.getByRole('dialog').getByRole('button', { name }).click();
}

describe('without offline mode, which would answer instead of the server', () => {
  journey.override({ server: { offline: false } });

  journey(
    'a user applies a filter, saves it on the phone, moves it to the server and opens it again',
    async ({ app, page }) => {
      // Must start before the first step. The list keeps growing during the journey, and later
      // checks look at it again.
      const requests = noteRequests(page);
      await openAccounts(page);
      await chooseFilter(page, 'Build Filter');
      await getItem(page).getByLabel('Field').selectOption('City');
      await getItem(page).getByLabel('Operator').selectOption('is');
      await getItem(page).getByLabel('Value').fill('Porto');
      await page.getByRole('button', { name: 'Add a condition' }).click();
      await getItem(page, 1).getByLabel('Field').selectOption('Assigned to');
      await getItem(page, 1).getByLabel('Operator').selectOption('is any of');
      await getItem(page, 1).getByRole('button', { name: 'Add' }).click();
      await page.getByRole('button', { name: /Sally/ }).first().click();
      await page.getByRole('button', { name: 'Done' }).click();
      await page.getByRole('button', { name: 'Apply' }).click();
      await page.getByRole('button', { name: 'Filter: My filter' }).waitFor();
      // Polls because the rows from before the filter may still be on the screen for a moment.
      await expect.poll(() => getCities(page)).toEqual(['Porto']);

      await page.getByRole('button', { name: 'Edit Filter' }).click();
      await page.getByLabel('Save filter').check();
      await page.getByLabel('Filter name').fill('Porto');
      await page.getByRole('button', { name: 'Save' }).click();
      await page.getByRole('button', { name: 'Filter: Porto' }).waitFor();
      // Saved on the phone only, so nothing was posted. Comparing with an empty list makes a
      // failure print the requests that were sent.
      expect(requests.filter((request) => request.includes('POST Filters'))).toEqual([]);

      await page.getByRole('button', { name: 'Edit Filter' }).click();
      await page.getByLabel('Save to Desktop App').check();
      await page.getByRole('button', { name: 'Save' }).click();
      await page.getByRole('button', { name: 'Filter: Porto' }).waitFor();
      expect(requests).toContain('POST Filters');
      await reload(page);
      await page.getByRole('button', { name: 'Edit Filter' }).click();
      // The condition must show the user's name again after the reload, not just hold the choice.
      await getItem(page, 1).getByText('Sally').waitFor();
      expect(await getItem(page).getByLabel('Value').inputValue()).toBe('Porto');

      // The server no longer supports this filter.
      await app.fail({ method: 'GET', path: 'Accounts', status: 400, times: 1 });
      // Only the first request for the list is refused. The app then falls back to all accounts,
      // and that request succeeds.
      await reload(page);
      await page.getByRole('button', { name: 'Filter: All Accounts' }).waitFor();
      // More than one city shows that the rows really are unfiltered, not just the button's text.
      await expect.poll(async () => (await getCities(page)).length).toBeGreaterThan(1);
    },
  );
});

/** Holds an element until it can be dragged, and drops it on another. */
async function drag(page: Page, thing: Locator, place: Locator): Promise<void> {
  await thing.hover();
  await page.mouse.down();
  // The button stays down until the element can be dragged. A move before that would not carry it
  // along.
  await page.locator('.area--draggable--active').waitFor();
  // Measured after the drag has begun, so a layout that shifts at that moment is taken into
  // account. The pointer goes to the middle: a place at x 100 with a width of 40 gives 120.
  const { x = 0, y = 0, width = 0, height = 0 } = (await place.boundingBox()) ?? {};
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.up();
}

journey('a user adds the phone number to the rows of a list, and it stays there', async ({ page }) => {
  await openAccounts(page);
  const item = page.locator('#content article').first();
  await item.waitFor();
  const getItemText = () => item.innerText();
  // The pattern finds the start of an international number, such as +35. It must be absent first,
  // or the later checks would prove nothing.
  expect(await getItemText()).not.toMatch(/\+\d\d/);
  await page.getByRole('button', { name: 'Arrange the list' }).click();
  await drag(page, page.getByText('Phone'), page.locator('.horizontal-scroll .area--new-item').first());
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.poll(getItemText).toMatch(/\+\d\d/);
  await restart(page);
  // After the restart the row is drawn anew, so the layout must have been stored.
  await expect.poll(getItemText).toMatch(/\+\d\d/);
});
