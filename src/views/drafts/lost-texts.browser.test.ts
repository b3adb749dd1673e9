import { pick } from 'lodash-es';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { toViewField } from '../../framework/components/panel-fields';
import type { EditView } from '../edit/edit-view';
import { type, writeText } from '../edit/test-form';
import {
  continueWithRights,
  create,
  openForm,
  read,
  sendAsColleague,
  startWithServer,
} from '../edit/test-server-form';
import opportunityForm from '../opportunity-form';
import quotes from '../quotes';

const LEFT = ['website', 'employees', 'phone_alternate'];

/** An administrator removes two fields, calculates one, closes one to the user, and only takes the last one off the form. */
function changeFields(): void {
  const { fields = {}, views } = app.metadata.getModule('Accounts') ?? {};
  for (const panel of views?.edit?.meta?.panels ?? [])
    panel.fields = panel.fields.filter((field) => !LEFT.includes(toViewField(field).name ?? ''));
  delete fields.website;
  delete fields.employees;
  Object.assign(fields.phone_office ?? {}, { calculated: true, enforced: true });
  app.user.set({ acl: { Accounts: { fields: { description: { write: 'no', create: 'no' } } } } });
  app.data.declareModels();
}

const listTexts = () => Array.from(document.querySelectorAll('.alert li'), ({ textContent }) => textContent);

test('the user can copy what they have written if the form fails to take it', async () => {
  await startWithServer('lostTexts');
  app.alert.init();
  await openForm('Accounts/create');
  type('name', 'Mill');
  app.controller.clean({ disposeAll: true });
  for (const draft of app.drafts?.getAll(app.user.get('id')).values() ?? [])
    Object.assign(draft, { files: null });
  const { form } = await openForm('Accounts/create');
  expect(listTexts()).toEqual(['Name: Mill']);
  form.skipNavigationAfterSave = true;
  type('name', 'Old Mill');
  expect((await form.save()).result).toBe('saved');
});

test.each<[when: string, notice: (form: EditView) => unknown]>([
  ['the form learns of it', (form) => form.readStoredRecord({ date_modified: '2030-01-01T00:00:00Z' })],
  ['they save', (form) => form.save()],
])(
  'the user can copy what they have written in a record that a colleague took over when %s',
  async (_when, notice) => {
    const network = await startWithServer('lostTexts');
    app.alert.init();
    await continueWithRights({ Accounts: { edit: 'owner' } }, network);
    const id = await create('Accounts', { name: 'Bakery', assigned_user_id: 'user-sally' });
    const { form, record } = await openForm(`Accounts/${id}/edit`);
    type('name', 'Mill');
    await sendAsColleague('PUT', `Accounts/${id}`, { name: 'Old Bakery', assigned_user_id: 'user-max' });
    await notice(form);
    expect(listTexts()).toEqual(['Name: Mill']);
    expect([form.isReadOnly, form.hasUnsavedChanges(), record.get('name')]).toEqual([
      true,
      false,
      'Old Bakery',
    ]);
  },
);

test.each<[where: string, text: string, write: () => unknown, finish?: () => unknown]>([
  ['in the form', 'Name: Mill', () => type('name', 'Mill')],
  [
    'above the form',
    'Description: Closed on Mondays',
    () => writeText('Description', 'Closed on Mondays'),
    () => page.getByText('Done').click(),
  ],
])(
  'the user can copy what they are typing %s of a record that a colleague has deleted',
  async (_where, text, write, finish) => {
    await startWithServer('lostTexts');
    app.alert.init();
    const id = await create('Accounts', { name: 'Bakery' });
    const { form } = await openForm(`Accounts/${id}/edit`);
    await write();
    await sendAsColleague('DELETE', `Accounts/${id}`, {});
    await form.loadData({ forceFetch: true });
    await finish?.();
    await expect.poll(listTexts).toEqual([text]);
    expect(form.hasUnsavedChanges()).toBe(false);
  },
);

test('the user can copy what they are writing in a line item of a quote that a colleague has deleted', async () => {
  await startWithServer('lostTexts', quotes);
  app.alert.init();
  const { form } = await openForm('Quotes/quote-1/edit');
  await page.getByRole('tab', { name: 'Line items' }).click();
  await page.getByRole('button', { name: 'Fits through' }).click();
  await page.getByRole('textbox', { name: 'Comment' }).fill('Too wide');
  await sendAsColleague('DELETE', 'Quotes/quote-1', {});
  await form.loadData({ forceFetch: true });
  await page.getByText('Done').click();
  await expect.poll(listTexts).toEqual(['Comment: Too wide']);
  expect(form.hasUnsavedChanges()).toBe(false);
});

test('the user can copy what they have written in a field that is closed in the new version, and saves the rest', async () => {
  const network = await startWithServer('lostTexts');
  app.alert.init();
  await continueWithRights({}, network);
  const id = await create('Accounts', { name: 'Bakery', phone_office: '1' });
  const { form, record } = await openForm(`Accounts/${id}/edit`);
  form.skipNavigationAfterSave = true;
  type('name', 'Mill');
  type('phone_office', '2');
  const server = await read(`Accounts/${id}`);
  expect(form.handOutIfClosed(server)).toBe(false);
  const _acl = { fields: { phone_office: { write: 'no', create: 'no' } } };
  expect(form.handOutIfClosed({ ...server, _acl })).toBe(true);
  expect([listTexts(), record.get('phone_office')]).toEqual([['Phone: 2'], '1']);
  expect(document.body.textContent).toMatch(/You may not change .?Phone/);
  expect((await form.save()).result).toBe('saved');
  expect(await read(`Accounts/${id}`)).toMatchObject({ name: 'Mill', phone_office: '1' });
});

test('a user who has given their record away has saved it, also if the answer was lost', async () => {
  const network = await startWithServer('lostTexts');
  app.alert.init();
  await continueWithRights({ Accounts: { edit: 'owner' } }, network);
  const id = await create('Accounts', { name: 'Bakery', assigned_user_id: 'user-sally' });
  const { form, record } = await openForm(`Accounts/${id}/edit`);
  form.skipNavigationAfterSave = true;
  type('name', 'Mill');
  record.set({ assigned_user_id: 'user-max', assigned_user_name: 'Max Weller' });
  network.failWrite('answer lost');
  expect((await form.save()).result).toBe('error');
  expect((await form.save()).result).toBe('saved');
  expect(listTexts()).toEqual([]);
  expect(await read(`Accounts/${id}`)).toMatchObject({ name: 'Mill', assigned_user_id: 'user-max' });
});

test('the user can copy what they have written in fields that are gone, and saves the rest', async () => {
  await startWithServer('lostTexts');
  app.alert.init();
  const id = await create('Accounts', { name: 'Bakery', phone_office: '1' });
  const open = () => openForm(`Accounts/${id}/edit`);
  const close = () => app.controller.clean({ disposeAll: true });
  const { record } = await open();
  const typed = {
    name: 'Mill',
    website: 'mill.example',
    employees: '7',
    phone_office: '2',
    phone_alternate: '3',
  };
  for (const [name, text] of Object.entries(typed)) type(name, text);
  // Long texts have a screen of their own.
  record.set('description', 'By the river');
  close();
  changeFields();
  await open();
  const lost = ['Phone: 2', 'Website: mill.example', 'Description: By the river'];
  expect(listTexts()).toEqual(lost);

  type('name', 'Old Mill');
  close();
  const { form } = await open();
  form.skipNavigationAfterSave = true;
  expect((await form.save()).result).toBe('saved');
  expect(await read(`Accounts/${id}`)).toMatchObject({
    name: 'Old Mill',
    phone_office: '1',
    phone_alternate: '3',
  });
  // A tap on the text is part of selecting it.
  document.querySelector<HTMLElement>('.alert li')?.click();
  expect(listTexts()).toEqual(lost);
  document.querySelector<HTMLElement>('.alert--warning .alert__close')?.click();
  expect(listTexts()).toEqual([]);
});

test('a total follows the quantity on the server when the entered one can no longer be saved', async () => {
  await startWithServer('lostTexts', opportunityForm);
  const deal = { opportunity_id: 'opportunity-1', opportunity_name: 'Harbour Bakery' };
  const price = { discount_price: '100', quantity: '3', likely_case: '300' };
  const id = await create('RevenueLineItems', { name: 'Oven', ...deal, ...price, date_closed: '2027-01-04' });
  const open = () => openForm(`RevenueLineItems/${id}/edit`);
  const { record } = await open();
  type('name', 'Old oven');
  record.set('quantity', '9');
  expect(Number(record.get('likely_case'))).toBe(900);
  app.controller.clean({ disposeAll: true });
  app.user.set({ acl: { RevenueLineItems: { fields: { quantity: { write: 'no', create: 'no' } } } } });
  const { form } = await open();
  form.skipNavigationAfterSave = true;
  expect((await form.save()).result).toBe('saved');
  const { name, quantity, likely_case } = await read(`RevenueLineItems/${id}`);
  expect([name, quantity, likely_case].map(String)).toEqual(['Old oven', '3', '300']);
});

test('a restored deal keeps its new currency and amounts, although its total is always locked', async () => {
  await startWithServer('lostTexts', opportunityForm);
  const open = () => openForm('Opportunities/opportunity-1/edit');
  const { record } = await open();
  type('name', 'Ovens');
  record.changeCurrencyId('gbp');
  record.set('best_case', '50000');
  const list = ({ attributes }: typeof record) =>
    pick(attributes, ['currency_id', 'amount', 'best_case', 'worst_case']);
  const entered = list(record);
  app.controller.clean({ disposeAll: true });
  expect(list((await open()).record)).toEqual(entered);
});
