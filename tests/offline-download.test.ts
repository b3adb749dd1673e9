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

// Between two pages the app leaves the server alone for a while, and there are many modules.
journey(
  'a download that is cut off goes on after a restart, and needs no connection then',
  { timeout: 120_000 },
  async ({ app, page }) => {
    page.context().setDefaultTimeout(30_000);
    await changeSettings(page, { offline: { bulkLoad: { ...bulkLoad, setupOnStartEnabled: true } } });
    await enter(page);
    await page.getByRole('button', { name: 'Download' }).click();
    await page.goto('/#Offline/offlineStats');
    const stored = page.getByRole('row', { name: 'Accounts' }).getByRole('cell');
    const count = async () => Number(await stored.textContent());
    await expect.poll(count, { timeout: 30_000 }).toBeGreaterThan(0);
    await app.fail({ path: '*', drop: 'before' });
    await page.getByText('Waiting for a connection').waitFor();
    expect(await count()).toBeLessThan(1000);

    await app.recover();
    await restart(page);
    await page.getByText('Your records are on this device.').waitFor();
    await page.getByRole('button', { name: 'OK' }).click();
    expect(await count()).toBe(1000);

    await page.context().setOffline(true);
    await page.goto('/#Accounts/account-7');
    await getTitle(page, 'Account 7').waitFor();
  },
);
