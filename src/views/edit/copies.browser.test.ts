import { expect, test } from 'vitest';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { TarvoView } from '../../ui/tarvo-view';
import type { ButtonStep } from '../action-buttons/button-run';
import { createRecord } from '../action-buttons/create-record';
import { duplicateRecord } from '../actions/duplicate-record';
import appointments from '../appointments';
import noteForm from '../note-form';
import opportunityForm from '../opportunity-form';
import quotes from '../quotes';
import {
  continueWithRights,
  create,
  read,
  sendAsColleague,
  startWithServer,
  waitForForm,
} from './test-server-form';

const day = '2027-03-01';
const guest = { id: 'contact-1' };
const hidden = { read: 'no', write: 'no', create: 'no' };

/** The record in whose list the user copies the original. */
interface Parent {
  module: string;
  link: string;
  idField: string;
  values: Attributes;
}

const deal: Parent = {
  module: 'Opportunities',
  link: 'revenuelineitems',
  idField: 'opportunity_id',
  values: { name: 'Bakery', account_id: 'account-1', currency_id: 'gbp', sales_stage: 'Negotiation' },
};
const company: Parent = {
  module: 'Accounts',
  link: 'contacts',
  idField: 'account_id',
  values: { name: 'Bakery', billing_address_street: 'Quay 1' },
};

test.each<[what: string, module: string, values: Attributes, more: Attributes, parent?: Parent]>([
  [
    'the guests of a meeting',
    'Meetings',
    { name: 'Tasting', date_start: `${day}T09:00:00Z`, date_end: `${day}T10:00:00Z` },
    { contacts: { add: [guest] } },
  ],
  [
    'what the form of a purchase does not show',
    'Purchases',
    { name: 'Ovens', account_id: 'account-1', assigned_user_id: 'user-lin', tag: [{ name: 'Spring' }] },
    {},
  ],
  [
    'the closing note, which only solved cases show',
    'Cases',
    { name: 'Cold oven', account_id: 'account-1', status: 'Closed', closing_note: 'All is well.' },
    {},
  ],
  [
    'the price and stage of a line item, not those of its deal',
    'RevenueLineItems',
    {
      name: 'Oven',
      likely_case: 860,
      currency_id: '-99',
      sales_stage: 'Proposal',
      date_closed: '2027-01-31',
    },
    {},
    deal,
  ],
  [
    'the address of a contact, not that of the company',
    'Contacts',
    { last_name: 'Lee', primary_address_street: 'Mill Lane 2' },
    {},
    company,
  ],
])('a copy has %s', async (_what, module, values, more, parent) => {
  await startWithServer('copies', appointments);
  const parentId = parent && (await create(parent.module, { ...parent.values, date_closed: day }));
  const own = parent ? { ...values, [parent.idField]: parentId } : values;
  const id = await create(module, { ...own, ...more });
  app.controller.navigate(
    parent ? `${parent.module}/${parentId}/link/${parent.link}/${id}` : `${module}/${id}`,
  );
  await expect.poll(() => app.controller.layoutManager.getRecordLayout()?.model?.id).toBe(id);
  // Like on the screen, the record is loaded with a few fields only.
  duplicateRecord({}, app.data.createBean(module, { id }).setOption({ fields: ['name'] }));
  const { record } = await waitForForm();
  await ServerAnswers.whenComplete([record]);
  expect(record.getSnapshot()).toMatchObject(own);
  if (more.contacts) expect(record.getRecords('invitees')?.map((each) => each.id)).toContain(guest.id);
});

/** Waits until the screen has loaded its record. */
async function waitForScreen(): Promise<{ view: TarvoView; model: TarvoBean }> {
  const getView = () => app.controller.layoutManager.getRecordLayout()?.getMainView();
  await expect.poll(() => getView()?.model?.dataFetched).toBe(true);
  const view = getView();
  if (!(view instanceof TarvoView) || !view.model) throw new Error('There is no record.');
  return { view, model: view.model };
}

/** Presses a button that copies the record on the screen under another name. */
async function pressCopyButton(module: string, autoCreate: boolean, step?: ButtonStep): Promise<void> {
  const { view, model } = await waitForScreen();
  const attributes = Object.entries({ name: 'Copy', date_closed: day }).map(([fieldName, value]) => ({
    fieldName,
    value: { [fieldName]: value },
  }));
  await createRecord({ module, copyFromParent: true, autoCreate, attributes }, { model, view, step });
}

const findCopies = async (module: string) => {
  const { records } = await read(module, { filter: [{ name: 'Copy' }] });
  return Array.isArray(records) ? records.map(membersOf) : [];
};

/** The names of the records in a list, and of those in their own lists. */
function getNames(list: unknown): unknown[] {
  const { records } = membersOf(list);
  if (!Array.isArray(records)) return [];
  return records.flatMap((each) => [each.name || each.description, ...getNames(each.product_bundle_items)]);
}

test.each(
  [
    { what: 'the line items of a quote', address: 'Quotes/quote-1', list: 'bundles', isCopied: true },
    { what: 'the guests of a meeting', address: 'Meetings/meeting-1', list: 'invitees', isCopied: true },
    { what: 'no files of a note', address: 'Notes/note-1', list: 'attachment_list', isCopied: false },
    { what: 'no comments', address: 'Opportunities/opportunity-1', list: 'commentlog', isCopied: false },
  ].flatMap((row) => [
    { ...row, way: 'at once' },
    { ...row, way: 'with a form' },
  ]),
)('a button copies $what $way', async ({ address, list, isCopied, way }) => {
  await startWithServer('copies', appointments, noteForm, opportunityForm, quotes);
  const [module = ''] = address.split('/');
  const original = await read(address);
  const size = [membersOf(original[list]).records].flat().length;
  expect(size).toBeGreaterThan(1);
  app.controller.navigate(address);
  await pressCopyButton(module, way === 'at once');
  if (way === 'with a form') {
    const { form, record } = await waitForForm();
    expect(record.getRecords(list)?.length ?? 0).toBe(isCopied ? size : 0);
    expect((await form.save()).result).toBe('saved');
  }
  const copies = (await findCopies(module)).map(({ total, ...copy }) => ({
    total,
    names: getNames(copy[list]),
  }));
  expect(copies).toEqual([{ total: original.total, names: isCopied ? getNames(original[list]) : [] }]);
});

test.each([
  ['on its own screen', ''],
  ['in the list of its contract', 'Documents/document-5/link/opportunities/'],
])('a deal keeps its contract when it is copied %s', async (_where, list) => {
  await startWithServer('copies', opportunityForm);
  const address = 'Opportunities/opportunity-1';
  const { contract_name } = await read(address);
  expect(contract_name).toBeTruthy();
  app.controller.navigate(list ? `${list}opportunity-1` : address);
  await pressCopyButton('Opportunities', true);
  duplicateRecord({}, (await waitForScreen()).model);
  const { form, record } = await waitForForm();
  expect((await form.save()).result).toBe('saved');
  const copies = [...(await findCopies('Opportunities')), await read(`Opportunities/${record.id}`)];
  expect(copies.map((copy) => copy.contract_name)).toEqual(['', '']);
  expect(await read(address)).toMatchObject({ contract_name });
});

test.each([
  ['has no tax rate', {}, { taxrate_id: '', taxrate_value: 0 }],
  [
    'has a tax rate that the user may not see',
    { taxrate_id: hidden, taxrate_name: hidden },
    { taxrate_value: 6 },
  ],
])('the copy of a quote that %s has the same tax', async (_what, fields, values) => {
  const network = await startWithServer('copies', quotes);
  await sendAsColleague('PUT', 'Quotes/quote-1', values);
  await continueWithRights({ Quotes: { fields } }, network);
  const { tax, total } = await read('Quotes/quote-1');
  app.controller.navigate('Quotes/quote-1');
  const { model } = await waitForScreen();
  duplicateRecord({}, model);
  const { form, record } = await waitForForm();
  expect((await form.save()).result).toBe('saved');
  expect(await read(`Quotes/${record.id}`)).toMatchObject({ tax, total });
});

test('a button copies a quote once, even if the answer is lost and the user presses it again', async () => {
  const network = await startWithServer('copies', quotes);
  app.controller.navigate('Quotes/quote-1');
  network.failWrite('answer lost');
  const step = {};
  await expect(pressCopyButton('Quotes', true, step)).rejects.toMatchObject({ status: 0 });
  await pressCopyButton('Quotes', true, step);
  const totals = (await findCopies('Quotes')).map(({ total }) => total);
  expect(totals).toEqual([(await read('Quotes/quote-1')).total]);
});
