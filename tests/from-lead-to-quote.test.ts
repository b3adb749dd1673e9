import type { Page } from 'playwright';
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { enter, getTitle, journey } from './journey.ts';

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

async function addLineItem(page: Page, name: string, price: string): Promise<void> {
  await press(page, 'New Line item');
  const item = page.locator('.line-item').last();
  await item.getByLabel('What is sold').fill(name);
  await item.getByLabel('Total').fill(price);
}

journey('a user converts a lead, and quotes a part of its deal', async ({ app, page }) => {
  await page.goto('/#Leads/lead-3');
  await enter(page, 'sally');
  await press(page, 'Convert');
  await page.getByText('Creating New Contact').waitFor();
  await press(page, 'Edit');
  await page.getByLabel('Account', { exact: true }).last().click();
  await page.getByRole('button', { name: 'Amber Coast Print' }).click();
  await press(page, 'Confirm');
  await page.getByRole('button', { name: 'Am Sandtorkai 17' }).waitFor();
  await press(page, 'Save');
  await press(page, 'Account');
  await page.getByText('Selecting Account').waitFor();
  await press(page, 'New Account');
  await press(page, 'Save');
  await page.getByText('Creating New Account').waitFor();
  await press(page, 'Opportunity');
  await press(page, 'New Opportunity');
  await page.getByLabel('Name').first().fill('Two ovens');
  await page.getByRole('tab', { name: 'Line items' }).click();
  await addLineItem(page, 'Deck oven', '1000');
  await addLineItem(page, 'Training', '200');
  await press(page, 'Save');
  await press(page, 'Account');
  await press(page, 'Search');
  await page.getByRole('button', { name: 'Amber Coast Press' }).click();
  await press(page, 'Opportunity');
  const deal = page.getByRole('article').filter({ hasText: 'Two ovens' });
  await deal.getByText('Amber Coast Press').waitFor();
  await press(page, 'Edit');
  await page.getByRole('tab', { name: 'Line items' }).click();
  expect(await page.locator('.line-item').count()).toBe(2);
  await press(page, 'Save');
  await press(page, 'Convert');
  // Closing the question doesn't convert the lead.
  await page.getByRole('dialog').waitFor();
  await page.keyboard.press('Escape');
  await press(page, 'Convert');
  await press(page, 'Yes');
  await page.getByText('You successfully converted the lead').waitFor();

  const sally = await signInAt(app.address, 'sally');
  const { body: lead } = await sally.send('GET Leads/lead-3');
  const { body: contact } = await sally.send(`GET Contacts/${lead.contact_id}`);
  expect(contact).toMatchObject({
    account_name: 'Amber Coast Press',
    // Not that of the account that was chosen before.
    primary_address_street: lead.primary_address_street,
  });
  const [oven] = await sally.ids('GET RevenueLineItems', { filter: [{ name: 'Deck oven' }] });
  await page.goto(`/#RevenueLineItems/${oven}`);
  await getTitle(page, 'Deck oven').waitFor();
  await press(page, 'Actions');
  await page.getByText('Create quote').click();
  await page.getByRole('tab', { name: 'Line items' }).click();
  const first = page.locator('.qli-item').first();
  await expect.poll(() => first.locator('output').textContent()).toContain('1,000.00');
  await first.getByRole('textbox', { name: 'Discount' }).fill('10');
  await first.getByLabel('Quantity').fill('2');
  await press(page, 'New Group of line items');
  const group = page.locator('.qli-group').last();
  await group.getByLabel('Group').fill('Extras');
  await group.getByRole('button', { name: 'New Quoted item' }).click();
  await group.getByRole('button', { name: 'Product' }).click();
  await page.getByRole('button', { name: 'Shelving, per metre' }).click();
  await expect.poll(() => page.locator('.qli-totals__total').textContent()).toContain('2,435.40');
  await press(page, 'Save');
  await getTitle(page, 'Deck oven').waitFor();

  const { body } = await sally.send('GET Quotes', { query: { filter: [{ name: 'Deck oven' }] } });
  expect(body.records).toMatchObject([{ total: 2435.4, opportunity_name: 'Two ovens' }]);
});

journey('a text for a field that was removed during a conversion is not dropped', async ({ app, page }) => {
  await page.goto('/#Leads/lead-3');
  await enter(page, 'sally');
  await press(page, 'Convert');
  await page.getByText('Creating New Contact').waitFor();
  await press(page, 'Edit');
  await page.getByLabel('Department').fill('Kitchen');
  await press(page, 'Save');
  await press(page, 'Account');
  await press(page, 'Opportunity');
  await press(page, 'Convert');
  // While this question is open, the app doesn't ask for a sync.
  const body = JSON.stringify({ module: 'Contacts', name: 'department' });
  await fetch(`${app.address}/_sample/fields`, { method: 'DELETE', body });
  await press(page, 'Yes');
  await press(page, 'OK');
  await page.getByText('Department: Kitchen').waitFor();
  await press(page, 'Convert');
  await press(page, 'Yes');
  await page.getByText('You successfully converted the lead').waitFor();
});
