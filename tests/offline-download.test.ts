import type { Route } from 'playwright';
import { expect } from 'vitest';
import { offline } from '../src/app/config/offline.ts';
import { restart } from './device-store.ts';
import { changeSettings, enter, getTitle, journey } from './journey.ts';

const Accounts = Array.from({ length: 1000 }, (_, index) => ({
  id: `account-${index}`,
  name: `Account ${index}`,
  assigned_user_id: 'user-max',
}));

const { bulkLoad } = offline;

journey.override({ server: { data: { records: { Accounts }, links: {} } } });

journey(
  'an interrupted download continues after a restart, and the records are then available offline',
  async ({ app, page }) => {
    const settings = { ...bulkLoad, setupOnStartEnabled: true, requestDelay: 50 };
    await changeSettings(page, { offline: { bulkLoad: settings } });
    const secondPage = new Promise<Route>((resolve) =>
      page.route(/Accounts\?.*offset=299/, (route) => resolve(route), { times: 1 }),
    );
    await enter(page);
    await page.getByRole('button', { name: 'Download' }).click();
    await page.goto('/#Offline/offlineStats');
    const stored = page.getByRole('row', { name: 'Accounts' }).getByRole('cell');
    const count = async () => Number(await stored.textContent());
    const cutOff = await secondPage;
    await app.fail({ path: '*', drop: 'before' });
    await cutOff.continue();
    await page.getByText('Waiting for a connection').waitFor();
    await expect.poll(count).toBeGreaterThan(0);
    expect(await count()).toBeLessThan(1000);

    await app.recover();
    await restart(page);
    await page.getByText('Your latest records are on this device.').waitFor();
    await page.getByRole('button', { name: 'OK' }).click();
    await expect.poll(count).toBe(1000);

    await page.context().setOffline(true);
    await page.goto('/#Accounts/account-7');
    await getTitle(page, 'Account 7').waitFor();
  },
);
