import type { Page } from 'playwright';
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { restart } from './device-store.ts';
import { getTitle, journey, onEachDevice, startBusySync, waitForAreas } from './journey.ts';

const SEEN = [
  ['Accounts', 'Amber Coast Press'],
  ['Contacts', "Noor 't Hart"],
];

const sketch = {
  name: 'sketch.svg',
  mimeType: 'image/svg+xml',
  buffer: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'),
};

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** Fills in a new record and saves it on the phone. */
async function enterRecord(
  page: Page,
  module: string,
  name: string,
  fill: () => Promise<void>,
): Promise<void> {
  await page.goto(`/#${module}/create`);
  await page
    .getByLabel(/^(Name|Subject)$/)
    .first()
    .fill(name);
  await fill();
  await press(page, 'Save');
  await getTitle(page, name).waitFor();
}

async function chooseAccount(page: Page, label: string): Promise<void> {
  await page.locator('.field--relate', { hasText: label }).first().click();
  await page.getByRole('button', { name: 'Amber Coast Press' }).click();
}

async function enterDeal(page: Page): Promise<void> {
  await chooseAccount(page, 'Account');
  await page.getByRole('tab', { name: 'Line items' }).click();
  for (const [name, total] of [
    ['Deck oven', '1000'],
    ['Training', '200'],
  ] as const) {
    await press(page, 'New Line item');
    const item = page.locator('.line-item').last();
    await item.getByLabel('What is sold').fill(name);
    await item.getByLabel('Total').fill(total);
  }
}

async function enterQuote(page: Page): Promise<void> {
  await chooseAccount(page, 'Customer');
  await page.getByRole('tab', { name: 'Line items' }).click();
  await press(page, 'New Group of line items');
  const group = page.locator('.qli-group').last();
  await group.getByLabel('Group').fill('Extras');
  await group.getByRole('button', { name: 'New Quoted item' }).click();
  await group.getByRole('button', { name: 'Product' }).click();
  await press(page, 'Shelving, per metre');
  await group.getByLabel('Quantity').fill('2');
  await page.keyboard.press('Tab');
  await expect.poll(() => page.locator('.qli-totals__total').textContent()).toContain('442.80');
}

async function attachSketch(page: Page): Promise<void> {
  const choice = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Attach' }).click();
  await (await choice).setFiles(sketch);
  await page.getByText(sketch.name).waitFor();
}

async function inviteContact(page: Page): Promise<void> {
  await page.locator('.field', { hasText: 'Guests' }).last().getByRole('button', { name: 'Add' }).click();
  await press(page, 'Contacts');
  await page.getByText("Noor 't Hart").last().click();
  await press(page, 'Done');
}

onEachDevice(() => {
  journey(
    'records entered offline reach the server once, with everything that belongs to them',
    async ({ app, page }) => {
      const colleague = await signInAt(app.address, 'max');
      await startBusySync(page);
      for (const [module, name = ''] of SEEN) {
        await page.goto(`/#${module}`);
        await page.getByRole('article').filter({ hasText: name }).waitFor();
      }
      // The phone downloads the data for quotes by itself, tax rates last.
      await page.goto('/#Offline/offlineStats');
      const taxRates = page.getByRole('row', { name: 'Tax rates' }).getByRole('cell');
      await expect
        .poll(async () => Number(await taxRates.textContent()), { timeout: 60_000 })
        .toBeGreaterThan(0);

      await waitForAreas(page);
      await page.context().setOffline(true);
      await enterRecord(page, 'Opportunities', 'Two ovens', () => enterDeal(page));
      await page.getByRole('tabpanel').getByText('€1,200.00').waitFor();
      await enterRecord(page, 'Quotes', 'Shelves for the shop', () => enterQuote(page));
      await enterRecord(page, 'Notes', 'Sketch of the shop', () => attachSketch(page));
      await enterRecord(page, 'Meetings', 'Look at the shop', () => inviteContact(page));

      // The battery dies, and the app restarts before it can reach the server.
      await app.fail({ path: '*', drop: 'before' });
      await page.context().setOffline(false);
      await restart(page, '/#Offline');
      await page.getByText('Changes are waiting to be sent').waitFor();
      await app.recover();
      await page.getByText('No changes are waiting').waitFor({ timeout: 60_000 });

      const find = async (module: string, name: string) =>
        (await colleague.send(`GET ${module}`, { query: { filter: [{ name }] } })).body.records;
      const findLinked = async (path: string) => (await colleague.send(`GET ${path}`)).body.records;
      const deals = await find('Opportunities', 'Two ovens');
      expect(deals).toMatchObject([{ amount: 1200, account_name: 'Amber Coast Press' }]);
      expect(await findLinked(`Opportunities/${deals[0].id}/link/revenuelineitems`)).toHaveLength(2);
      const quotes = await find('Quotes', 'Shelves for the shop');
      expect(quotes).toMatchObject([{ total: 442.8 }]);
      const groups = await findLinked(`Quotes/${quotes[0].id}/link/product_bundles`);
      expect(groups.map(({ name }: Record<string, unknown>) => name)).toEqual(['', 'Extras']);
      const [note, ...others] = await find('Notes', 'Sketch of the shop');
      expect(others).toEqual([]);
      const attachments = await findLinked(`Notes/${note.id}/link/attachments`);
      expect(attachments).toMatchObject([{ filename: sketch.name, file_size: sketch.buffer.length }]);
      const meetings = await find('Meetings', 'Look at the shop');
      expect(meetings).toHaveLength(1);
      const guests = await findLinked(`Meetings/${meetings[0].id}/link/contacts`);
      expect(guests).toMatchObject([{ name: "Noor 't Hart" }]);
    },
  );
});
