import { beforeEach, expect, test, vi } from 'vitest';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { listOf, membersOf } from '../../framework/utils/members';
import { loadMetadata } from '../../test-app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import { convertLead } from '../actions/convert-records';
import { frameForms } from '../edit/test-framed-form';
import leadConversion from '.';
import type { ConversionPlan } from './conversion-plan';
import { LeadConversionView } from './lead-conversion-view';

const LEAD = { id: 'l1', last_name: 'Duarte', phone_mobile: '351', account_name: 'Mill', status: 'New' };
const SIMILAR = ['Mill North', 'Mill South'].map((name, index) => ({ id: `a${index}`, name }));

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
  enterArea(leadConversion);
  app.user.set({ id: 'u1' });
  // The user can only add it after the conversion.
  Object.assign(app.metadata.getField({ module: 'Contacts', name: 'picture' }) ?? {}, { required: true });
});

async function open(): Promise<void> {
  app.controller.navigate('Leads/l1');
  await network.answer('Leads/l1', LEAD);
  press(app.lang.get('LBL_CONVERT'));
  await network.answer('Leads/l1', LEAD);
}

function getWizard(): LeadConversionView {
  const wizard = app.controller.layoutManager.getRecordLayout()?.getMainView();
  if (!(wizard instanceof LeadConversionView)) throw new Error('There is no lead to convert.');
  return wizard;
}

const press = (name: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === name)?.click();

/** Goes back, and answers the question whether to give up the choices. */
async function leave(answer: string): Promise<void> {
  app.controller.goBack();
  await expect.poll(() => document.querySelector('dialog')?.textContent).toContain('Leave without saving?');
  press(answer);
  await expect.poll(() => document.querySelector('dialog')).toBeNull();
}

const getChoices = () =>
  [...document.querySelectorAll('.list-item-radio--selected')].map(({ textContent }) => textContent?.trim());

test('restores the choices for a lead conversion after the user has signed in again', async () => {
  await open();
  await network.answer('Contacts/duplicateCheck', { records: [] });
  press('Account');
  await network.answer('Accounts/duplicateCheck', { records: SIMILAR });
  document.querySelector<HTMLElement>('[data-id="a1"]')?.click();
  expect(getChoices()).toEqual(['351', 'Mill South']);

  app.controller.clean({ disposeAll: true });
  await open();
  expect(getChoices()).toEqual(['Mill South']);
  expect(document.querySelector('h1')?.textContent).toBe('Account');
  press('Contact');
  expect(getChoices()).toEqual([expect.stringContaining('351'), 'Mill South']);

  await leave('Keep editing');
  expect(getChoices()).toHaveLength(2);
  await leave('Discard');
  await open();
  expect(getChoices()).toEqual([]);
});

test('the list of contacts loads again after a lead has become one', async () => {
  app.controller.navigate('Contacts');
  await network.answer('/Contacts?', { records: [], next_offset: -1 });
  app.controller.navigate('Leads/l1');
  const lead = app.data.createBean('Leads', { id: 'l1' });
  convertLead({}, lead);
  for (let i = 0; i < 2; i += 1) await network.answer('Leads/l1', { ...LEAD, status: 'Converted' });
  await expect.poll(() => lead.get('status')).toBe('Converted');
  app.controller.navigate('Contacts');
  await network.answer('/Contacts?', { records: [], next_offset: -1 });
});

test('converts nothing by itself when the user may no longer create records for the last step', async () => {
  await open();
  await network.answer('Contacts/duplicateCheck', { records: [] });
  press('Account');
  press('New Account');
  await expect.poll(() => app.controller.layoutManager.getLayouts()[0]?.module).toBe('Accounts');
  press('Save');
  await expect.poll(getChoices).toHaveLength(2);
  press('Opportunity');
  app.controller.clean({ disposeAll: true });
  app.user.set({ acl: { Opportunities: { create: 'no' } } });
  await open();
  expect(document.querySelector('h1')?.textContent).toBe('Contact');
  expect(document.querySelector('dialog')).toBeNull();
  press('Account');
  expect(getChoices()).toEqual(['351', 'Mill']);
  press('Convert');
  expect(document.querySelector('dialog')).not.toBeNull();
});

test('gives users their texts back if somebody else has converted the lead while its screen was closed', async () => {
  await open();
  const { plan } = getWizard();
  plan.enter('Accounts', plan.getNewRecord('Accounts').set('name', 'Mill Ltd'));
  app.controller.clean({ disposeAll: true });
  app.controller.navigate('Leads/l1');
  // The record, its conversion, and the record again.
  for (const _request of [1, 2, 3]) await network.answer('Leads/l1', { ...LEAD, status: 'Converted' });
  await expect.poll(() => document.querySelector('#alerts')?.textContent).toContain('Mill Ltd');
});

/** The user fills in the form for a deal with a line item. */
function enterOven(plan: ConversionPlan): void {
  const create = [{ id: 'i1', name: 'Oven', quantity: 3, likely_case: '1200.000000', currency_id: '-99' }];
  plan.enter('Opportunities', plan.getNewRecord('Opportunities').set({ revenuelineitems: { create } }));
}

test('gives users back the line items of a deal that they may no longer create', async () => {
  await open();
  enterOven(getWizard().plan);
  app.controller.clean({ disposeAll: true });
  app.user.set({ acl: { Opportunities: { create: 'no' } } });
  await open();
  await expect
    .poll(() => document.querySelector('#alerts')?.textContent)
    .toContain('Line item: What is sold: Oven, Total: €1,200.00, Quantity: 3.00');
});

test('gives users their text back if its field has been removed while the screen was closed', async () => {
  const fields = app.metadata.getModule('Accounts')?.fields ?? {};
  fields.vat_c = { name: 'vat_c', type: 'varchar', vname: 'VAT number' };
  await open();
  const { plan } = getWizard();
  plan.enter('Accounts', plan.getNewRecord('Accounts').set({ name: 'Mill Ltd', vat_c: 'PT 77' }));
  app.controller.clean({ disposeAll: true });
  delete fields.vat_c;
  await open();
  await expect.poll(() => document.querySelector('#alerts')?.textContent).toContain('PT 77');
  expect(document.querySelector('#alerts')?.textContent).not.toContain('Mill Ltd');
  expect(getWizard().plan.getNewRecord('Accounts').get('name')).toBe('Mill Ltd');
});

test('names the field of a new record that has been required since the user began', async () => {
  await open();
  await network.answer('Contacts/duplicateCheck', { records: [] });
  await expect.poll(getChoices).toEqual(['351']);
  const conversion = getWizard().convert();
  press('Yes');
  await network.answer('Leads/l1?', LEAD);
  const refusal = { error: 'missing_parameter', error_message: 'Missing value for phone_mobile' };
  await network.answer('Leads/l1/convert', refusal, 422);
  await conversion;
  expect(document.querySelector('#alerts')?.textContent).toContain('Mobile: ');
});

test.each([
  ['en_us', 'It will not be created:\n\nOpportunity: Oven'],
  ['de_DE', 'Es wird nicht angelegt:\n\nVerkaufschance: Oven'],
])(
  'asks before it leaves out a deal that was entered and then deselected (%s)',
  async (language, question) => {
    loadMetadata(language);
    await open();
    await network.answer('Contacts/duplicateCheck', { records: [] });
    const wizard = getWizard();
    const { plan } = wizard;
    plan.take('Accounts', { id: 'a1', name: 'Mill' });
    plan.enter('Opportunities', plan.getNewRecord('Opportunities').set('name', 'Oven'));
    wizard.switchView({ index: 2 });
    const tapDeal = () =>
      document.querySelector<HTMLElement>('.lead-step:not(.hide-tab) .list-item')?.click();
    const getQuestion = () => document.querySelector('dialog')?.textContent;
    tapDeal();
    const conversion = wizard.convert();
    await expect.poll(getQuestion).toContain(question);
    document.querySelector<HTMLElement>('dialog button')?.click();
    await conversion;
    expect(network.sent.map(({ url }) => url)).not.toContain(expect.stringContaining('Leads/l1?'));
    tapDeal();
    wizard.convert();
    await expect.poll(getQuestion).toContain(app.lang.get('LBL_MOVE_RELATED_ACTIVITIES_PROMPT'));
  },
);

test('lets the user answer questions about waiting changes, which have to be sent first', async () => {
  await open();
  expect(app.drafts?.isWriting).toBe(false);
});

test('shows what it converts when the user returns and selects another account', async () => {
  const tap = (id: string) => document.querySelector<HTMLElement>(`[data-id="${id}"]`)?.click();
  await open();
  await network.answer('Contacts/duplicateCheck', { records: [] });
  press('Account');
  await network.answer('Accounts/duplicateCheck', { records: SIMILAR });
  tap('a0');
  press('Opportunity');
  const early = await network.next('Opportunities/duplicateCheck');
  press('Account');
  tap('a1');
  press('Opportunity');
  const search = await network.next('Opportunities/duplicateCheck');
  expect(JSON.parse(String(search.body))).toMatchObject({ account_id: 'a1' });
  await search.answer({ records: [{ id: 'o1', name: 'Oven' }] });
  await early.answer({ records: [] });
  tap('o1');
  expect(getChoices()).toEqual(['351', 'Mill South', 'Oven']);
  // The deals of another account are different ones.
  press('Account');
  tap('a0');
  press('Opportunity');
  expect(getChoices()).toEqual(['351', 'Mill North']);
  await network.answer('Opportunities/duplicateCheck', { records: [{ id: 'o2', name: 'Signs' }] });
  await expect.poll(() => document.querySelector('[data-id="o2"]')).not.toBeNull();
  tap('o2');
  // The user taps the account twice.
  press('Account');
  tap('a0');
  tap('a0');
  press('Opportunity');
  expect(getChoices()).toEqual(['351', 'Mill North', 'Signs']);
});

test('searches for another record at once, and returns when the user cancels the search', async () => {
  await open();
  await network.answer('Contacts/duplicateCheck', { records: [] });
  press('Search');
  await expect.poll(() => document.activeElement?.className).toBe('search-query');
  document.querySelector<HTMLElement>('.search__cancel-btn')?.click();
  await expect.poll(() => document.querySelectorAll('.search-query').length).toBe(0);
  expect(getChoices()).toEqual(['351']);
});

test('lets a user go back who does not want to wait for the chosen account', async () => {
  await open();
  await network.answer('Contacts/duplicateCheck', { records: [] });
  press('Account');
  await network.answer('Accounts/duplicateCheck', { records: SIMILAR });
  document.querySelectorAll<HTMLElement>('.lead-step__search')[1]?.click();
  await network.answer('Accounts?', { records: [{ id: 'a9', name: 'Mill' }], next_offset: -1 });
  document.querySelector<HTMLElement>('[data-id="a9"]')?.click();
  await network.next('Accounts/a9');
  expect(app.overlayManager.isActiveGlobal()).toBe(true);
  app.controller.goBack();
  await expect.poll(() => app.overlayManager.isActiveGlobal()).toBe(false);
});

test('only names an existing account to the server, and reads all of it for the records that follow it', async () => {
  const { modules } = membersOf(app.metadata.getLayout('Leads', 'convert-main'));
  const deal = listOf(modules).find(({ module }) => module === 'Opportunities');
  Object.assign(deal ?? {}, {
    dependentModules: {
      Accounts: { fieldMapping: { account_id: 'id', description: 'billing_address_street' } },
    },
  });
  await open();
  await network.answer('Contacts/duplicateCheck', { records: [] });
  press('Account');
  await network.answer('Accounts/duplicateCheck', { records: [] });
  document.querySelectorAll<HTMLElement>('.lead-step__search')[1]?.click();
  const mill = { id: 'a9', name: 'Mill' };
  await network.answer('Accounts?', { records: [mill], next_offset: -1 });
  document.querySelector<HTMLElement>('[data-id="a9"]')?.click();
  const chosen = await network.next('Accounts/a9');
  // Nobody converts the lead without the account.
  expect(app.overlayManager.isActiveGlobal()).toBe(true);
  await chosen.answer({ ...mill, billing_address_street: 'Quay 1' });
  await expect.poll(getChoices).toEqual(['351', 'Mill']);
  expect(app.overlayManager.isActiveGlobal()).toBe(false);
  press('Opportunity');
  const search = await network.next('Opportunities/duplicateCheck');
  expect(JSON.parse(String(search.body))).toMatchObject({ account_id: 'a9', description: 'Quay 1' });
  await search.answer({ records: [] });

  press('Convert');
  press('Yes');
  await network.answer('Leads/l1?', LEAD);
  await network.answer('Accounts/a9?', { id: 'a9' });
  const { body } = await network.next('Leads/l1/convert');
  expect(JSON.parse(String(body)).modules.Accounts).toEqual({ id: 'a9' });
});

test('keeps a new record selected when the search for duplicates ends late', async () => {
  await open();
  await network.next('Contacts/duplicateCheck');
  press('New Contact');
  await expect.poll(() => app.controller.layoutManager.getLayouts()[0]?.module).toBe('Contacts');
  const [form] = app.controller.layoutManager.getLayouts();
  expect(form?.el.querySelector('[name="last_name"]')).not.toBeNull();
  expect(
    form?.el.querySelector('[type="file"]'),
    'a picture, which the request could not include',
  ).toBeNull();
  form?.model?.set('phone_mobile', '352');
  press('Save');
  const entered = [expect.stringContaining('352')];
  await expect.poll(getChoices).toEqual(entered);
  await network.answer('Contacts/duplicateCheck', { records: SIMILAR });
  expect(getChoices()).toEqual(entered);
});

test('goes on looking for duplicates while the user is on another step', async () => {
  await open();
  const search = await network.next('Contacts/duplicateCheck');
  press('Account');
  press('Contact');
  await search.answer({ records: [{ id: 'c1', last_name: 'Duarte' }] });
  await expect.poll(() => document.querySelector('[data-id="c1"]')).not.toBeNull();
  expect(getChoices()).toEqual([]);
});

test('takes over what the user enters on the edit screen of an extension', async () => {
  frameForms('Contacts');
  await open();
  await network.answer('Contacts/duplicateCheck', { records: [] });
  for (const number of ['352', '353']) {
    document.querySelector<HTMLElement>('.dupe-item__edit')?.click();
    await expect.poll(() => app.controller.layoutManager.getLayouts()[0]?.module).toBe('Contacts');
    app.controller.layoutManager.getLayouts()[0]?.model?.set('phone_mobile', number);
    press('Save');
    await expect.poll(getChoices).toEqual([expect.stringContaining(number)]);
  }
  expect(document.querySelector('h1')?.textContent).toBe('Contact');
});

const DONE = 'successfully converted';
const OTHERS = 'Selected lead is already converted';

test.each([
  ['another user has converted it in the meantime', undefined, undefined, OTHERS],
  ['the connection has sent the request twice', 409, 'u1', DONE],
  ['the answer was lost', 502, 'u1', DONE],
  ['the answer was lost, and the user has changed something since', 502, 'u1', 'without your last changes'],
  ['another user has converted it after a failure', 503, 'u2', OTHERS],
  ['another user has chosen a contact that this one may not see', 503, undefined, OTHERS],
])('does not convert a lead twice: %s', async (_how, failure, created_by, message) => {
  await open();
  await network.answer('Contacts/duplicateCheck', { records: [] });
  const wizard = getWizard();
  const convert = () => {
    const conversion = wizard.convert();
    press('Yes');
    return conversion;
  };
  let conversion = convert();
  if (failure) {
    await network.answer('Leads/l1?', LEAD);
    await network.answer('Leads/l1/convert', { error: 'edit_conflict' }, failure);
  }
  if (Number(failure) > 500) {
    await conversion;
    const changed = wizard.plan.getNewRecord('Contacts').set('phone_mobile', '5');
    if (message.includes('changes')) wizard.plan.enter('Contacts', changed);
    conversion = convert();
  }
  await network.answer('Leads/l1?', { ...LEAD, status: 'Converted', contact_id: 'c9' });
  if (created_by) await network.answer('Contacts/c9', { created_by });
  else if (failure) await network.answer('Contacts/c9', { error: 'not_authorized' }, 403);
  await conversion;
  expect(document.body.textContent).toContain(message);
  expect(wizard.disposed).toBe(true);
});

test('says which of the chosen records is gone, and lets the user choose again', async () => {
  await open();
  await network.answer('Contacts/duplicateCheck', { records: [{ id: 'c1', last_name: 'Duarte' }] });
  document.querySelector<HTMLElement>('[data-id="c1"]')?.click();
  const wizard = getWizard();
  const conversion = wizard.convert();
  press('Yes');
  await network.answer('Leads/l1?', LEAD);
  await network.answer('Contacts/c1?', { error: 'not_found' }, 404);
  await conversion;
  expect(document.body.textContent).toContain('Contact "Duarte" has since been deleted');
  await network.answer('Contacts/duplicateCheck', { records: [] });
  await expect.poll(getChoices).toEqual(['351']);
});

test('says that a conversion needs a connection, without a question before', async () => {
  await open();
  await network.answer('Contacts/duplicateCheck', { records: [] });
  Object.assign(app, { network: { type: 'none' } });
  await getWizard().convert();
  expect(document.querySelector('dialog[open]')).toBeNull();
  expect(document.body.textContent).toContain(app.lang.get('LBL_OPERATION_NOT_AVAILABLE_OFFLINE'));
});

test('asks the server what has become of a lead when the user leaves after a lost answer', async () => {
  await open();
  await network.answer('Contacts/duplicateCheck', { records: [] });
  const conversion = getWizard().convert();
  press('Yes');
  await network.answer('Leads/l1?', LEAD);
  await network.answer('Leads/l1/convert', {}, 502);
  await conversion;
  const count = network.sent.length;
  await leave('Discard');
  await expect
    .poll(() => network.sent.slice(count).map(({ url }) => url))
    .toEqual([expect.stringContaining('Leads/l1?')]);
});

test('closes when a colleague has converted the lead, and gives users back what they have entered', async () => {
  await open();
  const { plan } = getWizard();
  enterOven(plan);
  const conversion = getWizard().convert();
  press('Yes');
  const converted = { ...LEAD, status: 'Converted' };
  await network.answer('Leads/l1?', converted);
  await conversion;
  const alerts = document.querySelector('#alerts')?.textContent;
  expect(alerts).toContain(OTHERS);
  expect(alerts).toContain('Line item: What is sold: Oven, Total: €1,200.00, Quantity: 3.00');
  const getActions = () => document.querySelector('.box__record-actions')?.textContent;
  expect(getActions()).not.toContain('Convert');
  await network.answer('Leads/l1?', converted);
  expect(getActions()).not.toContain('Convert');
});

test('reports no crash when the session ends during the search for duplicates', async () => {
  await open();
  const search = await network.next('Contacts/duplicateCheck');
  const onFailure = vi.spyOn(app.error, 'handleHttpError').mockImplementation(() => {
    app.controller.clean({ disposeAll: true });
  });
  await search.answer({ error: 'need_login' }, 401);
  expect(onFailure).toHaveBeenCalled();
});
