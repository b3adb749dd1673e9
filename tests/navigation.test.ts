import type { Page } from 'playwright';
import { expect } from 'vitest';
import { reload, restart } from './device-store.ts';
import { enter, getTitle, journey, onEachDevice } from './journey.ts';

const records = {
  Accounts: [
    { id: 'bakery', name: 'Bakery' },
    { id: 'brewery', name: 'Brewery' },
  ],
  Contacts: [{ id: 'ann', first_name: 'Ann', last_name: 'Lee' }],
};
journey.override('server', { data: { records, links: {} } });

const getAddress = (page: Page) => new URL(page.url()).hash;
const goBack = (page: Page) => page.getByRole('button', { name: 'Back' }).click();

onEachDevice(() => {
  journey('a link opens its record, after the login if the user has to sign in', async ({ page }) => {
    await page.goto('/#Accounts/bakery');
    await enter(page);
    await getTitle(page, 'Bakery').waitFor();
    await page.goto('/#Accounts/brewery');
    await getTitle(page, 'Brewery').waitFor();
  });

  journey('Back returns to the previous screen, Up opens the parent screen', async ({ page }) => {
    await page.goto('/#Accounts');
    await enter(page);
    await page.getByRole('button', { name: 'Bakery', exact: true }).click();
    await getTitle(page, 'Bakery').waitFor();
    await page.goto('/#Contacts');
    await page.getByRole('button', { name: 'Ann Lee', exact: true }).click();
    await getTitle(page, 'Ann Lee').waitFor();

    await reload(page);
    await getTitle(page, 'Ann Lee').waitFor();
    await page.goBack();
    await getTitle(page, 'Contacts').waitFor();
    await page.goBack();
    await getTitle(page, 'Bakery').waitFor();
    await goBack(page);
    await getTitle(page, 'Accounts').waitFor();
    await expect.poll(() => getAddress(page)).toBe('#Accounts');
  });
});

journey(
  'an unknown address shows a message, or opens the first screen when the app starts',
  async ({ app, page }) => {
    await enter(page, 'sally');
    const missing = page.getByText('This record is gone, or you may not see it.');
    const unknown = page.getByText('Open on the website');
    const places = [
      ['#Nonsense', unknown],
      ['#Accounts/gone', missing],
      ['#//%%%/__proto__', unknown],
      ['#Accounts/%E0%A4%A', missing],
      ['#Users/create', page.getByText('Access not authorized.')],
      ['#Accounts/forbidden', missing],
    ] as const;
    await app.fail({ path: 'Accounts/forbidden', status: 403, body: { error: 'not_authorized' } });
    for (const [address, answer] of places) {
      await page.goto(`/${address}`);
      await answer.waitFor();
      await page.goto('/#Contacts');
      await getTitle(page, 'Contacts').waitFor();
    }

    await restart(page, '/#Nonsense');
    await getTitle(page, 'Global Search').waitFor();
  },
);
