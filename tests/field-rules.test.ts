/*
 * Checks the rules that tie fields together: totals that follow a price, fields that appear or
 * become required, lists that depend on a choice, and values taken from a related record. The
 * journeys start at an address and sign in there, then change one field and wait for its effect on
 * another. Most share one set of records on the server, and the last block serves the same records
 * without offline mode, so that a company's data has to come over the network.
 */
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { enter, getTitle, journey, leaveOutBackground, noteRequests } from './journey.ts';

/**
 * Spread into both line items, where later properties win: the second one replaces the name.
 */
const item = {
  name: 'Deck oven',
  opportunity_id: 'shop',
  account_id: 'bakery',
  date_closed: '2027-01-31',
  sales_stage: 'Proposal',
  discount_amount: 0,
};
const service = { service: true, service_start_date: '2027-02-01', service_end_date: '2028-02-01' };

/**
 * The oven has an end date but isn't a service. The field that the rule hides therefore has a
 * value, which would show if the rule were skipped.
 */
const records = {
  Accounts: [
    { id: 'bakery', name: 'Harbour Bakery', service_level: 'Plus' },
    { id: 'print', name: 'Upland Print', service_level: 'Always' },
  ],
  Contacts: [{ id: 'ines', last_name: 'Duarte', account_id: 'bakery', service_level: 'Plus' }],
  Opportunities: [{ id: 'shop', name: 'New shop', account_id: 'bakery', date_closed: '2027-01-31' }],
  RevenueLineItems: [
    { ...item, id: 'oven', likely_case: 10, service_end_date: '2029-03-04' },
    { ...item, id: 'care', name: 'Maintenance', likely_case: 10, ...service },
  ],
  Cases: [{ id: 'cold', name: 'Oven stays cold', account_id: 'bakery', type: 'Fault', priority: 'P2' }],
};
journey.override('server', { data: { records, links: {} } });

const save = (page: Page) => page.getByRole('button', { name: /Save|Speichern/ }).click();

/**
 * The journey takes the labels by position, so both lists need the same order.
 */
const english = ['What is sold', 'Quantity', 'Unit price', 'Total', 'Is a service', 'Service starts'];
const german = [
  'Was verkauft wird',
  'Menge',
  'Einzelpreis',
  'Gesamt',
  'Ist eine Dienstleistung',
  'Leistung ab',
];

for (const [user, labels, price, total] of [
  ['sally', english, '12.50', '37.50'],
  ['lin', german, '12,50', '37,50'],
] as const) {
  journey(`the total of a line item follows its price, as ${user} enters it`, async ({ app, page }) => {
    // The arrays are typed as plain lists of strings, so the defaults are there for the type. With
    // six labels in each list they don't come into use.
    const [name = '', quantity = '', unitPrice = '', sum = '', isService = '', start = ''] = labels;
    await page.goto('/#Opportunities/shop/link/revenuelineitems/create');
    await enter(page, user);
    await page.getByLabel(name).fill('Signs');
    await page.getByLabel(quantity).fill('3');
    await page.getByLabel(unitPrice).fill(price);
    // Takes the focus away from the price, which ends its entry. Three times 12.50 then gives
    // 37.50.
    await page.getByLabel(name).focus();
    await expect.poll(() => page.getByLabel(sum, { exact: true }).inputValue()).toBe(total);
    expect(await page.getByLabel(start).isVisible()).toBe(false);
    await page.getByText(isService).click();
    await page.getByLabel(start).waitFor();
    await save(page);
    await getTitle(page, 'Signs').waitFor();
    // Another user reads the item, so it must have reached the server. The amount is stored as
    // 37.5 whether it was entered with a point or a comma.
    const { body } = await (await signInAt(app.address, 'max')).send('GET RevenueLineItems');
    expect(body.records).toContainEqual(
      expect.objectContaining({ name: 'Signs', likely_case: '37.5', service: true }),
    );
  });
}

journey('a field that a rule hides stays hidden on every screen, also after a redraw', async ({ page }) => {
  const end = page.getByText('Service ends');
  await page.goto('/#RevenueLineItems/oven');
  await enter(page, 'sally');
  await page.getByText('Unit price').waitFor();
  // This check doesn't wait, so the unit price has to be there first. Otherwise a page that is
  // still empty would pass.
  expect(await end.isVisible()).toBe(false);
  await page.goto('/#RevenueLineItems');
  // A real service in between shows that the field does appear where it applies, and that it
  // doesn't stay for the next record.
  await page.getByText('Maintenance').click();
  await end.waitFor();
  await page.goBack();
  await page.getByText('Deck oven').click();
  await page.getByText('Unit price').waitFor();
  expect(await end.isVisible()).toBe(false);
  await page.getByRole('button', { name: 'Edit' }).click();
  await page.getByLabel('Quantity').fill('2');
  await save(page);
  // The new quantity proves that the screen was drawn again after the save, and only then does the
  // check below mean anything.
  await page.getByText('2.00').waitFor();
  expect(await end.isVisible()).toBe(false);
});

journey('leaving an unchanged form shows no question and sends no request', async ({ page }) => {
  await page.goto('/#Opportunities/shop');
  await enter(page, 'sally');
  await getTitle(page, 'New shop').waitFor();
  // Starts to note requests after the sign-in, which sends some that aren't GET.
  const requests = noteRequests(page);
  for (const [address, label] of [
    ['Opportunities/shop', 'Next step'],
    ['RevenueLineItems/care', 'Quantity'],
    ['Contacts/ines', 'Job title'],
    ['Cases/cold', 'Subject'],
  ] as const) {
    await page.goto(`/#${address}/edit`);
    await page.getByLabel(label).waitFor();
    // Waits until no field is still coming. A rule that changes the form late would otherwise go
    // unnoticed, because the form would be gone.
    await expect.poll(() => page.locator('.field-coming').count()).toBe(0);
    await page.getByRole('button', { name: 'Cancel' }).click();
    // Nobody answers a question here, so a form that asks before it closes would never reach the
    // Edit button.
    await page.getByRole('button', { name: 'Edit' }).waitFor();
  }
  expect(leaveOutBackground(requests).filter((request) => !request.startsWith('GET'))).toEqual([]);
});

journey('a deal that is about to close needs a next step', async ({ page }) => {
  await page.goto('/#Accounts/bakery/link/opportunities/create');
  await enter(page, 'sally');
  await page.getByLabel('Name').fill('Second van');
  await page.getByLabel('Amount').fill('100');
  await page.getByLabel('Stage').selectOption('Negotiation');
  // Nobody has touched the forecast: it follows from the stage.
  await expect.poll(() => page.getByLabel('Forecast').inputValue()).toBe('include');
  await save(page);
  await page.locator('.field', { hasText: 'Next step' }).getByText('This field is required.').waitFor();
  // The earlier stage lifts the requirement, and the same form can be saved with the next step
  // still empty.
  await page.getByLabel('Stage').selectOption('Prospecting');
  await save(page);
  await getTitle(page, 'Second van').waitFor();
});

journey(
  'a case offers the causes for its subject, is solved when closed, and goes to service when urgent',
  async ({ page }) => {
    await page.goto('/#Cases/cold/edit');
    await enter(page, 'sally');
    const causes = page.getByLabel('Cause');
    // The case is a fault at first, which offers "Noise". A delivery offers "Damaged", and a
    // question has no causes, so the field disappears.
    await expect.poll(() => causes.getByRole('option').allTextContents()).toContain('Noise');
    await page.getByLabel('About').selectOption('Delivery');
    await expect.poll(() => causes.getByRole('option').allTextContents()).toContain('Damaged');
    await page.getByLabel('About').selectOption('Question');
    await expect.poll(() => causes.isVisible()).toBe(false);

    const solution = page.getByRole('button', { name: 'Solution' });
    // Read before the status changes, to show that closing the case is what brings up the
    // solution.
    expect(await solution.count()).toBe(0);
    await page.getByLabel('Status').selectOption('Closed');
    await solution.click();
    await page.getByRole('textbox', { name: 'Solution' }).fill('Changed the fuse');
    await page.getByRole('button', { name: 'Done' }).click();

    await page.getByLabel('Priority').selectOption('P1');
    // The person appears before the save, so the rule already acts in the form. The last line
    // checks the saved case.
    await page.getByText('Kwame Mensah').waitFor();
    await save(page);
    await page.getByRole('tabpanel').getByText('Changed the fuse').waitFor();
    await page.getByRole('tabpanel').getByText('Kwame Mensah').waitFor();
  },
);

describe('without offline mode, where the phone knows the company', () => {
  // Replaces the settings made for the whole file, so the records have to be given again.
  journey.override('server', { data: { records, links: {} }, offline: false });

  journey(
    'a value of the chosen company arrives late, and stays unchanged when the request fails',
    async ({ app, page }) => {
      await page.goto('/#Contacts/ines/edit');
      await enter(page, 'sally');
      const level = page.locator('.field', { hasText: 'Service level' });
      const choose = async (name: string) => {
        await page.locator('.field--relate', { hasText: 'Account' }).first().click();
        await page.getByText(name).last().click();
        // The company's address.
        await page.getByRole('button', { name: 'Confirm' }).click();
      };
      await level.getByText('Plus').waitFor();
      // Only the first request for this company fails. The level is checked after the error
      // message, when the failure has arrived, and has to be the old one.
      await app.fail({ path: 'Accounts/print', status: 500, times: 1 });
      await choose('Upland Print');
      await page.getByText('Internal error').waitFor();
      await level.getByText('Plus').waitFor();
      // Goes back to the first company, so that choosing the other one is a change again and asks
      // the server anew.
      await choose('Harbour Bakery');
      // The delay of a second leaves time to fill in the job title before the answer comes. The
      // late value must then reach its own field without undoing that entry.
      await app.fail({ path: 'Accounts/print', delay: 1000 });
      await choose('Upland Print');
      await page.getByLabel('Job title').fill('Owner');
      await level.getByText('Always').waitFor();
      expect(await page.getByLabel('Job title').inputValue()).toBe('Owner');
    },
  );
});
