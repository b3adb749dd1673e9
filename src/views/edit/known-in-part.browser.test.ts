import { omit, pick } from 'lodash-es';
import { expect, onTestFinished, test } from 'vitest';
import { openMemoryDatabase } from '../../../phone/memory-database';
import { TarvoField } from '../../fields/base/tarvo-field';
import { RelateField } from '../../fields/relate/relate-field';
import { awaitAnswer } from '../../framework/api/await-answer';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { recordsOf } from '../../framework/utils/members';
import { createFileStore } from '../../offline/storage/test-storage';
import { ComingValues } from '../../ui/coming-values';
import { TarvoView } from '../../ui/tarvo-view';
import { createRecord } from '../action-buttons/create-record';
import { duplicateRecord } from '../actions/duplicate-record';
import appointments from '../appointments';
import { DraftStore } from '../drafts/draft-store';
import { FormDrafts } from '../drafts/form-drafts';
import quotes from '../quotes';
import { convertToQuote } from '../quotes/conversions';
import type { EditView } from './edit-view';
import { TestDevice } from './simulation/test-device';
import { openForm, read, showConfirm, startWithServer, waitForForm } from './test-server-form';

/*
 * Without a network, people open records that the phone has only seen in a list. What it doesn't know of them isn't empty.
 */

const KEPT = ['Accounts', 'Contacts', 'Meetings', 'Users', 'RevenueLineItems', 'Quotes'];

/** Loses the network when the phone has this much of a record: the given fields, or all without one. */
async function loseNetwork(
  path: string,
  known: { fields: string[] } | { without: string },
): Promise<TestDevice> {
  await startWithServer('parts', appointments, quotes);
  const device = await TestDevice.start(KEPT);
  onTestFinished(() => device.stop());
  const [module = ''] = path.split('/');
  const all = await read(path);
  const isWhole = 'without' in known;
  const record = isWhole
    ? omit(all, known.without)
    : pick(all, 'id', 'date_modified', 'name', ...known.fields);
  await device.layers.storage.copies.saveRecords({ module, records: [record], isWhole });
  Object.assign(app, { network: { type: 'none' } });
  return device;
}

const getAlerts = () => document.querySelector('#alerts')?.textContent;

/** Everything that makes a new record from another one. */
const WAYS = {
  copy: (record: TarvoBean) => duplicateRecord({}, record),
  button: (model: TarvoBean) =>
    createRecord({ module: model.module, copyFromParent: true }, { model, view: new TarvoView({}) }),
  conversion: convertToQuote,
};

const ACCOUNT = 'Accounts/account-1';

test.each<[way: keyof typeof WAYS, path: string, lacking: Parameters<typeof loseNetwork>[1]]>([
  ['copy', ACCOUNT, { fields: [] }],
  ['copy', 'Meetings/meeting-1', { without: 'invitees' }],
  ['button', ACCOUNT, { fields: [] }],
  ['conversion', 'RevenueLineItems/line-item-1', { fields: ['likely_case', 'currency_id'] }],
])('without a network, a %s of %s needs the whole record', async (way, path, lacking) => {
  const [module, id = ''] = path.split('/');
  const start = async () => {
    try {
      await WAYS[way](app.data.createBean(module, { id }));
    } catch (error) {
      return String(error);
    }
    await expect.poll(() => getAlerts() || app.controller.layoutManager.getLayouts().length).toBeTruthy();
    return getAlerts();
  };
  await loseNetwork(path, lacking);
  expect(await start()).toContain('only a part of the record is on this device');
  await loseNetwork(path, { without: '' });
  expect(await start()).not.toContain('only a part');
  if (way === 'conversion') return;
  const { record } = await waitForForm();
  const { team_name, invitees } = await read(path);
  expect(record.getSnapshot()).toMatchObject({ team_name });
  expect(record.getRecords('invitees')?.length ?? 0).toBe(recordsOf(invitees).length);
});

test.each<[where: string, leave?: () => unknown]>([
  ['on the record'],
  ['on another screen', () => app.controller.navigate('Accounts')],
  ['on a screen above it', () => app.controller.loadScreen({ view: TarvoView, isDynamic: true })],
])('shows the rest of a record if the connection returns while the user is %s', async (_where, leave) => {
  const countGaps = () => document.querySelectorAll('.field-missing').length;
  await loseNetwork(ACCOUNT, { fields: [] });
  app.controller.navigate(ACCOUNT);
  await expect.poll(countGaps).toBeGreaterThan(0);
  leave?.();
  Object.assign(app, { network: { type: 'wifi' } });
  app.events.trigger('network:changed');
  if (leave) app.controller.goBack();
  await expect.poll(() => document.body.textContent).toContain('harbour-bakery.example');
  await expect.poll(countGaps).toBe(0);
});

test('a form shows the rest of its record once the connection is back, and keeps what the user is typing', async () => {
  await loseNetwork(ACCOUNT, { fields: [] });
  const { form, record } = await openForm(`${ACCOUNT}/edit`);
  const countGaps = () => form.$('.field-missing').length;
  await expect.poll(countGaps).toBeGreaterThan(1);
  form.unsaved?.begin();
  form.getField('website')?.$('input').trigger('focus');
  document.execCommand('insertText', false, 'mill.');
  for (const type of ['wifi', 'none', 'wifi']) {
    Object.assign(app, { network: { type } });
    app.events.trigger('network:changed');
  }
  await expect.poll(countGaps).toBe(0);
  document.execCommand('insertText', false, 'example');
  const { employees } = await read(ACCOUNT);
  expect(record.get('employees')).toBe(employees);
  showConfirm.mockClear();
  expect((await form.save()).result).toBe('saved');
  expect(showConfirm).toHaveBeenCalledWith(
    expect.stringContaining('My entry: mill.example'),
    expect.anything(),
  );
  expect(await read(ACCOUNT)).toMatchObject({ employees });
});

test('the user learns that the server has failed if it does not send the rest of a record', async () => {
  await loseNetwork(ACCOUNT, { fields: [] });
  Object.assign(app, { network: { type: 'wifi' } });
  const body = JSON.stringify({ path: ACCOUNT, status: 500, times: 1 });
  await fetch('/_servers/parts/_sample/faults', { method: 'POST', body });
  WAYS.copy(app.data.createBean('Accounts', { id: 'account-1' }));
  await expect.poll(getAlerts).toContain('The server has failed to send the whole record');
  WAYS.copy(app.data.createBean('Accounts', { id: 'account-1' }));
  await waitForForm();
});

test('a copy has the values that the server has yet to get', async () => {
  await loseNetwork(ACCOUNT, { without: '' });
  const account = app.data.createBean('Accounts', { id: 'account-1' });
  await account.fetchAsync();
  await account.saveAsync({ website: 'mill.example' }, { fields: ['website'] });
  Object.assign(app, { network: { type: 'wifi' } });
  WAYS.copy(account);
  expect((await waitForForm()).record.get('website')).toBe('mill.example');
});

test('an amount can only be entered if the phone knows its currency', async () => {
  const getInput = () => document.querySelector('[name="annual_revenue"]');
  await loseNetwork(ACCOUNT, { fields: ['annual_revenue'] });
  await openForm(`${ACCOUNT}/edit`);
  await expect.poll(() => document.querySelector('.field--currency.disabled')).not.toBeNull();
  expect(getInput()).toBeNull();
  await loseNetwork(ACCOUNT, { fields: ['annual_revenue', 'currency_id'] });
  await openForm(`${ACCOUNT}/edit`);
  await expect.poll(getInput).not.toBeNull();
});

test('a checkbox that the phone does not know says so, and is not saved as unchecked', async () => {
  const device = await loseNetwork(ACCOUNT, { fields: [] });
  const { form, record } = await openForm(`${ACCOUNT}/edit`);
  await expect.poll(() => form.getField('on_credit_hold')?.el.className).toContain('field-missing');
  form.unsaved?.begin();
  record.set('website', 'mill.example');
  expect((await form.save()).result).toBe('saved');
  expect(await device.readLog()).not.toContain('on_credit_hold');
});

test('the only guest that the phone knows of a meeting is not shown as its only one', async () => {
  const device = await loseNetwork('Meetings/meeting-1', { fields: [] });
  const records = [await read('Contacts/contact-1')];
  await device.layers.storage.copies.saveRecords({ module: 'Contacts', records });
  const path = { id: 'meeting-1', link: 'contacts', relatedId: 'contact-1', related: {} };
  await awaitAnswer((callbacks) => app.api.relationships('create', 'Meetings', path, {}, callbacks));
  const model = app.data.createBean('Meetings', { id: 'meeting-1' });
  const values = ComingValues.of(model);
  const el = document.createElement('div');
  model.fetch();
  await expect.poll(() => values.lack).toBe('missing');
  expect(model.getRecords('invitees')).toHaveLength(1);
  values.mark([Object.assign(new TarvoField({}), { el, model, name: 'invitees', def: {} })]);
  expect(el.className).toBe('field-partial');
});

test('a total that a change has made unknown is not taken for one that the phone has never had', async () => {
  const known = { fields: ['quantity', 'likely_case', 'opportunity_id'] };
  const { layers } = await loseNetwork('RevenueLineItems/line-item-1', known);
  await layers.storage.changes.update('RevenueLineItems', { id: 'line-item-1', quantity: 7 });
  const model = app.data.createBean('RevenueLineItems', { id: 'line-item-1' });
  const values = ComingValues.of(model);
  model.fetch();
  await expect.poll(() => values.lack).toBe('missing');
  const describe = (name: string) => {
    const el = document.createElement('div');
    const field = Object.assign(new TarvoField({}), { el, model, name, def: {} });
    values.mark([field]);
    return [el.className, field.getFormattedValue()];
  };
  expect(describe('likely_case')).toEqual(['', '(not calculated yet)']);
  expect(describe('best_case')).toEqual(['field-missing', null]);
});

test.each<[when: string, learn: (form: EditView) => unknown]>([
  [
    'opens again',
    (form) => {
      form.keepChanges();
      app.controller.clean({ disposeAll: true });
      return openForm(`${ACCOUNT}/edit`);
    },
  ],
  [
    'gets the whole record',
    (form) => form.readStoredRecord({ date_modified: String(form.model?.get('date_modified')) }),
  ],
])(
  'a text that was written without knowing the former one needs a decision after its form %s',
  async (_when, learn) => {
    const device = await loseNetwork(ACCOUNT, { fields: [] });
    app.augment('drafts', new FormDrafts(new DraftStore(openMemoryDatabase, createFileStore())), true);
    const { form, record } = await openForm(`${ACCOUNT}/edit`);
    form.unsaved?.begin();
    record.set('description', 'Own text');
    Object.assign(app, { network: { type: 'wifi' } });
    const records = [await read(ACCOUNT)];
    await device.layers.storage.copies.saveRecords({ module: 'Accounts', records, isWhole: true });
    await learn(form);
    const { form: same } = await waitForForm();
    await expect.poll(() => same.model?.get('website')).toBeTruthy();
    expect(same.model?.get('description')).toBe('Own text');
    showConfirm.mockClear();
    expect((await same.save()).result).toBe('saved');
    expect(showConfirm).toHaveBeenCalledWith(expect.stringContaining('Description'), expect.anything());
  },
);

test('a required value that the phone does not know needs not be entered again', async () => {
  const path = 'RevenueLineItems/line-item-1';
  await loseNetwork(path, { fields: [] });
  const { form, record } = await openForm(`${path}/edit`);
  form.unsaved?.begin();
  record.set('next_step', 'Call');
  expect((await form.save()).result).toBe('saved');
  record.set('date_closed', '');
  expect((await form.save()).result).toBe('invalid');
});

test.each<[what: string, lines: string[]]>([
  ['the whole address', ['street', 'postalcode', 'city', 'state', 'country']],
  ['no half address', ['city', 'country']],
])('a new contact takes %s of its account', async (_what, lines) => {
  await loseNetwork(ACCOUNT, { fields: lines.map((line) => `billing_address_${line}`) });
  const { record } = await openForm(`${ACCOUNT}/link/contacts/create`);
  await expect.poll(() => record.get('account_name')).toBeTruthy();
  const { billing_address_city } = await read(ACCOUNT);
  expect(record.get('primary_address_city') ?? '').toBe(lines.length > 2 ? billing_address_city : '');
});

test.each(['-99', 'gbp'])('in %s, a line item only keeps an entered price', async (currency) => {
  const path = 'RevenueLineItems/line-item-1';
  await loseNetwork(path, { without: '' });
  const { form, record } = await openForm(`${path}/edit`);
  const choose = (id: string) => {
    const product = { id, name: id, date_modified: '2026-01-01T00:00:00Z', _is_whole: false };
    const field = form.getField('product_template_name');
    if (field instanceof RelateField)
      return field.onRelatedItemSelected(app.data.createBean('ProductTemplates', product));
  };
  form.unsaved?.begin();
  record.changeCurrencyId(currency);
  const amounts = pick(record.getSnapshot(), 'discount_price', 'likely_case');
  // A process can lock the price.
  record.lockedFields = ['discount_price'];
  await choose('new-0');
  expect(record.getSnapshot()).toMatchObject(amounts);
  record.lockedFields = [];
  await choose('new-1');
  expect(record.getSnapshot()).toMatchObject({ discount_price: '', likely_case: '' });
  expect((await form.save()).result).toBe('invalid');
  record.set({ discount_price: '70', quantity: 2 });
  await choose('new-2');
  expect(record.getSnapshot()).toMatchObject({ discount_price: '70', likely_case: '140' });
});
