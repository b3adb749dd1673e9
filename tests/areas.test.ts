import type { Page, Route } from 'playwright';
import { expect } from 'vitest';
import { reload } from './device-store.ts';
import { enter, getTitle, journey, waitForAreas } from './journey.ts';

const ABOUT = '**/assets/about-*.js';

/** Starts the app anew, so that it hasn't got the code of its other screens yet. */
async function startWith(page: Page, files: string, answer: (route: Route) => unknown): Promise<void> {
  await page.route(files, answer);
  await page.reload();
  await enter(page);
}

journey('a screen that needs the connection says so, and opens with another try', async ({ page }) => {
  const scripts = '**/assets/*.js';
  // New users are asked for more on their way in than the start-up script has.
  await enter(page);
  await getTitle(page, 'Global Search').waitFor();
  await page.route(scripts, (route) => {
    // The app asks whether the server is there before it asks for a script.
    return route.request().method() === 'HEAD' ? route.abort() : route.continue();
  });
  await reload(page);
  await getTitle(page, 'Global Search').waitFor();
  await page.goto('/#About');
  await page.getByText('This screen could not be loaded.').waitFor();
  await page.unroute(scripts);
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText('App Version').waitFor();
  await page.goBack();
  await getTitle(page, 'Global Search').waitFor();
});

journey('a screen that was not needed yet opens without a connection', async ({ page }) => {
  await enter(page);
  await waitForAreas(page);
  await page.context().setOffline(true);
  await page.goto('/#About');
  await page.getByText('App Version').waitFor();
});

journey('a screen whose code is gone from the server opens with the new code', async ({ page }) => {
  await startWith(page, ABOUT, (route) => route.abort());
  await page.goto('/#About');
  await page.getByText('This screen could not be loaded.').waitFor();
  await page.unroute(ABOUT);
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText('App Version').waitFor();
});

journey('a screen that comes too late is left out', async ({ page }) => {
  let release = () => {};
  const isReleased = new Promise<void>((resolve) => {
    release = resolve;
  });
  await startWith(page, ABOUT, (route) => isReleased.then(() => route.continue()));
  await page.goto('/#About');
  const overlay = page.locator('.overlay--late');
  await overlay.waitFor({ state: 'attached' });
  await page.goto('/#Contacts');
  await getTitle(page, 'Contacts').waitFor();
  await overlay.waitFor({ state: 'detached' });
  const answer = page.waitForResponse(ABOUT);
  release();
  // As a text: the test runner would read the import as its own.
  await page.evaluate(`import(${JSON.stringify((await answer).url())}).then(() => {})`);
  expect(await getTitle(page, 'Contacts').isVisible()).toBe(true);
});
