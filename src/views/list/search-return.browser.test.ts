/*
 * Follows a search through a sync in two kinds of screens: in the list itself, below another
 * screen opened from it, and after the user has cancelled it. Each stage checks the rows on the
 * page as well as the search box, since a restored text alone would not prove that the search ran
 * again.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startWithServer } from '../edit/test-server-form';
import filterEditors from '../filter-editors';
import listSettings from '../list-settings';

test.each<[address: string, buttons: (string | RegExp)[]]>([
  ['Accounts', ['Arrange the list']],
  ['Search', [/^Filter:/, 'Build Filter']],
])(
  'a search in %s goes on after a sync, also below another screen, until the user ends it',
  async (address, buttons) => {
    await startWithServer('searchReturn', filterEditors, listSettings);
    const box = page.getByRole('searchbox');
    // Disposes of all screens, then restores the history before the router refreshes, so that the
    // refresh rebuilds the restored place.
    const sync = () => {
      app.controller.clean({ disposeAll: true });
      app.navigation.history.restore();
      app.router.refresh();
    };
    // Hidden rows of lower screens don't count. The length is checked because every() is true for
    // an empty list.
    const areFound = () => {
      const rows = [...document.querySelectorAll('article')].filter((row) => row.checkVisibility());
      return rows.length > 0 && rows.every(({ textContent }) => /amber/i.test(textContent));
    };
    app.controller.navigate(address);
    await page.getByRole('button', { name: 'Search' }).click();
    await box.fill('Amber Coast Press');
    await expect.poll(areFound).toBe(true);

    sync();
    await expect.element(box).toHaveValue('Amber Coast Press');
    await expect.poll(areFound).toBe(true);

    // Opens the other screen on top, so the rows found are no longer visible until the sync.
    for (const name of buttons) await page.getByRole('button', { name }).click();
    await expect.poll(areFound).toBe(false);
    sync();
    await expect.element(box).toHaveValue('Amber Coast Press');
    await expect.poll(areFound).toBe(true);

    await page.getByRole('button', { name: 'Cancel' }).click();
    await expect.poll(areFound).toBe(false);
    sync();
    await expect.element(page.getByRole('button', { name: 'Search' })).toBeVisible();
    await expect.element(box).not.toBeInTheDocument();
  },
);
