import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { RelateField } from '../../fields/relate/relate-field';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { Bean } from '../../framework/records/bean';
import type { LogRow } from '../../offline/sql/log-row';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import type { PanelData } from '../../ui/overlays/popup-action-panel-view';
import { TarvoView } from '../../ui/tarvo-view';
import { getEditForm } from '../edit/edit-view';
import { getInput, nextTurn, writeText } from '../edit/test-form';
import { frameForms } from '../edit/test-framed-form';
import posts from '../posts';
import quotes from '../quotes';
import { quote } from '../quotes/test-quote';
import processes from '.';
import { CaseDetailView } from './case-detail-view';

const CASE = {
  flowId: 'f1',
  inboxId: 'i1',
  required: ['description'],
  readonly: ['first_name'],
  buttons: [{ event: 'case:approve', label: 'Approve' }],
  title: {
    process: 'Complaints',
    activity: 'Check',
    time: { expected_time: 1, expected_time_warning: true },
  },
  flow: {
    cas_flow_status: 'FORM',
    cas_korvel_module: 'Contacts',
    cas_korvel_object_id: 'c1',
    cas_due_date: 'yesterday',
  },
};
const CONTACT = {
  id: 'c1',
  _module: 'Contacts',
  first_name: 'Inês',
  last_name: 'Duarte',
  account_name: 'Mill',
};

let network: FakeNetwork;
const showConfirm = vi.fn(async (_question: string) => true);

/** The process that the test has opened. */
let opened: object;

async function open(changes: object = {}): Promise<void> {
  opened = { case: { ...CASE, ...changes } };
  app.controller.navigate('zulo_Inbox/i1/f1');
  await network.answer('zulo_Inbox/case/i1/f1', opened);
}

/** Before the form opens, and before it sends a decision, the app asks what has become of the process and of its record. */
async function answerAbout(record: object): Promise<void> {
  await network.answer('zulo_Inbox/case/i1/f1', opened);
  await network.answer('/caseRecord/', record);
}

const approve = (record: object) => {
  press('Approve');
  return answerAbout(record);
};

/** The server has got a change of the contact that was waiting on the phone. */
function noteSent(): void {
  const tx = { _tx_action: 'update', _tx_bean_module: 'Contacts', _tx_bean_id: 'c1', _tx_updated_fields: {} };
  app.events.trigger('offline:tx:success', { tx: tx as unknown as LogRow });
}

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const press = (name: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === name)?.click();
const getRoute = () => app.navigation.history.getCurrentUrl();

beforeEach(() => {
  network = startScreens();
  enterArea(processes);
  app.dialogs.showConfirm = showConfirm;
  showConfirm.mockClear();
  app.controller.navigate('Contacts');
});

test.each([
  [{ cas_flow_status: 'CLOSED' }, 'is closed'],
  [{ cas_flow_status: 'FORM_LATER' }, 'not available'],
  [{ cas_korvel_module: 'Payroll' }, 'You do not have access'],
])('a process with %j leads back', async (changes, text) => {
  await open({ flow: { ...CASE.flow, ...changes } });
  expect(find('#alerts')?.textContent).toContain(text);
  expect(getRoute()).toBe('#Contacts');
});

test('without a connection, each tap on a process says that it needs one', async () => {
  app.network.type = 'none';
  for (const _tap of ['first', 'second']) {
    app.controller.navigate('zulo_Inbox/i1/f1');
    await expect.poll(getRoute).toBe('#Contacts');
    expect(find('#alerts')?.textContent).toContain('only available when device is online');
    app.alert.dismissAll();
  }
});

test('the list reloads after a process in it turned out to be closed', async () => {
  app.controller.navigate('zulo_Inbox');
  await network.answer('/zulo_Inbox?', { next_offset: -1, records: [{ id: 'i1', name: 'Complaints' }] });
  await open({ flow: { ...CASE.flow, cas_flow_status: 'CLOSED' } });
  expect(getRoute()).toBe('#zulo_Inbox');
  await network.answer('/zulo_Inbox?', { next_offset: -1, records: [] });
  await expect.poll(() => document.querySelector('article')).toBeNull();
});

test('a process is shown that another screen has covered before it was loaded', async () => {
  app.controller.navigate('zulo_Inbox/i1/f1');
  await network.next('zulo_Inbox/case/i1/f1');
  app.controller.loadScreen({ view: TarvoView, isDynamic: true });
  app.controller.goBack();
  await network.answer('zulo_Inbox/case/i1/f1', { case: CASE });
  await network.answer('caseRecord/Contacts/c1', CONTACT);
  await expect.poll(() => find('.popup-action-panel__button')?.textContent).toBe('Approve');
});

test('a comment returns above the form of a process after a new sign-in, and is added there', async () => {
  enterArea(posts);
  app.metadata
    .getView('Contacts', 'edit')
    ?.panels?.[0]?.fields.push({ name: 'commentlog', type: 'commentlog' });
  await open();
  await network.answer('caseRecord/Contacts/c1', CONTACT);
  await approve(CONTACT);
  await page.getByRole('button', { name: 'Add a Comment' }).click();
  await page.getByRole('textbox', { name: 'Comment' }).fill('Albatross');
  app.controller.clean({ disposeAll: true });
  app.navigation.manager.refresh();
  await expect.element(page.getByRole('textbox')).toHaveValue('Albatross');
  await page.getByRole('button', { name: 'Done' }).click();
  await network.answer('caseRecord/Contacts/c1', CONTACT);
  await expect.element(page.getByText('Albatross')).toBeVisible();
});

test('opening the form by its address opens the process first', async () => {
  app.controller.navigate('zulo_Inbox/i1/f1/edit');
  await network.answer('zulo_Inbox/case/i1/f1', { case: CASE });
  expect(getRoute()).toBe('#zulo_Inbox/i1/f1');
});

test('claiming a process shows its decisions', async () => {
  await open({ buttons: [{ event: 'case:claim', label: 'Claim' }] });
  await network.answer('caseRecord/Contacts/c1', CONTACT);
  press('Claim');
  await network.answer('zulo_Inbox/engine_claim', {});
  await network.answer('zulo_Inbox/case/i1/f1', { case: CASE });
  expect(find('.popup-action-panel__button')?.textContent).toBe('Approve');
});

test('says that a process is claimed when the user repeats a claim whose answer was lost', async () => {
  await open({ buttons: [{ event: 'case:claim', label: 'Claim' }] });
  await network.answer('caseRecord/Contacts/c1', CONTACT);
  press('Claim');
  await (await network.next('engine_claim')).fail('error');
  network.sent.length = 0;
  press('Claim');
  await network.answer('engine_claim', { error: 'edit_conflict' }, 409);
  await network.answer('zulo_Inbox/case/i1/f1', { case: CASE });
  await expect.poll(() => find('.popup-action-panel__button')?.textContent).toBe('Approve');
  expect(find('#alerts')?.textContent.trim()).toBe('Process has been claimed successfully');
});

test('asks for the values that the process requires, and keeps them until the server accepts the decision', async () => {
  await open();
  await network.answer('caseRecord/Contacts/c1', CONTACT);
  expect(find('.popup-action-panel__text--error')?.textContent).toBe('Overdue yesterday');
  await approve(CONTACT);
  expect(getInput('first_name')).toBeNull();
  press('Approve');
  await nextTurn();
  expect(find('.field__error-message')?.textContent).toBe('This field is required.');

  await writeText('Description', 'Bakes');
  // The session expires.
  app.controller.clean({ disposeAll: true });
  app.navigation.manager.refresh();
  await network.answer('caseRecord/Contacts/c1', CONTACT);
  expect(find('.field--textarea .field__pick')?.textContent).toBe('Bakes');
  await approve(CONTACT);
  const { body } = await network.next('engine_route');
  expect(JSON.parse(String(body))).toMatchObject({ id: 'c1', description: 'Bakes', frm_action: 'Approve' });
  await network.answer('engine_route', { error: 'edit_conflict' }, 409);
  await network.answer('zulo_Inbox/case/i1/f1', { case: CASE });
  await expect.poll(() => find('#alerts')?.textContent).toContain('Internal error (409)');
  await network.answer('caseRecord/Contacts/c1', CONTACT);
  await approve(CONTACT);
  expect((await network.next('engine_route')).body).toBe(body);
  await network.answer('engine_route', {});
  await expect.poll(getRoute).toBe('#Contacts');
});

const closing_note = 'All is well.';
const follow_up_datetime = '2027-03-01T10:00:00Z';

test.each([
  ['is solved needs no time for an answer, which its form lacks', [], { closing_note }, {}],
  ['is solved needs a closing note', [], {}, { closing_note }],
  [
    'is solved needs what the process requires',
    ['follow_up_datetime'],
    { closing_note },
    { follow_up_datetime },
  ],
  [
    'is open needs what the process requires',
    ['closing_note'],
    { status: 'Assigned', follow_up_datetime },
    { closing_note },
  ],
  ['has calmed down needs no time for an answer', [], { status: 'Assigned', is_escalated: false }, {}],
  [
    'has calmed down needs what the process requires',
    ['follow_up_datetime'],
    { status: 'Assigned', is_escalated: false },
    { follow_up_datetime },
  ],
])('an escalated case that %s', async (_what, required, values, missing) => {
  Object.assign(app.metadata.getModule('Cases', 'fields')?.follow_up_datetime ?? {}, { required: true });
  const account = { account_id: 'a1', account_name: 'Mill' };
  const record = { id: 'c1', name: 'Oven', status: 'Closed', is_escalated: true, ...account, ...values };
  await open({ required, flow: { ...CASE.flow, cas_korvel_module: 'Cases' } });
  await network.answer('caseRecord/Cases/c1', record);
  press('Approve');
  if (Object.keys(missing).length) {
    await answerAbout(record);
    press('Approve');
    await expect.poll(() => document.querySelectorAll('.field__error-message')).toHaveLength(1);
    const { recordModel } = app.controller.layoutManager.getRecordLayout()?.context.attributes ?? {};
    if (recordModel instanceof Bean) recordModel.set(missing);
    await approve(record);
  }
  expect(JSON.parse(String((await network.next('engine_route')).body))).toMatchObject({
    beanId: 'c1',
    ...missing,
  });
});

const DEAL = {
  id: 'c1',
  _module: 'Opportunities',
  name: 'Oven',
  account_id: 'a1',
  account_name: 'Mill',
  amount: '5',
  date_closed: '2030-01-01',
  sales_stage: 'Proposal',
  next_step: 'Call',
};

test("a note's own file is enough for a process that requires attachments", async () => {
  await open({ required: ['attachment_list'], flow: { ...CASE.flow, cas_korvel_module: 'Notes' } });
  const note = { id: 'c1', _module: 'Notes', name: 'Plan', filename: 'plan.pdf', attachment_list: [] };
  await network.answer('caseRecord/Notes/c1', note);
  press('Approve');
  await network.next('engine_route');
});

test('a deal has no box that unlocks a field which the process locks', async () => {
  app.supportedFeatures.cascadeFieldEnabled = true;
  const fields = app.metadata.getViewFields({ module: 'Opportunities', view: 'edit' });
  for (const name of ['sales_stage', 'date_closed']) Object.assign(fields[name] ?? {}, { cascadable: true });
  await open({ readonly: ['sales_stage'], flow: { ...CASE.flow, cas_korvel_module: 'Opportunities' } });
  const record = { ...DEAL, total_revenue_line_items: 2 };
  await network.answer('caseRecord/Opportunities/c1', record);
  await approve(record);
  await expect.poll(() => document.querySelectorAll('.field__cascade')).toHaveLength(1);
});

test('a chosen account leaves the address as it is if the process locks that', async () => {
  const address = { primary_address_street: 'Hill 2', primary_address_city: 'Lisbon' };
  await open({ readonly: Object.keys(address) });
  await network.answer('caseRecord/Contacts/c1', { ...CONTACT, ...address });
  await approve({ ...CONTACT, ...address });
  await expect.poll(() => find('.field--textarea')).not.toBeNull();
  const form = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  const field = form?.getField('account_name');
  if (!(field instanceof RelateField)) throw new Error('The form has no account.');
  const values = { billing_address_street: 'Quay 1', billing_address_city: 'Porto' };
  await field.onRelatedItemSelected(app.data.createBean('Accounts', { id: 'a1', name: 'Quay', ...values }));
  expect(form?.model?.attributes).toMatchObject({ account_id: 'a1', ...address });
});

test.each([
  ['no delivery costs if it locks them', { readonly: ['shipping'] }, true],
  ['no line items before somebody has claimed it', { reclaim: true }, false],
])('the form of a process about a quote has %s', async (_what, changes, hasItems) => {
  enterArea(quotes);
  await open({ ...changes, flow: { ...CASE.flow, cas_korvel_module: 'Quotes' } });
  await network.answer('caseRecord/Quotes/c1', { ...quote, id: 'c1' });
  const screen = app.controller.layoutManager.getRecordLayout()?.getMainView();
  if (screen instanceof CaseDetailView) screen.openEditScreen({ activeTab: 'lineitems' });
  await answerAbout({ ...quote, id: 'c1' });
  await expect.poll(() => find('.field--textarea, .qli-totals')).not.toBeNull();
  const names = [...document.querySelectorAll('input')].map(({ name }) => name);
  expect([names.includes('quantity'), names.includes('shipping')]).toEqual([hasItems, false]);
});

test.each([
  ['Contacts', CONTACT, 'Contacts'],
  // The server copies the stage of a deal to its line items.
  ['Opportunities', DEAL, 'RevenueLineItems'],
])('a decision on one of the %s reloads a list', async (cas_korvel_module, record, list) => {
  if (list !== 'Contacts') app.controller.navigate(list);
  await network.answer(`/${list}?`, { next_offset: -1, records: [{ id: 'r1', name: 'Oven' }] });
  await open({ required: [], flow: { ...CASE.flow, cas_korvel_module } });
  await network.answer(`caseRecord/${cas_korvel_module}/c1`, record);
  press('Approve');
  await network.answer('engine_route', {});
  const changed = { id: 'r1', name: 'Costa', last_name: 'Costa' };
  await network.answer(`/${list}?`, { next_offset: -1, records: [changed] });
  await expect.poll(() => find('article')?.textContent).toContain('Costa');
});

test('decides on the edit screen and in the panel of an extension', async () => {
  class OwnPanel extends TarvoView {
    data: PanelData = {};
    override template = () => '<button type="button">Decide</button>';
    override events(own?: DomEvents): DomEvents {
      const decide = () => this.trigger('popup:actions:click', this.data.actions?.[0]);
      return super.events({ 'click button': decide, ...own });
    }
    setData(data: PanelData): void {
      this.data = data;
    }
    toggleVisible(): void {}
  }
  app.customizationApi.register(OwnPanel, { baseType: 'popup-action-panel' });
  frameForms('Contacts');
  await open();
  await network.answer('caseRecord/Contacts/c1', CONTACT);
  press('Decide');
  await answerAbout(CONTACT);
  await writeText('Description', 'Bakes');
  press('Done');
  await approve(CONTACT);
  expect(JSON.parse(String((await network.next('engine_route')).body)).description).toBe('Bakes');
});

test("asks before a decision replaces a colleague's text", async () => {
  await open();
  await network.answer('caseRecord/Contacts/c1', CONTACT);
  await approve(CONTACT);
  await writeText('Description', 'Bakes');
  press('Done');
  const theirs = { ...CONTACT, description: 'Mills', date_modified: '2027-01-01T10:00:00Z' };
  await approve(theirs);
  await expect.poll(() => showConfirm.mock.calls.at(-1)?.[0]).toContain('Someone has edited the same record');
  expect(network.log.join()).not.toContain('engine_route');
  await approve(theirs);
  expect(JSON.parse(String((await network.next('engine_route')).body)).description).toBe('Bakes');
});

test('says that the server decides about the record without the changes that wait on the phone', async () => {
  const unsent = new Set(['c1']);
  const log = { findUnsent: async () => unsent, list: async () => [] };
  const storage = { log, records: { read: async () => ({ ...CONTACT, first_name: 'Rui' }) } };
  Object.assign(app, { offline: { storage } });
  onTestFinished(() => void Object.assign(app, { offline: undefined }));
  const ask = async () => {
    press('Approve');
    await expect.poll(() => showConfirm.mock.calls).toHaveLength(1);
    return showConfirm.mock.calls.pop()?.[0];
  };
  showConfirm.mockResolvedValueOnce(false).mockResolvedValueOnce(false);
  await open({ required: [] });
  await network.answer('caseRecord/Contacts/c1', CONTACT);
  expect(await ask()).toMatch(/changes to “.*Rui Duarte.*” .* without them.\n\nAre you sure/);
  unsent.clear();
  noteSent();
  await network.answer('zulo_Inbox/case/i1/f1', { case: { ...CASE, required: [] } });
  await network.answer('caseRecord/Contacts/c1', { ...CONTACT, first_name: 'Rui' });
  await expect.element(page.getByText('Rui Duarte')).toBeVisible();
  expect(await ask()).toMatch(/^Are you sure/);
});

test('a decision is not taken for that of a colleague if the process loads again before the server has answered', async () => {
  await open({ required: [] });
  await network.answer('caseRecord/Contacts/c1', CONTACT);
  press('Approve');
  const decision = await network.next('engine_route');
  noteSent();
  const flow = { ...CASE.flow, cas_flow_status: 'CLOSED' };
  await network.answer('zulo_Inbox/case/i1/f1', { case: { ...CASE, flow } });
  await nextTurn();
  expect(getRoute()).toBe('#zulo_Inbox/i1/f1');
  expect(find('#alerts')?.textContent).not.toContain('is closed');
  await decision.answer({});
  await expect.poll(getRoute).toBe('#Contacts');
});

test.each([
  ['is closed', { case: { ...CASE, flow: { ...CASE.flow, cas_flow_status: 'CLOSED' } } }, 200],
  ['Somebody else has taken this process', { error: 'not_authorized' }, 403],
  ['Internal error (409)', { case: CASE }, 200],
])('tells why a decision was refused: %s', async (text, answer, status) => {
  await open();
  await network.answer('caseRecord/Contacts/c1', { ...CONTACT, description: 'Bakes' });
  press('Approve');
  await network.answer('engine_route', { error: 'edit_conflict' }, 409);
  await network.answer('zulo_Inbox/case/i1/f1', answer, status);
  await expect.poll(() => find('#alerts')?.textContent).toContain(text);
  await expect.poll(getRoute).toBe(text.includes('409') ? '#zulo_Inbox/i1/f1' : '#Contacts');
});
