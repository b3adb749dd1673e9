/*
 * Browser journeys for screens whose scripts are fetched on demand: before the sign-in, after a
 * failed load, without a network, and when the user has left before the script arrives. Each one
 * steers requests with Playwright routes or the offline switch, opens a screen by its address and
 * waits for a text that only appears once the outcome is settled. `startWith` does this for a
 * restarted app, so the script in question has to be requested again.
 */
import type { Page, Route } from 'playwright';
import { expect } from 'vitest';
import { reload } from './device-store.ts';
import { enter, getTitle, journey, waitForAreas } from './journey.ts';

const ABOUT = '**/assets/about-*.js';

/** Restarts the app, so that the code of its other screens isn't loaded yet. */
async function startWith(page: Page, files: string, answer: (route: Route) => unknown): Promise<void> {
  // The route has to be in place before the reload, or a request could slip past it.
  await page.route(files, answer);
  await page.reload();
  await enter(page);
}

journey('"About" opens before the sign-in', async ({ page }) => {
  await page.getByRole('link', { name: 'About' }).click();
  await page.getByText('Server URL').waitFor();
});

journey('a screen that fails to load says so, and opens on the next try', async ({ page }) => {
  const scripts = '**/assets/*.js';
  // The first sign-in of a new user loads code that isn't in the start-up script.
  await enter(page);
  await getTitle(page, 'Global Search').waitFor();
  await page.route(scripts, (route) => {
    // The app checks that the server responds before it requests a script.
    return route.request().method() === 'HEAD' ? route.abort() : route.continue();
  });
  await reload(page);
  await getTitle(page, 'Global Search').waitFor();
  await page.goto('/#About');
  await page.getByText('This screen could not be loaded.').waitFor();
  // Without this, the next try would meet the same aborted check.
  await page.unroute(scripts);
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText('App Version').waitFor();
  // One step back has to reach the search, so neither the failure nor the retry may leave an entry
  // of its own in the history.
  await page.goBack();
  await getTitle(page, 'Global Search').waitFor();
});

journey('a screen opens offline even if the user has never opened it before', async ({ page }) => {
  await enter(page);
  await waitForAreas(page);
  await page.context().setOffline(true);
  await page.goto('/#About');
  await page.getByText('App Version').waitFor();
});

journey('a screen whose script is no longer on the server opens with the new script', async ({ page }) => {
  await startWith(page, ABOUT, (route) => route.abort());
  await page.goto('/#About');
  await page.getByText('This screen could not be loaded.').waitFor();
  await page.unroute(ABOUT);
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText('App Version').waitFor();
});

journey('a screen that loads after the user has moved on does not open', async ({ page }) => {
  // A promise runs its function at once, so `release` is already the real `resolve` when the route
  // is set up.
  let release = () => {};
  const isReleased = new Promise<void>((resolve) => {
    release = resolve;
  });
  await startWith(page, ABOUT, (route) => isReleased.then(() => route.continue()));
  await page.goto('/#About');
  const overlay = page.locator('.overlay--late');
  // The overlay in the page shows that the load is under way before the user moves on.
  await overlay.waitFor({ state: 'attached' });
  await page.goto('/#Contacts');
  await getTitle(page, 'Contacts').waitFor();
  await overlay.waitFor({ state: 'detached' });
  // Listening starts before the release, since the response could otherwise arrive unnoticed.
  const answer = page.waitForResponse(ABOUT);
  release();
  // Passed as a string, because the test runner would resolve the import itself.
  await page.evaluate(`import(${JSON.stringify((await answer).url())}).then(() => {})`);
  // A module is loaded once per address, so the import above settles only after the late script
  // has run.
  expect(await getTitle(page, 'Contacts').isVisible()).toBe(true);
});
