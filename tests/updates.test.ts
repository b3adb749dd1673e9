import type { Page } from 'playwright';
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import type { App } from '../src/framework/app.ts';
import { changeStoredValues, endApp, query, restart } from './device-store.ts';
import { enter, getTitle, journey } from './journey.ts';

const Accounts = [
  { id: 'bakery', name: 'Bakery' },
  { id: 'mountain', name: 'ÖBERG AB' },
];

journey.override({ server: { data: { records: { Accounts }, links: {} } } });

/** Turns what the app has stored into what an older version of the same build would have left. */
async function goBack(page: Page): Promise<void> {
  const stored = await page.evaluate(() => {
    const { cache, config, metadata } = Reflect.get(window, 'app') as App;
    const { _hash, server_info } = metadata.get();
    const { views, ...settings } = metadata.getModule('Settings') ?? {};
    return {
      // Tables were compared when one of these had changed. The last one stands for the columns of that time.
      'offline:origin': JSON.stringify([_hash, server_info, config.appBuild, config.offline.exclude, 0]),
      'meta:module:Settings': {
        ...settings,
        views: { settings: { meta: { panels: [{ fields: ['language'] }] } } },
      },
      'meta:data': { ...(cache.get('meta:data') as object), _version: undefined },
    };
  });
  for (const sql of [
    'ALTER TABLE Accounts DROP COLUMN _server_totals',
    'UPDATE Accounts SET _folded_name = NULL',
    `UPDATE _snapshot SET value = json_set(value, '$.layout', 0)`,
  ]) {
    await query(page, sql, [], 'tarvo-prod');
  }
  await changeStoredValues(page, stored);
}

journey(
  'a new version opens the records of an older one, sends the changes that wait, and shows its new screens',
  async ({ app, page }) => {
    await enter(page, 'sally');
    await getTitle(page, 'Global Search').waitFor();
    for (const { id, name } of [...Accounts].reverse()) {
      await page.goto(`/#Accounts/${id}`);
      await getTitle(page, name).waitFor();
    }
    await page.goto('/#Accounts/bakery/edit');
    await app.fail({ path: '*', drop: 'before' });
    await page.getByLabel('Name', { exact: true }).fill('Mill');
    await page.getByRole('button', { name: 'Save' }).click();
    await getTitle(page, 'Mill').waitFor();

    await goBack(page);
    await restart(page, '/');
    // Users who start without the server search at once, and may leave out accents and capitals.
    const folded = "SELECT id FROM Accounts WHERE _folded_name = 'oberg ab'";
    await expect.poll(() => query(page, folded, [], 'tarvo-prod')).toHaveLength(1);
    await page.goto('/#Accounts/bakery');
    await getTitle(page, 'Mill').waitFor();
    await page.goto('/#Settings');
    await page.getByLabel('Language').waitFor();
    expect(await page.getByLabel('Theme').count()).toBe(0);

    await app.recover();
    await page.goto('/#Contacts');
    await page.getByRole('button', { name: 'OK' }).click();
    await getTitle(page, 'Contacts').waitFor();
    await page.goto('/#Settings');
    await page.getByLabel('Theme').waitFor();
    const colleague = await signInAt(app.address, 'max');
    await expect.poll(async () => (await colleague.send('GET Accounts/bakery')).body.name).toBe('Mill');
  },
);

journey(
  'a new version asks for a sync when the user has finished what they were writing',
  async ({ app, page }) => {
    await enter(page, 'sally');
    await getTitle(page, 'Global Search').waitFor();
    await page.goto('/#Accounts/bakery/edit');
    const name = page.getByLabel('Name', { exact: true });
    await name.fill('Mill');
    await goBack(page);
    await endApp(page);
    const refusal = page.waitForResponse((response) => response.status() === 412);
    await name.click();
    await page.keyboard.press('End');
    await refusal;
    await page.keyboard.type(' of the old town', { delay: 100 });
    expect(await name.inputValue()).toBe('Mill of the old town');

    await page.getByRole('button', { name: 'Save' }).click();
    const agree = page.getByRole('button', { name: 'OK' });
    await agree.click();
    await agree.waitFor({ state: 'detached' });
    const colleague = await signInAt(app.address, 'max');
    const readName = async () => (await colleague.send('GET Accounts/bakery')).body.name;
    await expect.poll(readName).toBe('Mill of the old town');
  },
);
