import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { RequestHandle } from '../../framework/api/record-requests';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { deepCopy } from '../../framework/utils';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import { canCopyAmounts } from '../actions/copy-amounts';
import { openForm } from '../actions/dynamic-forms';
import { getEditForm } from '../edit/edit-view';
import { SaveProgress } from '../edit/save-progress';
import quotes from '.';
import { QuoteLineItems } from './quote-line-items';
import { quote } from './test-quote';

let network: FakeNetwork;
const showConfirm = vi.fn(async () => false);

beforeEach(() => {
  network = startScreens();
  enterArea(quotes);
  showConfirm.mockClear();
  app.dialogs.showConfirm = showConfirm;
});

async function open(answer: object = quote): Promise<QuoteLineItems> {
  app.controller.navigate('Quotes/q1/edit', { data: { activeTab: 'lineitems' } });
  await network.answer('Quotes/q1', answer);
  const { parts } = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView()) ?? {};
  if (!(parts instanceof QuoteLineItems)) throw new Error('The quote has no line items.');
  return parts;
}

const getInput = (name: string, index = 0) =>
  document.querySelectorAll<HTMLInputElement>(`.qli-item [name="${name}"]`)[index];

function enter(name: string, value: string): void {
  const input = getInput(name);
  if (!input) throw new Error(`There is no input for ${name}.`);
  input.value = value;
  input.dispatchEvent(new Event('change', { bubbles: true }));
}

/** The device has got a colleague's version of the quote. */
async function receive(version: object): Promise<void> {
  const date_modified = '2026-12-02T10:00:00Z';
  app.events.trigger('offline:data:updated', { module: 'Quotes', id: 'q1', action: 'update', date_modified });
  await network.answer('Quotes/q1', { ...version, date_modified });
}

const getTotal = () => document.querySelector('.qli-totals__total')?.textContent;

test('the totals are updated after each entry, and an emptied discount or delivery is none', async () => {
  const lineItems = await open();
  expect(getTotal()).toContain('300.00');
  enter('quantity', '3');
  expect(getTotal()).toContain('500.00');
  enter('discount_amount', '50');
  expect(getTotal()).toContain('350.00');
  enter('discount_amount', '');
  expect(getTotal()).toContain('500.00');
  expect(await lineItems.isValid()).toBe(true);
  lineItems.quote.set('shipping', '');
  expect(getTotal()).toContain('500.00');
  enter('quantity', '2');
  expect(getTotal()).toContain('400.00');
});

test('a small phone shows a large quantity and a high price whole', async () => {
  await page.viewport(360, 740);
  await open();
  await document.fonts.ready;
  enter('quantity', '1500');
  enter('discount_price', '149000');
  const inputs = ['quantity', 'discount_price'].map((name) => getInput(name));
  const isCut = inputs.map((input) => Number(input?.scrollWidth) > Number(input?.clientWidth));
  expect([isCut, inputs.map((input) => input?.value)]).toEqual([
    [false, false],
    ['1500.00', '149000.00'],
  ]);
});

test('without a tax rate there is no tax', async () => {
  await open({
    ...quote,
    taxrate_id: 't1',
    taxrate_name: 'Full rate',
    taxrate_value: 20,
    tax: 60,
    total: 360,
  });
  expect(getTotal()).toContain('360.00');
  document.querySelector<HTMLElement>('.tab[data-tab-index="0"]')?.click();
  document.querySelector<HTMLElement>('[aria-label="Clear: Tax rate"]')?.click();
  expect(getTotal()).toContain('300.00');
});

test('a price that the device lacks counts neither as 0 nor as missing, and keeps its currency', async () => {
  const inPart = '"discount_price":null,"_is_whole":0,"date_modified":"2026-12-01T10:00:00Z"';
  const stored = JSON.stringify(quote).replaceAll('"discount_price":100', inPart);
  const lineItems = await open(JSON.parse(stored));
  const request = { serverNews: Promise.resolve({ part: 'missing' }) } as RequestHandle;
  vi.spyOn(lineItems.quote, 'getFetchRequest').mockReturnValue(request);
  lineItems.quote.trigger('sync', lineItems.quote, {}, { method: 'read' });
  const listMissing = () =>
    [...document.querySelectorAll('.qli-item .field-missing')].map((field) => field.textContent);
  await expect.poll(listMissing).toContainEqual(expect.stringContaining('Unit price'));
  lineItems.recalculate();
  expect(getTotal()).toContain('300.00');
  expect(canCopyAmounts(lineItems.quote)).toBe(false);
  lineItems.changeCurrency('-99', 'gbp');
  expect(lineItems.products.map((item) => item.get('currency_id'))).toEqual(['-99', '-99', '-99']);
  enter('quantity', '3');
  expect(getTotal()).toContain('not calculated yet');
  expect(await lineItems.isValid()).toBe(true);
});

test('a total that needs an unreadable price is unknown, also after the quote has been loaded again', async () => {
  const lineItems = await open();
  enter('discount_price', '1234,56');
  const load = async () => {
    const loading = lineItems.quote.fetchAsync();
    await network.answer('Quotes/q1', quote);
    await loading;
  };
  await load();
  await expect.poll(getTotal).toContain('not calculated');
  enter('discount_price', '300');
  await load();
  await expect.poll(getTotal).toContain('500.00');
  enter('discount_price', '100');
  expect([getTotal(), lineItems.hasChanges()]).toEqual([expect.stringContaining('300.00'), false]);
});

test('the line items follow the currency of the quote, except one that a colleague has priced in another', async () => {
  const lineItems = await open();
  const [first, , last] = lineItems.products;
  last?.set({ currency_id: 'hrk' }, { silent: true });
  last?.setSyncedAttributes(last.attributes);
  const read = () => lineItems.products.map(({ attributes }) => attributes.currency_id);
  lineItems.quote.changeCurrencyId('gbp');
  expect(read()).toEqual(['gbp', 'gbp', 'hrk']);
  expect(Number(first?.get('discount_price'))).toBe(86);
  lineItems.quote.changeCurrencyId('-99');
  expect([read(), lineItems.hasChanges()]).toEqual([['-99', '-99', 'hrk'], false]);
  // Only the server knows the rate of another currency.
  lineItems.quote.set({ base_rate: 1 });
  const rates = ['-99', 'gbp'].map((currency) => {
    lineItems.quote.changeCurrencyId(currency);
    return lineItems.addGroup().get('base_rate');
  });
  expect(rates).toEqual([1, undefined]);
});

test.each<[what: string, change: (items: QuoteLineItems) => unknown, theirs: object, merged: object]>([
  [
    'enters a price while a colleague changes the currency',
    ({ products: [oven] }) => oven?.set({ discount_price: 50 }),
    { currency_id: 'gbp', discount_price: 86 },
    { currency_id: 'gbp', discount_price: '43.000000' },
  ],
  [
    'changes the currency while a colleague enters a price',
    ({ quote }) => quote.changeCurrencyId('gbp'),
    { discount_price: 200 },
    { currency_id: 'gbp', discount_price: '172.000000' },
  ],
])('no price changes its worth if the user %s', async (_what, change, theirs, merged) => {
  const lineItems = await open();
  change(lineItems);
  const version = deepCopy(quote);
  Object.assign(version.bundles.records[0]?.product_bundle_items.records[0] ?? {}, theirs);
  for (let i = 0; i < 2; i += 1) {
    lineItems.adopt({ bundles: version.bundles });
    expect(lineItems.products[0]?.attributes).toMatchObject(merged);
    // The server's next version only differs in something else.
    Object.assign(version.bundles.records[1] ?? {}, { name: 'More' });
  }
});

test('the line items have the currency of the delivery costs that the user has entered while a colleague changed it', async () => {
  const lineItems = await open();
  const { unsaved } = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView()) ?? {};
  lineItems.quote.set({ shipping: 50 });
  const version = deepCopy({ ...quote, currency_id: 'gbp' });
  for (const { product_bundle_items } of version.bundles.records)
    for (const item of product_bundle_items.records)
      Object.assign(item, { currency_id: 'gbp', discount_price: 86 });
  for (let i = 0; i < 2; i += 1) {
    unsaved?.adopt(version, unsaved.getOwnValues());
    expect(lineItems.quote.attributes).toMatchObject({ currency_id: '-99', shipping: 50 });
    for (const item of lineItems.products)
      expect(item.attributes).toMatchObject({ currency_id: '-99', discount_price: '100.000000' });
  }
});

test("shows line items that weren't on the device when the server has sent them", async () => {
  const { bundles, ...known } = quote;
  app.controller.navigate('Quotes/q1/edit');
  await network.answer('Quotes/q1', known);
  getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView())?.$el.trigger('pointerdown');
  document.querySelector<HTMLElement>('.tab[data-tab-index="1"]')?.click();
  expect(getInput('quantity')).toBeUndefined();
  app.events.trigger('offline:data:updated', { module: 'Quotes', id: 'q1', action: 'update' });
  await network.answer('Quotes/q1', quote);
  expect(getInput('quantity')?.value).toBe('1.00');
});

test('a quote that could not be loaded says so also to somebody who looks for its line items', async () => {
  app.controller.navigate('Quotes/q1/edit');
  await network.answer('Quotes/q1', {}, 500);
  const openItems = () => document.querySelector<HTMLElement>('.tab[data-tab-index="1"]')?.click();
  const retry = document.querySelector<HTMLElement>('.edit__retry');
  openItems();
  expect(retry?.checkVisibility()).toBe(true);
  retry?.click();
  openItems();
  await network.answer('Quotes/q1', {}, 500);
  expect(retry?.checkVisibility()).toBe(true);
  retry?.click();
  await network.answer('Quotes/q1', quote);
  openItems();
  expect(getInput('quantity')?.value).toBe('1.00');
});

test('text that is being typed stays with its line item when a colleague has deleted the one before it', async () => {
  const lineItems = await open();
  getInput('quantity', 1)?.select();
  document.execCommand('insertText', false, '3');
  const changed = deepCopy(quote);
  changed.bundles.records[0]?.product_bundle_items.records.shift();
  await receive(changed);
  await expect.poll(() => document.activeElement).toBe(getInput('quantity'));
  document.execCommand('insertText', false, '0');
  getInput('quantity')?.blur();
  expect(lineItems.products.map(({ id, attributes }) => [id, Number(attributes.quantity)])).toEqual([
    ['Chair', 30],
    ['Table', 1],
  ]);
});

test('with a keyboard, the user goes on at a new comment, and behind a deleted one', async () => {
  await open();
  showConfirm.mockResolvedValueOnce(true);
  const getComments = () => [...document.querySelectorAll('.qli-item--comment')];
  const present = getComments().length;
  document.querySelector<HTMLElement>('.qli-group__comment')?.click();
  const added = getComments().find((comment) => comment.contains(document.activeElement));
  const button = added?.querySelector<HTMLElement>('.qli-item__delete');
  button?.focus();
  button?.click();
  await expect.poll(() => getComments().length).toBe(present);
  expect(document.activeElement?.className).toBe('qli-group__add');
});

test('typed delivery costs stay when a colleague has removed a line item, and after a new sign-in', async () => {
  const { quote: record } = await open();
  const getDelivery = () => document.querySelector<HTMLInputElement>('.qli-totals [name="shipping"]');
  getDelivery()?.select();
  document.execCommand('insertText', false, '5');
  const changed = deepCopy(quote);
  changed.bundles.records[0]?.product_bundle_items.records.shift();
  await receive(changed);
  await expect.poll(() => document.querySelectorAll('.qli-item [name="quantity"]').length).toBe(2);
  document.execCommand('insertText', false, '0');
  getDelivery()?.blur();
  expect(Number(record.get('shipping'))).toBe(50);
  app.controller.clean({ disposeAll: true });
  expect(Number((await open()).quote.get('shipping'))).toBe(50);
});

test.each([
  ['keeps the own number', true, 40],
  ["takes the colleague's", false, 7],
])(
  'a colleague changes the number that the user is typing: the user %s',
  async (_what, isMerged, quantity) => {
    const lineItems = await open();
    showConfirm.mockResolvedValueOnce(isMerged);
    getInput('quantity')?.select();
    document.execCommand('insertText', false, '4');
    const [group] = quote.bundles.records;
    const [item, ...others] = group?.product_bundle_items.records ?? [];
    // The device answers with plain lists.
    const bundles = [{ ...group, product_bundle_items: [{ ...item, quantity: 7 }, ...others] }];
    await receive({ ...quote, bundles });
    await expect.poll(() => lineItems.quote.get('date_modified')).not.toBe(quote.date_modified);
    expect(showConfirm).toHaveBeenCalledOnce();
    document.execCommand('insertText', false, '0');
    getInput('quantity')?.blur();
    expect(Number(lineItems.products[0]?.get('quantity'))).toBe(quantity);
  },
);

test('entered line items are only discarded by the user, and are restored after a new sign-in', async () => {
  await open();
  app.controller.navigate('Quotes');
  const lineItems = await open();
  expect(showConfirm).not.toHaveBeenCalled();

  const [home, extras] = lineItems.groups;
  if (!home || !extras) throw new Error('The groups are missing.');
  enter('quantity', '3');
  const [, note] = lineItems.getItems(home);
  if (note) lineItems.removeItem(note);
  lineItems.addItem(home, 'product_bundle_notes').set('description', 'Oak');
  lineItems.removeGroup(extras);
  app.controller.navigate('Quotes');
  await expect.poll(() => showConfirm.mock.calls.length).toBe(1);

  app.controller.clean({ disposeAll: true });
  const again = await open();
  expect(again.groups).toHaveLength(1);
  expect(
    again.groups.flatMap((group) => again.getItems(group)).map(({ attributes }) => attributes),
  ).toMatchObject([
    { name: 'Oven', quantity: 3 },
    { name: 'Chair' },
    { description: 'Oak' },
    { name: 'Table' },
  ]);
  expect(again.hasChanges()).toBe(true);
});

test('a look at the line items of a new quote changes nothing', async () => {
  app.controller.navigate('Quotes/create');
  await network.answer('TaxRates', { records: [] });
  const form = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  form?.$el.trigger('pointerdown');
  document.querySelector<HTMLElement>('.tab[data-tab-index="1"]')?.click();
  await expect.poll(() => document.querySelector('.qli-container__add')).not.toBeNull();
  expect(form?.hasUnsavedChanges()).toBe(false);
});

test('a restored form shows records once that the server stored although its answer was lost', async () => {
  const lineItems = await open();
  const group = lineItems.groups[1];
  if (!group) throw new Error('The group is missing.');
  lineItems.enterDraft({
    groups: [
      {
        newId: 'g2',
        isDefault: false,
        values: { name: 'Fitting' },
        items: [{ newId: 'Table', values: { quantity: 5 }, link: 'products' }],
      },
    ],
    removed: [],
  });
  expect(lineItems.groups).toHaveLength(2);
  expect(group.get('name')).toBe('Fitting');
  expect(lineItems.getItems(group).map(({ id, attributes }) => [id, attributes.quantity])).toEqual([
    ['Table', 5],
  ]);
});

test('a restored form of an existing quote includes new line items in its total', async () => {
  const lineItems = await open();
  const [group] = lineItems.groups;
  if (!group) throw new Error('The group is missing.');
  lineItems.addItem(group, 'products').set({ name: 'Shelf', quantity: 2, discount_price: 50 });
  await expect.poll(getTotal).toContain('400.00');
  app.controller.clean({ disposeAll: true });
  app.controller.navigate('Quotes/q1/edit');
  await network.answer('Quotes/q1', quote);
  document.querySelector<HTMLElement>('.tab[data-tab-index="1"]')?.click();
  await expect.poll(getTotal).toContain('400.00');
});

test('a moved line item keeps its place when the form is restored', async () => {
  const lineItems = await open();
  const [home, extras] = lineItems.groups;
  if (!home || !extras) throw new Error('The groups are missing.');
  for (const item of lineItems.getItems(home)) lineItems.removeItem(item);
  // The item is now the first one again, but in another group.
  lineItems.removeGroup(extras);
  app.controller.clean({ disposeAll: true });
  const { products } = await open();
  expect(products.map(({ id, attributes }) => [id, attributes.position])).toEqual([['Table', 0]]);
});

test('a quote can be saved after a colleague has deleted a line item that the user has changed', async () => {
  const lineItems = await open();
  const [first, second] = lineItems.products;
  enter('quantity', '3');
  second?.set('quantity', 4);
  const show = vi.spyOn(app.alert, 'show');
  const saving = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView())?.save();
  await network.answer('Quotes/q1', quote);
  const gone = { error: 'not_found' };
  await network.answer(`Products/${first?.id}`, gone, 404);
  await network.answer(`Products/${first?.id}`, gone, 404);
  await network.answer(`Products/${second?.id}`, { id: second?.id, quantity: 4 });
  // Updates the totals.
  await network.answer('bulk', []);
  expect((await saving)?.result).toBe('saved');
  expect(lineItems.products).not.toContain(first);
  expect(show).toHaveBeenCalledWith(`lost_record_${first?.id}`, expect.anything());
  // The form closes.
  await expect.poll(getTotal).toBeUndefined();
});

test('only the changed line item is added up again, and the screen of the quote shows the new total at once', async () => {
  app.controller.navigate('Quotes/q1');
  await network.answer('Quotes/q1', quote);
  const [first] = (await open()).products;
  first?.set('quantity', 3);
  getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView())?.save();
  await network.answer('Quotes/q1', quote);
  await network.answer(`Products/${first?.id}`, { id: first?.id, quantity: 3 });
  const { requests } = JSON.parse(String((await network.next('bulk')).body));
  expect(requests).toMatchObject([{ url: expect.stringContaining(`Products/${first?.id}/link/quotes/q1`) }]);
  const related_record = { ...quote, _module: 'Quotes', total: 512 };
  await network.answer('bulk', [{ status: 200, contents: { related_record } }]);
  await expect.poll(getTotal).toBeUndefined();
  document.querySelector<HTMLElement>('.tab[data-tab-index="1"]')?.click();
  await expect.poll(() => document.querySelector('.view__bundles-summary')?.textContent).toContain('512.00');
});

test('a quote is saved although its totals cannot be added up', async () => {
  const [first] = (await open()).products;
  first?.set('quantity', 3);
  const saving = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView())?.save();
  await network.answer('Quotes/q1', quote);
  await network.answer(`Products/${first?.id}`, { id: first?.id, quantity: 3 });
  await network.answer('bulk', { error: 'fatal_error' }, 500);
  expect((await saving)?.result).toBe('saved');
  await expect.poll(getTotal).toBeUndefined();
});

test('the items of a group that a colleague has deleted are saved in the default group', async () => {
  const lineItems = await open();
  const [home, extras] = lineItems.groups;
  if (!home || !extras) throw new Error('The groups are missing.');
  const [table] = lineItems.getItems(extras);
  extras.set('name', 'Terrace');
  const saving = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView())?.save();
  await network.answer('Quotes/q1', quote);
  const gone = { error: 'not_found' };
  await network.answer(`ProductBundles/${extras.id}`, gone, 404);
  await network.answer(`ProductBundles/${extras.id}`, gone, 404);
  await network.answer(`ProductBundles/${home.id}/link/products/${table?.id}`, { related_record: {} });
  await network.answer(`Products/${table?.id}`, { id: table?.id });
  await network.answer('bulk', []);
  expect((await saving)?.result).toBe('saved');
  expect(lineItems.groups).toEqual([home]);
  await expect.poll(getTotal).toBeUndefined();
});

test("a copy includes the line items, but not the link to the original's revenue line item", async () => {
  app.controller.navigate('Quotes');
  const sourceModel = app.data.createBean('Quotes', deepCopy(quote));
  const originals = new QuoteLineItems(sourceModel, new SaveProgress({ syncAlert() {} }));
  for (const item of originals.products) item.set({ revenuelineitem_id: 'r1', quote_id: 'q1' });
  const form = await openForm('Quotes', { duplicate: true, sourceModel });
  const saving = form?.save();
  const { body } = await network.next('/Quotes?');
  const { id: quote_id, product_bundles } = JSON.parse(String(body));
  const items = (...names: string[]) => ({ create: names.map((name) => ({ name, quote_id })) });
  expect(product_bundles.create).toMatchObject([
    { products: items('Oven', 'Chair') },
    { products: items('Table') },
  ]);
  expect(String(body)).not.toContain('q1');
  await network.answer('/Quotes?', { ...quote, id: 'q2' });
  await network.answer('/bulk', []);
  expect((await saving)?.result).toBe('saved');
  expect(network.log.join()).not.toContain('RevenueLineItems');
  // The copy opens.
  await network.next('Quotes/q2');
});

test('errors on the other tab are shown there', async () => {
  await open();
  enter('discount_price', '');
  document.querySelector<HTMLElement>('.tab[data-tab-index="0"]')?.click();
  const form = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  await form?.save();
  await expect.poll(() => document.activeElement).toBe(getInput('discount_price'));
});

test('errors on a tab that was never opened are shown there', async () => {
  const parentModel = app.data.createBean('RevenueLineItems', { id: 'i1', name: 'Ovens' });
  app.controller.navigate('Quotes/create', { data: { convertOptions: { parentModel } } });
  await network.answer('TaxRates', { records: [] });
  const form = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  form?.model?.set({ billing_account_name: 'Bakery', date_quote_expected_closed: '2027-01-31' });
  expect(getInput('discount_price')).toBeUndefined();
  await form?.save();
  await expect.poll(() => document.activeElement?.getAttribute('name')).toBe('discount_price');
});

test('a quote for an opportunity goes to its customer, unless the user has chosen another one', async () => {
  const begin = async () => {
    app.controller.navigate('Opportunities/o1/link/quotes/create');
    const deal = { id: 'o1', name: 'Ovens', account_id: 'a1', account_name: 'Bakery' };
    await network.answer('Opportunities/o1', deal);
    return getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView())?.model;
  };
  const address = { id: 'a1', billing_address_city: 'Porto' };
  const offer = await begin();
  await network.answer('Accounts/a1', address);
  expect(offer?.attributes).toMatchObject({
    billing_account_name: 'Bakery',
    shipping_account_id: 'a1',
    billing_address_city: 'Porto',
  });
  app.controller.clean({ disposeAll: true });
  const other = await begin();
  other?.set({ billing_account_id: 'a2', billing_account_name: 'Mill' });
  await network.answer('Accounts/a1', address);
  expect(other?.get('billing_address_city')).toBeUndefined();
});

test('a delivery address goes with the account from which the quote has taken it', async () => {
  const describe = (id: string, line: string) => {
    const lines = ['city', 'country', 'postalcode', 'state', 'street'];
    return { id, ...Object.fromEntries(lines.map((name) => [`shipping_address_${name}`, line])) };
  };
  app.controller.navigate('Opportunities/o1/link/quotes/create');
  await network.answer('Opportunities/o1', { id: 'o1', account_id: 'a1', account_name: 'Bakery' });
  await network.answer('Accounts/a1', describe('a1', 'Porto'));
  const offer = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView())?.model;
  const getStreet = () => offer?.get('shipping_address_street');
  expect(getStreet()).toBe('Porto');
  offer?.set({ shipping_account_id: 'a2', shipping_account_name: 'Mill' });
  expect(getStreet()).toBeFalsy();
  await network.answer('Accounts/a2', describe('a2', 'Faro'));
  expect(getStreet()).toBe('Faro');
  offer?.set('shipping_address_street', 'Quay 1');
  offer?.set({ shipping_account_id: 'a1', shipping_account_name: 'Bakery' });
  expect(getStreet()).toBe('Quay 1');
});

test('an amount that was entered before the opportunity arrives follows it to its currency', async () => {
  app.controller.navigate('Opportunities/o1/link/quotes/create');
  await network.next('Opportunities/o1');
  const form = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  form?.$el.trigger('pointerdown');
  form?.model?.set('shipping', 100);
  await network.answer('Opportunities/o1', { id: 'o1', currency_id: 'gbp' });
  await expect.poll(() => form?.model?.get('currency_id')).toBe('gbp');
  expect(Number(form?.model?.get('shipping'))).toBe(86);
});

test('a quote that starts with a line item has its total before the user looks at the line items', async () => {
  const item = { id: 'i1', name: 'Ovens', quantity: 2, discount_price: 100 };
  const parentModel = app.data.createBean('RevenueLineItems', item);
  app.controller.navigate('Quotes/create', { data: { convertOptions: { parentModel } } });
  const getForm = () => getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  await expect.poll(() => Number(getForm()?.model?.get('total'))).toBe(200);
  expect(getForm()?.hasUnsavedChanges()).toBe(false);
  expect(getInput('quantity')).toBeUndefined();
});

test('a restored draft of a quote has its total before the user looks at the line items', async () => {
  app.controller.navigate('Quotes/create');
  await network.answer('TaxRates', { records: [] });
  const form = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  const items = [{ link: 'products', values: { quantity: 2, discount_price: 100 } }];
  form?.parts?.enterDraft({ groups: [{ isDefault: true, values: {}, items }], removed: [] });
  await expect.poll(() => Number(form?.model?.get('total'))).toBe(200);
});

test('a quote from a revenue line item goes to its customer, even if the user may not see line items', async () => {
  vi.spyOn(app.acl, 'hasAccess').mockImplementation((_action, module) => module !== 'Products');
  const parentModel = app.data.createBean('RevenueLineItems', { id: 'i1', name: 'Ovens', account_id: 'a1' });
  app.controller.navigate('Quotes/create', { data: { convertOptions: { parentModel } } });
  await network.answer('Accounts/a1', { id: 'a1', billing_address_city: 'Porto' });
  const { model } = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView()) ?? {};
  expect(model?.attributes).toMatchObject({ name: 'Ovens', billing_address_city: 'Porto' });
});

test('after an outage, a quote takes the addresses that the user has not begun to enter', async () => {
  app.controller.navigate('Opportunities/o1/link/quotes/create');
  await network.next('Opportunities/o1');
  const form = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  form?.$el.trigger('pointerdown');
  form?.model?.set('billing_address_street', 'Hill 2');
  await network.answer('Opportunities/o1', { id: 'o1', account_id: 'a1', account_name: 'Bakery' });
  await network.answer('Accounts/a1', {}, 503);
  app.events.trigger('network:changed');
  await network.answer('Accounts/a1', {
    id: 'a1',
    billing_address_city: 'Porto',
    shipping_address_city: 'Faro',
  });
  expect(form?.model?.attributes).toMatchObject({
    billing_address_street: 'Hill 2',
    shipping_address_city: 'Faro',
  });
  expect(form?.model?.get('billing_address_city')).toBeUndefined();
});

test("a new quote that is saved immediately includes its tax rate and the customer's addresses", async () => {
  app.controller.navigate('Opportunities/o1/link/quotes/create');
  const deal = { id: 'o1', name: 'Ovens', account_id: 'a1', account_name: 'Bakery' };
  await network.answer('Opportunities/o1', deal);
  const form = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  form?.model?.set({ name: 'Ovens', date_quote_expected_closed: '2027-01-31' });
  form?.save();
  await network.answer('TaxRates', { records: [{ id: 't1', name: 'Full rate', value: 19 }] });
  await network.answer('Accounts/a1', { id: 'a1', billing_address_city: 'Porto' });
  const { body } = await network.next('o1/link/quotes?');
  expect(JSON.parse(String(body))).toMatchObject({ taxrate_id: 't1', billing_address_city: 'Porto' });
});
