/*
 * Operates a page that shows the app in an iframe, with switches around it that play the part of
 * the device. `page` reaches the switches and `phone` reaches the app inside, and both are needed
 * in nearly every step. The steps build on each other: how often "Back" has to be pressed depends
 * on the screens opened before. The second journey uses the same page to try a right and a wrong
 * face.
 */
import { describe, expect } from 'vitest';
import { journey, signIn } from './journey.ts';

describe('without offline mode, which would work without a network', () => {
  journey.override({ server: { offline: false } });

  journey('the switches beside the stand-in phone affect the app', async ({ page }) => {
    await page.setViewportSize({ width: 1300, height: 700 });
    await page.goto('/phone');
    // In a low window, the top of the phone must still be inside the page. Without a box the value
    // is undefined, the comparison fails, and the poll tries again.
    await expect.poll(async () => (await page.locator('iframe').boundingBox())?.y).toBeGreaterThan(0);
    await page.setViewportSize({ width: 1300, height: 940 });
    // Looked up at each use, so it still works after the page has been reloaded.
    const phone = page.frameLocator('iframe');
    const openLink = async (route: string) => {
      await page.getByLabel('Link into the app').fill(route);
      await page.getByRole('button', { name: 'Open' }).click();
    };

    await page.getByLabel('Android').check();
    await signIn(phone);
    // Two screens follow the first sign-in, and the device's "Back" must pass each of them as
    // their own buttons would.
    for (const name of ['Later in the settings', 'Skip']) {
      // Wait until nothing covers the screen.
      await phone.getByRole('button', { name }).click({ trial: true });
      await page.getByRole('button', { name: 'Back' }).click();
    }
    await phone.getByRole('heading', { name: 'Global Search' }).waitFor();

    await openLink('Contacts');
    await phone.getByRole('heading', { name: 'Contacts' }).waitFor();
    await page.getByRole('button', { name: 'Back' }).click();
    await phone.getByRole('heading', { name: 'Global Search' }).waitFor();

    await page.getByLabel('Dark').check();
    await phone.locator('body.theme-dark').waitFor();
    await page.getByLabel('Sideways').check();
    await phone.locator('html.landscape').waitFor();
    await page.reload();
    // One selector for both classes, so the reload must have kept both switches, not only one.
    await phone.locator('html.landscape body.theme-dark').waitFor();
    // Until the first screen is there, a link would open in its place.
    await phone.getByRole('heading', { name: 'Global Search' }).waitFor();

    // Searched within its group, since "None" could stand beside other switches as well.
    await page.getByRole('group', { name: 'Network' }).getByLabel('None').check();
    await openLink('Leads');
    await phone.getByRole('alert').getByText('Internet connection unavailable.').waitFor();
    // The message stands in the screen itself, and the place for passing alerts stays empty.
    expect(await phone.locator('#alerts').textContent()).toBe('');
    await page.getByLabel('Wi-Fi').check();
    // Nobody taps anything after the network returns, so the app loads the list by itself.
    await phone.locator('#content article').first().waitFor();

    // The first "Back" leaves Leads for the start screen, the second leaves the app. The reload
    // above has made the start screen the first one.
    await page.getByRole('button', { name: 'Back' }).click();
    await page.getByRole('button', { name: 'Back' }).click();
    await phone.getByText('The app is closed').waitFor();
  });
});

journey('a user signs in with their face', async ({ page }) => {
  await page.setViewportSize({ width: 1300, height: 940 });
  await page.goto('/phone');
  const phone = page.frameLocator('iframe');
  const face = page.getByRole('group', { name: 'Finger or face' });
  const signInWithFace = phone.getByRole('button', { name: 'Log in with Face ID' });
  await page.getByRole('group', { name: 'dialogs hide the app' }).getByLabel('Yes').check();
  await signIn(phone);
  await phone.getByRole('button', { name: 'Later in the settings' }).click();
  await phone.getByRole('button', { name: 'Enable' }).click();
  await phone.getByRole('heading', { name: 'Global Search' }).waitFor();
  await page.getByLabel('Link into the app').fill('logout/?clear=1');
  await page.getByRole('button', { name: 'Open' }).click();

  // Noted only from here on, after logging out, so the sign-in with a password isn't counted.
  const signIns: string[] = [];
  page.on('request', (request) => request.url().includes('/oauth2/token') && signIns.push(request.url()));
  await face.getByLabel('Wrong').check();
  await signInWithFace.click();
  await face.getByLabel('Right').check();
  await signInWithFace.click();
  await phone.getByRole('heading', { name: 'Global Search' }).waitFor();
  // One request for two attempts: the wrong face must not have caused any.
  expect(signIns).toHaveLength(1);
});
