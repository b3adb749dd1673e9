import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { reload } from './device-store.ts';
import { enter, getTitle, journey, onEachDevice } from './journey.ts';

/** Uses the last match: on a tablet, the list beside it has buttons with the same names. */
const tap = (page: Page, name: string) => page.getByRole('button', { name }).last().click();

async function openDay(page: Page): Promise<void> {
  await enter(page, 'sally');
  await tap(page, 'Main menu');
  await page.getByRole('link', { name: 'My day' }).click();
  await getTitle(page, 'My day').waitFor();
}

onEachDevice(() => {
  journey(
    "a dashlet has an address, remembers the user's choices, and shows changes to a record",
    async ({ page }) => {
      await openDay(page);
      await tap(page, 'Planned activities');
      await page.getByText('Prepare the next visit', { exact: true }).click();
      await tap(page, 'Edit');
      await page.getByLabel('Subject').fill('Prepare the first visit');
      await tap(page, 'Save');
      await tap(page, 'Back');
      await page.getByText('Prepare the first visit', { exact: true }).waitFor();

      await tap(page, 'My teams');
      await reload(page);
      await getTitle(page, 'Planned activities').waitFor();
      expect(await page.getByRole('button', { name: 'My teams' }).getAttribute('aria-pressed')).toBe('true');
      await tap(page, 'All dashlets');
      await getTitle(page, 'My day').waitFor();
    },
  );

  journey('a post mentions a colleague and a deal, and gets an answer', async ({ page }) => {
    await enter(page, 'sally');
    await page.goto('/#Accounts/account-1');
    await page.getByRole('tab', { name: 'Activity Stream' }).click();
    await tap(page, 'Share something with your colleagues');
    // The screen for writing opens when its code has loaded.
    const text = page.getByRole('textbox', { name: 'Comment' });
    await text.pressSequentially('Ask @anouk');
    await tap(page, 'Anouk de Wit');
    await text.pressSequentially(' about #ticket off');
    await tap(page, 'Ticket office in the harbour');
    await tap(page, 'Comment');
    const post = page
      .getByRole('article')
      .filter({ hasText: 'Ask Anouk de Wit about Ticket office in the harbour' });
    await post.getByRole('button', { name: 'Comment' }).click();
    await text.pressSequentially('Done.');
    await tap(page, 'Comment');
    await post.getByText('Done.').waitFor();
    await post.getByRole('link', { name: 'Ticket office' }).click();
    await getTitle(page, 'Opportunity').waitFor();
  });
});

describe('without offline mode, which would answer instead of the server', () => {
  journey.override({ server: { offline: false } });

  journey(
    'dashlets that fail or never load do not affect the others, and leave no alert behind',
    async ({ app, page }) => {
      await openDay(page);
      await app.fail({ path: 'Meetings', status: 500 });
      await app.fail({ path: 'Tasks', silent: true });
      await tap(page, 'Planned activities');
      await page.getByText('The records could not be loaded.').first().waitFor();
      for (let count = 0; count < 10; count++) await tap(page, 'Next');
      await page.getByText('We have won the tender').waitFor();
      expect(await page.locator('.alert').count()).toBe(0);
    },
  );
});

journey('swiping sideways over a list turns the page', async ({ page }) => {
  await openDay(page);
  await tap(page, 'Open tasks');
  const { x, y } = (await page.getByRole('article').first().boundingBox()) ?? { x: 0, y: 0 };
  const finger = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', left?: number) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: left ? [{ x: x + left, y: y + 20 }] : [] });
  await touch('touchStart', 300);
  for (let left = 280; left > 20; left -= 20) await touch('touchMove', left);
  await touch('touchEnd');
  await getTitle(page, 'Pipeline').waitFor();
});

journey("an account's dashboard only shows its own activities", async ({ page }) => {
  await enter(page, 'sally');
  for (const [account, content = ''] of [
    ['account-1', 'Prepare the next visit'],
    ['account-2', 'Nothing here'],
  ]) {
    await page.goto(`/#Accounts/${account}`);
    await page.getByRole('tab', { name: 'Dashboards' }).click();
    await tap(page, 'Planned activities');
    await page.locator('.dashlet__b:not([inert])').getByText(content).first().waitFor();
  }
});

/** What a dashlet shows, of whatever kind it is. */
const CONTENT = 'article, .fv-chart g, .fd__row, .drive-item, td, iframe';

journey.for([
  'Dashboards/dashboard-1',
  'Dashboards/dashboard-2',
  'Accounts/account-1',
  'Opportunities/opportunity-1',
])('every dashlet of %s opens with content, and without an error', async (address, { page }) => {
  const errors: string[] = [];
  page.on('pageerror', ({ message }) => errors.push(message));
  page.on('console', (line) => line.type() === 'error' && errors.push(line.text()));
  await enter(page, 'sally');
  await page.goto(`/#${address}`);
  if (!address.startsWith('Dashboards')) await page.getByRole('tab', { name: 'Dashboards' }).click();
  await page.locator('.dashlet__item').first().click();
  const next = page.getByRole('button', { name: 'Next', exact: true });
  const dashlet = page.locator('.dashlet__b:not([inert])');
  for (let isLast = false; !isLast; ) {
    await dashlet.locator(CONTENT).first().waitFor({ state: 'attached' });
    isLast = await next.isDisabled();
    if (!isLast) await next.click();
  }
  expect(errors).toEqual([]);
});
