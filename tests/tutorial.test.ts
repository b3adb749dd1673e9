/*
 * Follows the tutorial's marks over a list and a record, closing each in a different way: with a
 * tap, a key and a tap on its text. After a restart, the marks must stay away.
 */
import { expect } from 'vitest';
import { restart } from './device-store.ts';
import { changeSettings, enter, getTitle, journey, onEachDevice } from './journey.ts';

onEachDevice(() => {
  journey('the tutorial explains the controls of a list to new users once', async ({ page }) => {
    // Comes before the first screen is opened, because the marks appear as soon as the list is
    // there.
    await changeSettings(page, { ui: { showTutorial: true } });
    await page.goto('/#Accounts');
    await enter(page);
    await getTitle(page, 'Accounts').waitFor();
    const marks = page.locator('#tutorial__view');
    await marks.getByText('Main menu').waitFor();
    await marks.click({ position: { x: 200, y: 500 } });
    await expect.poll(() => marks.count()).toBe(0);

    // The steps are shown one after the other.
    await page.goto('/#Contacts');
    await marks.getByText('Swipe for more options').waitFor();
    // Enter presses nothing below the marks.
    await page.getByRole('article').getByRole('button').first().focus();
    await page.keyboard.press('Enter');
    await expect.poll(() => marks.count()).toBe(0);
    await getTitle(page, 'Contacts').waitFor();
    await page.getByRole('article').first().click();
    await marks.getByText('Edit record').click();
    await expect.poll(() => marks.count()).toBe(0);
    await restart(page);
    // The tabs show that the record is complete, so the count isn't taken too early.
    await page.getByRole('tab').first().waitFor();
    expect(await marks.count()).toBe(0);
  });
});
