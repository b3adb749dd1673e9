/*
 * Follows settings from the form to the page, through a restart, a refused save and a second tab.
 * Most effects are read from the document itself, such as the root font size, the theme class or
 * the language. Where a journey needs a failure or a change on the server, it arranges that right
 * before the step that meets it.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { restart } from './device-store.ts';
import { enter, getTitle, journey, onEachDevice, signIn } from './journey.ts';

onEachDevice(() => {
  journey('settings take effect at once, Cancel restores them, and Save keeps them', async ({ page }) => {
    await enter(page);
    await getTitle(page, 'Global Search').waitFor();
    await page.goto('/#Settings');
    const theme = page.getByLabel('Theme');
    await theme.selectOption('Dark');
    // The theme has to be there before anything is saved. Otherwise Cancel would have nothing to
    // restore.
    await page.locator('body.theme-dark').waitFor();
    await page.getByRole('button', { name: 'Cancel' }).click();
    await expect.poll(() => page.locator('body.theme-dark').count()).toBe(0);

    await page.goto('/#Settings');
    await page.getByLabel('Font Size').selectOption('Extra huge');
    await page.getByLabel('Start Screen').selectOption('Specific Module');
    await page.getByLabel('Selected Module').selectOption('Contacts');
    await page.getByRole('switch', { name: 'Enhanced Security Mode' }).click();
    await page.getByRole('button', { name: 'Save' }).click();
    await expect.poll(() => page.evaluate(() => document.documentElement.style.fontSize)).toBe('22px');

    // Clears the address, so that the restart opens the chosen start screen and not the screen
    // that the address names.
    await page.goto('/#');
    await restart(page);
    await getTitle(page, 'Contacts').waitFor();
    // Isn't polled: when the first title is visible, the stored size must already be applied.
    expect(await page.evaluate(() => document.documentElement.style.fontSize)).toBe('22px');
  });
});

journey(
  'the next screen uses the newly chosen language, also if it only arrives with the second attempt',
  async ({ app, page }) => {
    await enter(page);
    await getTitle(page, 'Global Search').waitFor();
    await page.goto('/#Settings');
    await page.getByLabel('Language').selectOption('Deutsch');
    // Refuses just the PUT that saves the user's settings, so that the rest of the app keeps
    // working.
    await app.fail({ method: 'PUT', path: 'me', status: 403, body: { error: 'not_authorized' } });
    await page.getByRole('button', { name: 'Save' }).click();
    await page.getByText('This is gone, or you may not see it.').waitFor();
    await app.recover();
    // Saves again without choosing the language again: the form must have kept the choice after
    // the failure.
    await page.getByRole('button', { name: 'Save' }).click();
    await getTitle(page, 'Suche').waitFor();
    expect(await page.evaluate(() => document.documentElement.lang)).toBe('de');
  },
);

journey(
  'two tabs of the web page keep the settings of both, and notice changes on the server',
  async ({ app, page }) => {
    // A page of the same browser context shares its storage with the first one.
    const other = await page.context().newPage();
    for (const tab of [page, other]) {
      await tab.goto('/?phone=off');
      await signIn(tab);
      await getTitle(tab, 'Global Search').waitFor();
    }
    const change = async (tab: Page, name: string, value: string) => {
      await tab.goto('/?phone=off#Settings');
      await tab.getByLabel(name).selectOption(value);
      await tab.getByRole('button', { name: 'Save' }).click();
      await getTitle(tab, 'Global Search').waitFor();
    };
    await change(page, 'Font Size', 'Extra huge');
    // This tab was loaded before the other one changed the font size. Saving here must not write
    // the old size back, which the reload shows.
    await change(other, 'Email App', "The phone's email app");
    await other.reload();
    await expect.poll(() => other.evaluate(() => document.documentElement.style.fontSize)).toBe('22px');

    await signIn(other);
    await getTitle(other, 'Global Search').waitFor();
    const field = { module: 'Accounts', name: 'ovens_c', type: 'int', label: 'Ovens' };
    // Adds a field on the server while both tabs are open. After the first tab has signed in
    // again, the other one asks for consent, and its form has the field after that.
    await fetch(`${app.address}/_sample/fields`, { method: 'POST', body: JSON.stringify(field) });
    await page.reload();
    await signIn(page);
    await other.getByRole('dialog').getByRole('button', { name: 'OK' }).click();
    await other.goto('/?phone=off#Accounts/create');
    await other.getByLabel('Ovens').waitFor();
  },
);
