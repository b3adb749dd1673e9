import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { convertToQuote } from '../actions/convert-records';
import opportunityForm from '../opportunity-form';
import quotes from '../quotes';
import type { EditView } from './edit-view';
import { create, openForm, read, startWithServer, waitForForm } from './test-server-form';

/*
 * The currency of a quote or a deal holds for its line items, whatever the user prefers and the catalog says.
 */

const values = {
  name: 'Ovens',
  date_closed: '2027-01-31',
  date_quote_expected_closed: '2027-01-31',
  ...{ account_id: 'account-1', account_name: 'Harbour Bakery' },
  ...{ billing_account_id: 'account-1', billing_account_name: 'Harbour Bakery' },
};

const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

beforeEach(async () => {
  await startWithServer('currencies', opportunityForm, quotes);
});

function prefer(currency_id: string): void {
  app.user.set({ preferences: { ...app.user.get('preferences'), currency_id } });
}

const getItems = ({ parts }: EditView): TarvoBean[] =>
  parts?.records?.filter(({ module }) => module !== 'ProductBundles') ?? [];

const describe = ({ currency_id, discount_price }: Attributes) => [currency_id, Number(discount_price)];

/** Chooses a product for the last line item. */
async function choose(form: EditView, name: string): Promise<void> {
  await page
    .getByRole('button', { name: /^Product( |$)/ })
    .last()
    .click();
  await page.getByRole('button', { name }).click();
  await expect.poll(() => getItems(form).at(-1)?.get('product_template_name')).toContain(name);
}

test.each(
  [
    { module: 'Quotes', list: 'Products', add: '.qli-group__add' },
    { module: 'Opportunities', list: 'RevenueLineItems', add: '.line-item__add' },
  ].flatMap((place) => [
    { ...place, preferred: '-99', currency: 'sek', price: 35840 },
    { ...place, preferred: 'usd', currency: '-99', price: 3200 },
    { ...place, preferred: 'usd', currency: 'usd', price: 3456 },
  ]),
)(
  'products in $module in $currency, for a user who prefers $preferred',
  async ({ module, list, add, preferred, currency, price }) => {
    prefer(preferred);
    const { form, record } = await openForm(`${module}/create`);
    expect(record.get('currency_id')).toBe(preferred);
    record.set(values);
    if (currency !== preferred) record.changeCurrencyId(currency);
    press('.tab[data-tab-index="1"]');
    press(add);
    await choose(form, 'Proofing cabinet');
    const getLast = () => describe(getItems(form).at(-1)?.attributes ?? {});
    expect(getLast()).toEqual([currency, price]);

    await choose(form, 'Display fridge');
    await choose(form, 'Proofing cabinet');
    record.changeCurrencyId('gbp');
    expect(getLast()).toEqual(['gbp', 2752]);
    record.changeCurrencyId(currency);
    press(add);
    expect(getLast()[0]).toBe(currency);
    await choose(form, 'Proofing cabinet');
    expect(getItems(form).map(({ attributes }) => describe(attributes))).toEqual([
      [currency, price],
      [currency, price],
    ]);
    const shown = Number(record.get('amount') ?? record.get('new_sub'));
    expect(shown).toBe(2 * price);
    expect((await form.save()).result).toBe('saved');
    expect(await read(`${module}/${record.id}`)).toMatchObject({ currency_id: currency });
    const { records } = await read(list, { order_by: 'date_entered:desc', max_num: 2 });
    expect([records].flat().map((item) => describe(membersOf(item)))).toEqual([
      [currency, price],
      [currency, price],
    ]);
  },
);

test.each([
  ['sek', 'line-item-34'],
  ['-99', 'line-item-10'],
])('a quote for a line item in %s has its currency', async (currency, id) => {
  prefer('usd');
  const item = app.data.createBean('RevenueLineItems', { id });
  await item.fetchAsync();
  await convertToQuote({}, item);
  const { form, record } = await waitForForm();
  expect([record, ...(form.parts?.records ?? [])].map((each) => each.get('currency_id'))).toEqual([
    currency,
    currency,
    currency,
  ]);
  expect((await form.save()).result).toBe('saved');
  expect(await read(`Quotes/${record.id}`)).toMatchObject({
    currency_id: currency,
    new_sub: item.get('likely_case'),
  });
});

test('a quote for a deal keeps its currency, even if the form shows no amounts', async () => {
  prefer('usd');
  const [panel] = app.metadata.getView('Quotes', 'edit')?.panels ?? [];
  if (panel)
    panel.fields = panel.fields?.filter((field) => !/shipping"|currency/.test(JSON.stringify(field)));
  const deal = await create('Opportunities', { ...values, currency_id: '-99' });
  const { form, record } = await openForm(`Opportunities/${deal}/link/quotes/create`);
  await expect.poll(() => record.get('billing_account_id')).toBe('account-1');
  press('.tab[data-tab-index="1"]');
  press('.qli-group__add');
  const records = [record, ...(form.parts?.records ?? [])];
  expect(records.map((each) => each.get('currency_id'))).toEqual(['-99', '-99', '-99']);
});

test('amounts have their numbers again in their first currency, also in a form that comes back after new exchange rates', async () => {
  const { form, record } = await openForm('Quotes/quote-1/edit');
  const getAmounts = (quote: TarvoBean, { parts }: EditView) =>
    [
      quote.get('shipping'),
      parts?.records?.find(({ module }) => module === 'Products')?.get('discount_price'),
    ].map(Number);
  const amounts = getAmounts(record, form);
  form.unsaved?.begin();
  record.changeCurrencyId('sek');
  const converted = getAmounts(record, form);
  app.controller.clean({ disposeAll: true });
  app.metadata.getCurrency = () => ({ conversion_rate: 20 });
  const next = await openForm('Quotes/quote-1/edit');
  expect(getAmounts(next.record, next.form)).toEqual(converted);
  next.record.changeCurrencyId('-99');
  expect(getAmounts(next.record, next.form)).toEqual(amounts);
});

test('a quote adds up a line item with the new exchange rate once the user gives it another currency', async () => {
  const { form, record } = await openForm('Quotes/quote-2/edit', { activeTab: 'lineitems' });
  Object.assign(app.metadata.getCurrency('gbp') ?? {}, { conversion_rate: 0.43 });
  const [item] = getItems(form);
  item?.changeCurrencyId('-99');
  // 4625 pounds are 10755.81 euros now. The quote still counts with 0.86 pounds for one.
  expect(Number(record.get('new_sub'))).toBeCloseTo(11050, 1);
  item?.changeCurrencyId('gbp');
  expect(Number(record.get('new_sub'))).toBe(6425);
});
