import { pick, remove } from 'lodash-es';
import { expect, test } from 'vitest';
import type { UserAttributes } from '../../framework/access/user';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import { openForm } from '../actions/dynamic-forms';
import { getEditForm } from '../edit/edit-view';
import opportunityForm from '.';
import { RliCollectionEditView } from './rli-collection-edit-view';

function start(user?: UserAttributes): FakeNetwork {
  const network = startScreens({ user });
  enterArea(opportunityForm);
  return network;
}

async function open(address = 'Opportunities/create') {
  app.controller.navigate(address);
  const find = () => getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  await expect.poll(find).toBeDefined();
  const form = find();
  if (!form?.model) throw new Error('There is no form.');
  return { form, deal: form.model, items: getItems(form.parts) };
}

function getItems(parts: unknown): RliCollectionEditView {
  if (!(parts instanceof RliCollectionEditView)) throw new Error('There are no line items.');
  return parts;
}

test('line items take the customer, add up to the amount, and are restored after a new sign-in', async () => {
  start();
  const { deal, items } = await open();
  deal.set({ account_id: 'a1', account_name: 'Bakery', sales_stage: 'Proposal', date_closed: '2027-01-31' });
  for (const likely_case of [70, 30]) {
    items.addNewRLItem();
    items.collection.last()?.set({ likely_case });
  }
  document.querySelector<HTMLElement>('.line-item__delete')?.click();
  items.addNewRLItem();
  expect(deal.get('amount')).toBe('30');

  app.controller.clean({ disposeAll: true });
  const { items: again } = await open();
  expect(again.collection.map(({ attributes }) => attributes)).toMatchObject([
    { account_name: 'Bakery', likely_case: 30 },
    { account_name: 'Bakery', sales_stage: 'Proposal', probability: '60', date_closed: '2027-01-31' },
  ]);
  expect(document.querySelectorAll('.line-item')).toHaveLength(2);
});

test('line items take an account that loads late, and the one that replaces a deleted account', async () => {
  const network = start();
  const { form, deal, items } = await open('Accounts/a1/link/opportunities/create');
  const getAccounts = () => items.collection.map((item) => item.get('account_id'));
  deal.set({ name: 'Two ovens', date_closed: '2027-01-31' });
  for (const account_id of [undefined, 'a2']) {
    items.addNewRLItem();
    items.collection.last()?.set({ name: 'Oven', likely_case: 70, account_id });
  }
  await network.answer('Accounts/a1', { id: 'a1', name: 'Bakery' });
  await expect.poll(getAccounts).toEqual(['a1', 'a2']);
  form.save();
  await network.answer('Accounts/a1/link/opportunities', { error: 'not_found' }, 404);
  await network.answer('Accounts/a1', { error: 'not_found' }, 404);
  const { body } = await network.next('/Opportunities');
  const create = [{ account_id: '' }, { account_id: 'a2' }];
  expect(JSON.parse(String(body))).toMatchObject({ account_id: '', revenuelineitems: { create } });
  deal.set({ account_id: 'a3', account_name: 'Mill' });
  expect(getAccounts()).toEqual(['a3', 'a2']);
});

test('an opportunity can be saved below an account that the user may not see', async () => {
  const network = start();
  const { form, deal } = await open('Accounts/a1/link/opportunities/create');
  await network.answer('Accounts/a1', { error: 'not_authorized' }, 403);
  deal.set({ name: 'Two ovens', date_closed: '2027-01-31' });
  form.save();
  const { body } = await network.next('Accounts/a1/link/opportunities');
  expect(JSON.parse(String(body))).toMatchObject({ account_id: 'a1' });

  await network.answer('Accounts/a1/link/opportunities', { error: 'not_found' }, 404);
  await network.answer('Accounts/a1', { error: 'not_found' }, 404);
  // The app doesn't know the account's name.
  const getAlerts = () => document.querySelector('#alerts')?.textContent;
  await expect.poll(getAlerts).toContain('has since been deleted and could not be added');
});

test('an opportunity and its line items get the required date that their forms lack', async () => {
  const network = start();
  for (const module of ['Opportunities', 'RevenueLineItems']) {
    const [panel] = app.metadata.getView(module, 'edit')?.panels ?? [];
    remove(panel?.fields ?? [], (field) => membersOf(field).name === 'date_closed');
  }
  const { form, deal, items } = await open();
  deal.set({ name: 'Two ovens', account_id: 'a1', account_name: 'Bakery' });
  items.addNewRLItem();
  items.collection.last()?.set({ name: 'Oven', likely_case: 70 });
  form.save();
  const { body } = await network.next('/Opportunities');
  const date_closed = expect.stringMatching(/^\d{4}-\d\d-\d\d$/);
  expect(JSON.parse(String(body))).toMatchObject({
    date_closed,
    revenuelineitems: { create: [{ date_closed }] },
  });
});

test('without line items the typed amount stays', async () => {
  const network = start();
  const { deal } = await open();
  const form = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  deal.set({ name: 'Two ovens', account_id: 'a1', account_name: 'Bakery', date_closed: '2027-01-31' });
  deal.set('amount', '5000');
  form?.save();
  const { body } = await network.next('/Opportunities');
  expect(JSON.parse(String(body))).toMatchObject({ amount: '5000' });
});

test('the amount is locked while line items add up to it, and without them returns to what was entered', async () => {
  start();
  let { form, deal, items } = await open();
  const getAmount = () => {
    const field = form.getField('amount');
    return [field?.isDisabled(), field?.$('input').val() ?? field?.$('.field__control').text().trim()];
  };
  const addItem = (likely_case: number) => {
    items.addNewRLItem();
    items.collection.last()?.set({ likely_case });
  };
  const deleteItem = () => document.querySelector<HTMLElement>('.line-item__delete')?.click();
  form.unsaved?.begin();
  deal.set('amount', '7777');
  expect(getAmount()).toEqual([false, '7777.00']);
  addItem(60);
  addItem(40);
  expect(getAmount()).toEqual([true, '€100.00']);
  deal.changeCurrencyId('usd');
  expect(getAmount()).toEqual([true, '$108.00']);

  app.controller.clean({ disposeAll: true });
  ({ form, deal, items } = await open());
  deleteItem();
  expect(getAmount()).toEqual([true, '$43.20']);
  deleteItem();
  expect(getAmount()).toEqual([false, '8399.16']);
  deal.set('amount', '50');
  addItem(100);
  deleteItem();
  expect(getAmount()).toEqual([false, '50.00']);
});

test.each([
  [0, { amount: 700, best_case: 900 }],
  [2, { amount: '0' }],
])('the copy of an opportunity with %i line items has none, and the estimates %o', async (count, copied) => {
  start();
  app.controller.navigate('Opportunities/o1');
  const estimates = { amount: 700, best_case: 900 };
  const sourceModel = app.data.createBean('Opportunities', { ...estimates, total_revenue_line_items: count });
  const copy = await openForm('Opportunities', { duplicate: true, sourceModel });
  expect(pick(copy?.model?.attributes, Object.keys(estimates))).toEqual(copied);
});

test('reports a missing line item when one is required', async () => {
  start();
  const options = { isRliRequired: true, serverSync: false };
  const form = await openForm('Opportunities', { create: true }, { initOptions: options });
  expect(await form?.save()).toEqual({ result: 'invalid' });
  expect(document.querySelector('#alerts')?.textContent).toContain('Line items cannot be empty.');
});

test("hides the line items tab from users who can't create any", async () => {
  start({ acl: { RevenueLineItems: { create: 'no' } } });
  app.controller.navigate('Opportunities/create');
  await expect.poll(() => document.querySelector('[name="name"]')).not.toBeNull();
  expect(document.querySelectorAll('.tab')).toHaveLength(0);
});

test('loads an existing opportunity with all fields of its form', async () => {
  const network = start();
  app.controller.navigate('Opportunities/o1/edit');
  expect((await network.next('Opportunities/o1')).url).toContain('view=edit');
});

test('the line items of a deal that is entered again only count as changed when they are, and return once', async () => {
  start();
  app.controller.navigate('Leads');
  const create = [{ id: 'i1', name: 'Oven', likely_case: 70 }];
  const model = app.data.createBean('Opportunities', { name: 'Two ovens', revenuelineitems: { create } });
  const form = await openForm(
    'Opportunities',
    { create: true, model },
    { initOptions: { serverSync: false } },
  );
  expect(form?.hasUnsavedChanges()).toBe(false);
  document.querySelector('.view__edit-tabs')?.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  expect(form?.hasUnsavedChanges()).toBe(false);
  getItems(form?.parts).collection.last()?.set({ likely_case: 80 });
  expect(form?.hasUnsavedChanges()).toBe(true);

  app.controller.clean({ disposeAll: true });
  app.router.refresh();
  const find = () => getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  await expect.poll(find).toBeDefined();
  expect(getItems(find()?.parts).collection.map((item) => item.get('likely_case'))).toEqual([80]);
});
