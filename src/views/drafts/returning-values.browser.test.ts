import { pick } from 'lodash-es';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { RelateField } from '../../fields/relate/relate-field';
import type { FaultyNetwork } from '../../framework/api/test-faulty-network';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { recordsOf } from '../../framework/utils/members';
import { TarvoView } from '../../ui/tarvo-view';
import appointments from '../appointments';
import { type } from '../edit/test-form';
import { create, openForm, read, sendAsColleague, showConfirm, waitForForm } from '../edit/test-server-form';
import opportunityForm from '../opportunity-form';
import posts from '../posts';
import purchasedItemForm from '../purchased-item-form';
import quotes from '../quotes';
import { pause, readDevice, restart, startOnPhone } from './test-phone';

const DEAL = { name: 'Deal', date_closed: '2026-05-01', sales_stage: 'Prospecting', account_id: 'account-1' };

const MEETING = {
  name: 'Talk',
  status: 'Planned',
  date_start: '2027-02-01T10:00:00Z',
  date_end: '2027-02-01T11:00:00Z',
};

/** Stores a revenue line item for one piece of 100, and returns its id. */
async function createItem(): Promise<string> {
  const item = {
    name: 'Flour',
    quantity: 1,
    discount_price: 100,
    likely_case: 100,
    date_closed: '2026-05-01',
  };
  return create('RevenueLineItems', { ...item, opportunity_id: await create('Opportunities', DEAL) });
}

let network: FaultyNetwork;

beforeEach(async () => {
  network = await startOnPhone(
    'returningValues',
    appointments,
    opportunityForm,
    purchasedItemForm,
    quotes,
    posts,
  );
});

afterEach(() => app.router.stop());

const numbers = (record: TarvoBean | undefined, ...names: string[]) =>
  names.map((name) => Number(record?.get(name)));

/** The phone closes the app in the background, and the user opens it again. */
async function leaveAndReturn(): ReturnType<typeof waitForForm> {
  await pause();
  await restart();
  return waitForForm();
}

test('a total follows the quantity that was being typed when the phone closed the app', async () => {
  const id = await createItem();
  await openForm(`RevenueLineItems/${id}/edit`);
  for (const [quantity, total] of [
    [5, 500],
    // This is what the server has, but no longer what the form had.
    [1, 100],
    [3, 300],
  ]) {
    type('quantity', `${quantity}`);
    const { record } = await leaveAndReturn();
    expect(numbers(record, 'quantity', 'likely_case')).toEqual([quantity, total]);
  }
  const { form } = await waitForForm();
  expect(await form.save()).toEqual({ result: 'saved' });
  expect(await read(`RevenueLineItems/${id}`)).toMatchObject({ quantity: 3, likely_case: '300' });
});

test.each<
  [what: string, getAddress: () => Promise<string>, own: Attributes, theirs: Attributes, both: Attributes]
>([
  [
    'total',
    async () => `RevenueLineItems/${await createItem()}`,
    { quantity: 5 },
    { discount_price: 200, likely_case: 200 },
    { quantity: 5, likely_case: '1000' },
  ],
  [
    'length of a meeting',
    async () => `Meetings/${await create('Meetings', MEETING)}`,
    { date_end: '2027-02-01T12:00:00Z' },
    { date_start: '2027-02-02T10:00:00Z', date_end: '2027-02-02T11:00:00Z' },
    { date_start: '2027-02-02T10:00:00Z', date_end: '2027-02-02T12:00:00Z' },
  ],
  [
    'end of a service',
    async () => 'PurchasedLineItems/purchased-item-5',
    { service_duration_value: '2' },
    { service_start_date: '2027-01-01', service_end_date: '2027-12-31' },
    { service_start_date: '2027-01-01', service_end_date: '2028-12-31' },
  ],
])(
  'the %s is right if a colleague was faster while the app was closed',
  async (_what, getAddress, own, theirs, both) => {
    const address = await getAddress();
    const { form: former, record } = await openForm(`${address}/edit`);
    former.unsaved?.begin();
    record.set(own);
    await pause();
    await sendAsColleague('PUT', address, theirs);
    await restart();
    await waitForForm();
    const { form } = await leaveAndReturn();
    // The user is asked, and sees the result before it is saved.
    expect(await form.save()).not.toEqual({ result: 'saved' });
    expect(await form.save()).toEqual({ result: 'saved' });
    expect(await read(address)).toMatchObject(both);
  },
);

test('a service ends later if its duration was being typed', async () => {
  const address = 'PurchasedLineItems/purchased-item-5';
  await sendAsColleague('PUT', address, { service_start_date: '2026-10-09' });
  await openForm(`${address}/edit`);
  type('service_duration_value', '2');
  const { record } = await leaveAndReturn();
  expect(record.get('service_end_date')).toBe('2028-10-08');
});

test('a total that the user has entered stays', async () => {
  const { form } = await openForm('RevenueLineItems/create');
  for (const [name, text] of Object.entries({ discount_price: '100', quantity: '5', likely_case: '450' })) {
    type(name, text);
    form.endTyping();
  }
  type('name', 'Rye');
  const { record } = await leaveAndReturn();
  expect(numbers(record, 'quantity', 'likely_case')).toEqual([5, 450]);
});

test('the amount of a new deal follows its line items', async () => {
  const { form } = await openForm('Opportunities/create', { defaultFieldsValues: { name: 'Deal' } });
  for (const selector of ['.tab + .tab', '.line-item__add']) {
    document.querySelector<HTMLElement>(selector)?.click();
  }
  expect(form.parts?.records?.[0]?.get('name')).toBeUndefined();
  form.parts?.records?.[0]?.set({ discount_price: 100, quantity: 1 });
  type('quantity', '5');
  const { form: same, record } = await leaveAndReturn();
  expect(numbers(same.parts?.records?.[0], 'quantity', 'likely_case')).toEqual([5, 500]);
  expect(record.get('amount')).toBe('500');
  // An administrator can take the right to create deals away meanwhile.
  await pause();
  await restart('max', async () => {
    app.user.set({ acl: { Opportunities: { create: 'no' } } });
    await app.drafts?.comeBack();
  });
  const getAlerts = () => document.querySelector('#alerts')?.textContent;
  await expect.poll(getAlerts).toMatch(/Line item: .*Total: €500.00, Quantity: 5/);
});

/** Chooses a product, of which the phone only has the name. Returns its price. */
async function chooseProduct(place = -1): Promise<number> {
  const product = recordsOf(await read('ProductTemplates')).at(place);
  const screen = app.controller.layoutManager.getRecordLayout()?.getMainView();
  const views = screen instanceof TarvoView ? screen.getAllViews() : [];
  const fields = views.flatMap((view) => [...view.fields.values()]);
  const field = fields.find(({ name }) => name === 'product_template_name');
  const known = { ...pick(product, 'name', 'date_modified'), id: String(product?.id), _is_whole: false };
  field?.el.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  if (field instanceof RelateField)
    await field.onRelatedItemSelected(app.data.createBean('ProductTemplates', known));
  return Number(product?.discount_price);
}

test.each<[what: string, getAddress: () => Promise<string>]>([
  ['line item', async () => `RevenueLineItems/${await createItem()}/edit`],
  ['new deal', async () => 'Opportunities/create'],
  ['quote', async () => 'Quotes/quote-1/edit'],
])('the price of a product still arrives in a %s', async (_what, getAddress) => {
  await openForm(await getAddress());
  for (const selector of ['.tab + .tab', '.line-item__add']) {
    document.querySelector<HTMLElement>(selector)?.click();
  }
  await pause();
  const price = await chooseProduct();
  await leaveAndReturn();
  let returned = await leaveAndReturn();
  const getItem = () => {
    const items = returned.form.parts?.records ?? [];
    return items.find(({ module }) => /Items|Products/.test(module)) ?? returned.record;
  };
  await expect.poll(() => numbers(getItem(), 'discount_price')).toEqual([price]);
  returned = await leaveAndReturn();
  document.querySelector<HTMLElement>('.tab + .tab')?.click();
  // The price of the next product has yet to arrive. This one isn't taken for it, and neither is the total.
  await chooseProduct(-2);
  const amounts = numbers(getItem(), 'discount_price', 'likely_case', 'total_amount');
  expect(amounts).not.toContain(price);
});

test('the price of another product is still unknown to a user who may not enter it', async () => {
  const acl = { RevenueLineItems: { fields: { discount_price: { write: 'no' } } } };
  app.user.set({ acl });
  await openForm(`RevenueLineItems/${await createItem()}/edit`);
  await chooseProduct();
  await pause();
  await restart('max', async () => {
    app.user.set({ acl });
    await app.drafts?.comeBack();
  });
  const { record } = await waitForForm();
  record.set('quantity', 3);
  expect(record.attributes).toMatchObject({ discount_price: Number.NaN, likely_case: null });
});

/** Taps buttons one after the other. */
async function tap(...names: string[]): Promise<void> {
  for (const name of names) await page.getByRole('button', { name, exact: true }).click();
}

test('a chosen account returns although the user has not decided about its address', async () => {
  await openForm('Contacts/create');
  showConfirm.mockClear().mockReturnValueOnce(new Promise(() => {}));
  await tap('Account', 'Amber Coast Ceramics');
  await expect.poll(() => showConfirm.mock.calls).toHaveLength(1);
  const { record } = await leaveAndReturn();
  expect(record.get('account_name')).toBe('Amber Coast Ceramics');
  await tap('Account Amber Coast Ceramics', 'Amber Coast Press');
  await expect.poll(() => record.get('primary_address_city')).toBe('Zurich');
});

test('records are still ticked that were to be linked, until the user cancels', async () => {
  const getTicked = () =>
    [...document.querySelectorAll('[aria-pressed=true]')].map((item) => item.textContent);
  app.controller.navigate('Accounts/account-1/link/contacts/associate');
  await tap("Joris 't Hart", "Bram 't Hart");
  for (const _time of ['first', 'second']) {
    await pause();
    await restart();
    await expect.poll(getTicked).toEqual(["Bram 't Hart", "Joris 't Hart"]);
  }
  await tap('Cancel');
  await expect.poll(readDevice).toBe('[[]]');
});

test('a comment that was being written returns above its record', async () => {
  app.controller.navigate('Contacts/contact-1');
  await tap('Add a Comment');
  const input = page.getByRole('textbox');
  await input.fill('Albatross');
  for (const _time of ['first', 'second']) {
    await pause();
    await restart();
    await expect.element(input).toHaveValue('Albatross');
  }
  await tap('Done');
  const readComments = async () => recordsOf((await read('Contacts/contact-1')).commentlog);
  await expect.poll(readComments).toEqual([expect.objectContaining({ entry: 'Albatross' })]);
  await expect.poll(readDevice).toBe('[[]]');
});

test('a comment returns that was being saved when the session expired', async () => {
  const input = page.getByRole('textbox');
  app.controller.navigate('Contacts/contact-1');
  await tap('Add a Comment');
  await input.fill('Albatross');
  network.failWrite('refused');
  page
    .getByRole('button', { name: 'Done' })
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }));
  app.controller.clean({ disposeAll: true });
  await expect.poll(readDevice).not.toBe('[[]]');
  await restart();
  await expect.element(input).toHaveValue('Albatross');
});
