import { describe, expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { enter, getTitle, journey } from './journey.ts';

const records = {
  Accounts: [
    { id: 'bakery', name: 'Bakery' },
    { id: 'markup', name: '<img src=x onerror="alert(1)"> {{name}} & <b>Sons</b>' },
    { id: 'arabic', name: 'مخبز الميناء (1984)' },
  ],
  Contacts: [
    { id: 'ann', first_name: 'Ann', last_name: 'Lee', title: 'Buyer', phone_work: '+44 20 555 0100' },
    { id: 'anna', first_name: 'Anna', last_name: 'Karlsson' },
    { id: 'ben', first_name: 'Ben', last_name: 'Annan' },
    { id: 'carl', first_name: 'Carl', last_name: 'Lee' },
  ],
  Cases: [{ id: 'claim', name: 'Cold oven', account_id: 'bakery', status: 'New', priority: 'P1' }],
};
journey.override('server', { data: { records, links: {} } });

journey('a user finds, calls and changes a customer, and the list shows the change', async ({ page }) => {
  const rows = page.getByRole('article');
  await enter(page, 'sally');
  await page.getByRole('button', { name: 'Main menu' }).click();
  await page.getByRole('link', { name: 'Contacts' }).click();
  await page.getByRole('button', { name: 'Search' }).click();
  await page.keyboard.type('ann');
  await rows.getByText('Carl Lee').waitFor({ state: 'detached' });
  await expect.poll(() => rows.count()).toBe(3);

  await rows.getByRole('button', { name: 'Ann Lee', exact: true }).click();
  await page.getByRole('link', { name: '+44 20 555 0100' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Call' }).click();
  await page.getByText('Calling').waitFor();
  await page.getByRole('button', { name: 'Hang up' }).click();
  await page.getByRole('button', { name: 'No' }).click();
  await page.getByRole('button', { name: 'Edit' }).click();
  await page.getByLabel('Job title').fill('Head of purchasing');
  await page.getByRole('button', { name: 'Save' }).click();
  await getTitle(page, 'Ann Lee').waitFor();
  await page.getByRole('button', { name: 'Back' }).click();
  await rows.getByText('Head of purchasing').waitFor();
  expect(await rows.count()).toBe(3);
});

journey('names are shown as entered, also with markup or in Arabic', async ({ page }) => {
  await enter(page, 'sally');
  for (const { name } of records.Accounts.slice(1)) {
    const row = page.getByRole('article').filter({ hasText: name });
    await page.goto('/#');
    await page.getByRole('button', { name: 'Search' }).click();
    await page.getByRole('searchbox').fill(name.slice(-8));
    await page.getByText('All Records').waitFor();
    await row.waitFor();
    await page.goto('/#Accounts');
    await row.click();
    await getTitle(page, name).click();
    await expect.poll(() => page.getByLabel('Name').inputValue()).toBe(name);
  }
});

journey('a record shows nothing after the user has lost access to it', async ({ app, page }) => {
  await page.goto('/#Contacts');
  await enter(page, 'sally');
  await app.fail({ path: 'Contacts/ann', status: 403, body: { error: 'not_authorized' } });
  await page.getByText('Ann Lee').click();
  await page.getByText('This record is gone, or you may not see it.').waitFor();
  await expect.poll(() => page.getByText('Buyer').count()).toBe(0);
  expect(await page.getByRole('tab').count()).toBe(0);
  await page.getByRole('button', { name: 'Back' }).click();
  await getTitle(page, 'Contacts').waitFor();
});

journey('a user can go back from a record that is still loading', async ({ app, page }) => {
  await page.goto('/#Contacts');
  await enter(page, 'sally');
  await app.fail({ path: 'Contacts/ann', silent: true });
  await page.getByText('Ann Lee').click();
  await getTitle(page, 'Ann Lee').waitFor();
  await page.getByRole('button', { name: 'Back' }).click();
  await getTitle(page, 'Contacts').waitFor();
});

describe('without offline mode', () => {
  // Lists load only once, so no refresh closes the actions of a contact.
  journey.override('server', { data: { records, links: {} }, offline: false });

  journey('an open contact follows when its company is chosen, renamed and removed', async ({ page }) => {
    await page.goto('/#Contacts/ann');
    await enter(page, 'sally');
    await getTitle(page, 'Ann Lee').waitFor();
    const company = page.getByRole('link', { name: 'Bakery' });
    await page.goto('/#Accounts/bakery/link/contacts/associate');
    await page.getByRole('article').getByText('Ann Lee').click();
    await page.getByRole('button', { name: 'Done' }).click();
    await company.click();
    await page.getByRole('button', { name: 'Edit' }).click();
    await page.getByLabel('Name').fill('Bakery & Sons');
    await page.getByRole('button', { name: 'Save' }).click();
    await getTitle(page, 'Bakery & Sons').waitFor();
    await page.getByRole('button', { name: 'Back' }).click();
    await page.getByRole('link', { name: 'Bakery & Sons' }).waitFor();
    await page.goto('/#Accounts/bakery/link/contacts');
    await page.getByRole('button', { name: 'More: Ann Lee' }).click();
    await page.getByRole('button', { name: 'Unlink' }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Unlink' }).click();
    await page.getByRole('article').waitFor({ state: 'detached' });
    await page.getByRole('button', { name: 'Back' }).click();
    await getTitle(page, 'Ann Lee').waitFor();
    await company.waitFor({ state: 'detached' });
  });
});

journey('a case moves to the related records of another company, and back', async ({ page }) => {
  await page.goto('/#Accounts/arabic/link/cases');
  await enter(page, 'sally');
  const seeCases = async (company: string, count: number) => {
    await page.goto(`/#Accounts/${company}/link/cases`);
    await expect.poll(() => page.getByRole('article').filter({ visible: true }).count()).toBe(count);
  };
  const moveTo = async (company: string) => {
    await page.goto('/#Cases/claim/edit');
    await page.getByRole('button', { name: /^Account/ }).click();
    await page.getByRole('article').filter({ hasText: company }).click();
    await page.getByRole('button', { name: 'Save' }).click();
    await page.getByRole('button', { name: 'Save' }).waitFor({ state: 'detached' });
  };
  await seeCases('arabic', 0);
  await seeCases('bakery', 1);
  await page.goto('/#Accounts/bakery');
  await page.getByRole('tab', { name: 'Related' }).click();
  await page.getByRole('link', { name: 'Cases (1)' }).waitFor();
  await moveTo('1984');
  await page.getByRole('link', { name: 'Cases (0)' }).waitFor();
  await seeCases('arabic', 1);
  await seeCases('bakery', 0);
  await moveTo('Bakery');
  await seeCases('arabic', 0);
  await seeCases('bakery', 1);
});

journey('a new deal is not lost when a colleague deletes its company meanwhile', async ({ app, page }) => {
  const colleague = await signInAt(app.address, 'max');
  await page.goto('/#Accounts/bakery/link/opportunities/create');
  await enter(page, 'sally');
  await page.getByLabel('Name').fill('New ovens');
  await page.getByRole('tab', { name: 'Line items' }).click();
  await page.getByRole('button', { name: 'New Line item' }).click();
  await page.getByLabel('What is sold').fill('Deck oven');
  await page.getByLabel('Total').fill('1000');
  await colleague.send('DELETE Accounts/bakery');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByText('Account "Bakery" has since been deleted').waitFor();
  // Until the tab with the missing value opens, the line item's own account is on the screen.
  await page.getByText('This field is required.').waitFor();
  await page.getByRole('button', { name: 'Account' }).click();
  const accounts = page.getByRole('article');
  await accounts.first().waitFor();
  expect(await accounts.filter({ hasText: 'Bakery' }).count()).toBe(0);
  await accounts.filter({ hasText: '1984' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  await getTitle(page, 'New ovens').waitFor();
  const { body } = await colleague.send('GET RevenueLineItems');
  expect(body.records).toMatchObject([{ name: 'Deck oven', account_id: 'arabic' }]);
});

describe('on a tablet', () => {
  journey.override('device', 'tablet');

  journey('a user adds a contact to the related records of a company', async ({ page }) => {
    await page.goto('/#Accounts/bakery');
    await enter(page, 'sally');
    await page.getByRole('tab', { name: 'Related' }).click();
    await page.getByRole('link', { name: 'Contacts (0)' }).waitFor();
    await page.getByRole('link', { name: 'New Related Contact' }).click();
    await page.getByLabel('Last name').fill('Moreau');
    await page.getByRole('button', { name: 'Save' }).click();
    await getTitle(page, 'Moreau').waitFor();
    await page.getByRole('article').getByText('Moreau').waitFor();
    await page.getByRole('link', { name: 'Bakery' }).click();
    await page.getByRole('tab', { name: 'Related' }).click();
    await page.getByRole('link', { name: 'Contacts (1)' }).waitFor();
  });

  journey('the open record shows what the list beside it tells of it', async ({ app, page }) => {
    await page.goto('/#Accounts/bakery');
    await enter(page, 'sally');
    await getTitle(page, 'Bakery').waitFor();
    const colleague = await signInAt(app.address, 'max');
    await colleague.send('PUT Accounts/bakery', { body: { name: 'Harbour Bakery' } });
    const order = page.getByRole('button', { name: 'ending order' });
    await order.click();
    await getTitle(page, 'Harbour Bakery').waitFor();
    await colleague.send('DELETE Accounts/bakery');
    await order.click();
    await page.getByText('This record is gone').waitFor();
  });
});
