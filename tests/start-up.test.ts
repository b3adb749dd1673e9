/*
 * Starts the app under different conditions: for the first time, again, with values stored in
 * other forms, in a second tab and without storage. Most journeys take the first visible entry or
 * title as proof that the start succeeded, and then restart or reload to see what the app has
 * kept.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { changeStoredValues, restart } from './device-store.ts';
import {
  changeSettings,
  enter,
  getTitle,
  journey,
  leaveOutBackground,
  noteRequests,
  onEachDevice,
} from './journey.ts';

const getFirstEntry = (page: Page) => page.getByRole('article').first();

/** The items of the screen's menu. */
async function readOffers(page: Page): Promise<string[]> {
  await page.getByRole('button', { name: 'Actions' }).click();
  const offers = page.getByRole('button', { name: 'New ' });
  // `allTextContents` doesn't wait, so without this line the result could be empty while the menu
  // opens.
  await offers.first().waitFor();
  return offers.allTextContents();
}

onEachDevice(() => {
  journey('the first start opens the search, and a later start opens it without a sync', async ({ page }) => {
    await enter(page);
    await getTitle(page, 'Global Search').waitFor();
    await getFirstEntry(page).waitFor();
    const offers = await readOffers(page);

    // Recording starts after the first start is complete, so that the list holds just what the
    // restart sends. A sync would show up as further requests.
    const requests = noteRequests(page);
    await restart(page);
    await getFirstEntry(page).waitFor();
    // The entries on the device are shown before the server is asked.
    await expect.poll(() => leaveOutBackground(requests)).toEqual(['GET recent']);
    expect(await readOffers(page)).toEqual(offers);
  });
});

journey('the app starts with settings that another version has stored', async ({ app, page }) => {
  const login = { siteUrl: app.address, default_view: 'Dashboards:sales' };
  // Each value is stored and tried in a start of its own, so a failure points to the value that
  // caused it. The menu and list entries are plain strings here.
  const stored = {
    mainMenu: { menuItems: 'Accounts' },
    listSettings: { Accounts: 'name' },
    settings: { 'loginManager:currentConfigId': 'default', 'loginManager:loginConfigs': { default: login } },
  };
  await enter(page);
  await getFirstEntry(page).waitFor();
  for (const [name, value] of Object.entries(stored)) {
    await changeStoredValues(page, { [name]: value });
    await restart(page, '/');
    await getFirstEntry(page).waitFor();
  }
});

journey(
  "users can sign in to an app that first loads the server's styles and public metadata",
  async ({ page }) => {
    // Has to come before signing in, because the login itself is to work with these settings.
    await changeSettings(page, { loadCss: true, syncConfig: true });
    await enter(page);
    await getTitle(page, 'Global Search').waitFor();
  },
);

journey('a second tab says that the app is already open, and takes over', async ({ page }) => {
  // Opens in the same browser context, so both tabs share the storage that only one of them may
  // use.
  const second = await page.context().newPage();
  await second.setViewportSize({ width: 1024, height: 768 });
  await second.goto('/');
  await second.getByText('The app is open in another tab').waitFor();
  const tryAgain = second.getByRole('button', { name: 'Try again' });
  // The window is 768 pixels high, so a top edge below 700 keeps the button within reach without
  // scrolling. A button without a box gives undefined, which fails as well.
  expect((await tryAgain.boundingBox())?.y).toBeLessThan(700);
  // The second tab can take over only when the first one is gone.
  await page.close();
  await tryAgain.click();
  await second.getByLabel('Username').waitFor();
});

journey('over plain http the app works without storage, and tells the user once', async ({ app, page }) => {
  // Unlike "localhost", the browser doesn't treat this address of the same machine as secure.
  await page.goto(app.address.replace('localhost', '0.0.0.0'));
  const hint = page.getByRole('dialog', { name: 'Nothing is stored' });
  await hint.getByRole('button', { name: 'OK' }).click();
  await enter(page);
  await getFirstEntry(page).waitFor();
  // Without its settings, the app takes the stored sign-in for that of an earlier installation.
  await page.reload();
  await enter(page);
  await getFirstEntry(page).waitFor();
  // The locator searches again, now in the reloaded page. The hint must not be back, although the
  // user had to sign in anew.
  expect(await hint.count()).toBe(0);
});
