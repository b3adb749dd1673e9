import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import { Dialogs } from '../../ui/overlays/dialogs';
import { nativeDialogs } from '../../ui/overlays/native-dialogs';
import { answerMail } from '../actions/answer-mail';
import { openForm } from '../actions/dynamic-forms';
import type { EditView } from '../edit/edit-view';
import emails from '.';
import { EmailComposeView } from './email-compose-view';
import { EmailAttachmentsField } from './fields/email-attachments/email-attachments-field';

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
  enterArea(emails);
});

/** After signing in again, the user follows a link first, so that no form returns by itself. */
function expireSession(): void {
  app.controller.clean({ disposeAll: true });
  app.controller.navigate('Contacts');
  app.controller.navigate('Emails');
}

/** Opens the reply to a customer's e-mail that belongs to a case. */
function answerCase() {
  app.controller.navigate('Emails');
  const sourceModel = app.data.createBean('Emails', { id: 'e1', name: 'Help!' });
  const sender = { _module: 'EmailParticipants', _link: 'from', email_address: 'a@x.example' };
  sourceModel.set({ from_collection: { records: [sender] } }, { method: 'read' });
  const place = { parentModule: 'Cases', parentModelId: 'c1' };
  return openForm('Emails', { create: true, sourceModel, reply: true, ...place });
}

test('the number of a case does not count as entered by the user', async () => {
  const form = await answerCase();
  form?.unsaved?.begin();
  await network.answer('Cases/c1', { id: 'c1', case_number: 12, name: 'Cold oven' });
  await expect.poll(() => form?.model?.get('name')).toBe('[CASE:12] Cold oven');
  expect(form?.unsaved?.enteredFields).not.toContain('name');
});

test.each([
  ['its subject', undefined, '[CASE:12] Cold oven'],
  ['the subject that the user has entered', 'Sorry', 'Sorry'],
])(
  'a reply that belongs to a case is sent with %s and a sender, however early the user sends it',
  async (_what, entered, subject) => {
    const form = await answerCase();
    expect(form?.model?.get('name')).toBe('Re: Help!');
    form?.model?.set({ description_html: 'Yes', ...(entered && { name: entered }) });
    form?.save();
    await expect.element(page.getByText('Sending')).toBeVisible();
    await network.answer('Cases/c1', { id: 'c1', case_number: 12, name: 'Cold oven' });
    await network.answer('Emails/enum/outbound_email_id', { 'mail-sally': 'Sally' });
    const { body } = await network.next('compose-email');
    expect(JSON.parse(String(body))).toMatchObject({ name: subject, outbound_email_id: 'mail-sally' });
  },
);

test('quotes an e-mail that only has plain text', async () => {
  app.controller.navigate('Emails');
  const sourceModel = app.data.createBean('Emails', { id: 'e1', description: 'Width < 92 cm\nHeight' });
  const form = await openForm('Emails', { create: true, sourceModel, forward: true });
  expect(form?.model?.get('description_html')).toContain('>Width &lt; 92 cm\nHeight</p>');
});

test('opens a reply only once, and not after the user has left the screen', async () => {
  await app.areas.loadViewForUser({ baseType: 'edit', module: 'Emails' });
  const reply = () => answerMail('reply')({}, app.data.createBean('Emails', { id: 'e1' }));
  const getForms = () =>
    app.controller.layoutManager
      .getLayouts({ withCovered: true })
      .filter((layout) => layout.module === 'Emails');
  app.controller.navigate('Contacts');
  reply();
  app.controller.navigate('Accounts');
  await network.answer('Emails/e1', { id: 'e1' });
  expect(getForms()).toHaveLength(0);

  reply();
  reply();
  await network.answer('Emails/e1', { id: 'e1' });
  await network.answer('Emails/e1', { id: 'e1' });
  expect(getForms()).toHaveLength(1);
});

test('a restored draft of a reply has each recipient once', async () => {
  app.controller.navigate('Emails');
  const sourceModel = app.data.createBean('Emails', { id: 'e1', name: 'Help!' });
  const sender = {
    _module: 'EmailParticipants',
    _link: 'from',
    email_address_id: 'a',
    email_address: 'a@x.example',
  };
  sourceModel.set({ from_collection: { records: [sender] } }, { method: 'read' });
  const reply = () => openForm('Emails', { create: true, sourceModel, reply: true });
  const form = await reply();
  form?.unsaved?.begin();
  form?.model?.set('name', 'Sorry');
  expireSession();
  // Phones keep drafts under their names when the app is updated, so these never change.
  const [name] = [...(app.drafts?.getAll(app.user.get('id')).keys() ?? [])];
  expect(name).toBe('#Emails Emails  1  e1 true false false false ');
  const { model } = (await reply()) ?? {};
  expect([model?.get('name'), model?.getRecords('to_collection')?.length]).toEqual(['Sorry', 1]);
});

test('a reply to all reaches everybody, even if the e-mail comes with only some of its recipients', async () => {
  app.controller.navigate('Emails');
  const getPage = (name: string, cc: number) => ({
    records: [
      { _module: 'EmailParticipants', _link: 'cc', id: name, email_address_id: name, email_address: name },
    ],
    next_offset: { cc },
  });
  answerMail('replyAll')({}, app.data.createBean('Emails', { id: 'e1' }));
  await network.answer('Emails/e1', { id: 'e1', cc_collection: getPage('a@x.example', 1) });
  await network.answer('Emails/e1/collection/cc_collection', getPage('b@x.example', -1));
  const getCopies = () => {
    const form = app.controller.layoutManager.getRecordLayout()?.getMainView();
    return form?.model?.getRecords('cc_collection')?.map((each) => each.get('email_address'));
  };
  await expect.poll(getCopies).toEqual(['a@x.example', 'b@x.example']);
});

const own = 'Me@x.example';

test.each([
  ['from somebody else', 'reply', 'ann@x.example', 'to@x.example', ['ann@x.example', '', '']],
  ['from somebody else', 'replyAll', 'ann@x.example', 'to@x.example', ['ann@x.example', 'cc@x.example', '']],
  ['that the user has sent', 'reply', own, `to@x.example ${own}`, ['to@x.example', '', '']],
  [
    'that the user has sent',
    'replyAll',
    own,
    `to@x.example ${own}`,
    ['to@x.example', 'cc@x.example', 'bcc@x.example'],
  ],
  ['to themselves', 'reply', own, own, [own, '', '']],
])('to an e-mail %s, a %s goes to the right people, once', async (_which, way, from, to, recipients) => {
  app.controller.navigate('Emails');
  app.user.set('email', [{ email_address: 'me@x.example' }]);
  const sourceModel = app.data.createBean('Emails', { id: 'e1' });
  const lists = { from, to, cc: `cc@x.example ME@x.example ${from.toUpperCase()}`, bcc: 'bcc@x.example' };
  for (const [_link, addresses] of Object.entries(lists)) {
    const records = addresses.split(' ').map((email_address) => {
      return { _module: 'EmailParticipants', _link, id: _link + email_address, email_address };
    });
    sourceModel.set({ [`${_link}_collection`]: { records } }, { method: 'read' });
  }
  const form = await openForm('Emails', { create: true, sourceModel, [way]: true });
  const getAddresses = (name: string) =>
    form?.model
      ?.getRecords(name)
      ?.map((each) => each.get('email_address'))
      .join();
  expect(['to_collection', 'cc_collection', 'bcc_collection'].map(getAddresses)).toEqual(recipients);
});

test.each(['create', 'edit', 'view'])(
  'forwards an e-mail without its files if the user may not %s any, and says so',
  async (denied) => {
    app.controller.navigate('Emails');
    const hasAccess = app.acl.hasAccess.bind(app.acl);
    vi.spyOn(app.acl, 'hasAccess').mockImplementation((action, module, ...rest) =>
      module === 'Notes' ? action !== denied : hasAccess(action, module, ...rest),
    );
    const sourceModel = app.data.createBean('Emails', { id: 'e1' });
    const file = { _module: 'Notes', _link: 'attachments', id: 'n1', name: 'plan.pdf' };
    sourceModel.set({ attachments_collection: { records: [file] } }, { method: 'read' });
    const form = await openForm('Emails', { create: true, sourceModel, forward: true });
    expect(form?.model?.getRecords('attachments_collection')).toHaveLength(0);
    await expect.element(page.getByText("Attachments: You don't have permission to do this.")).toBeVisible();
  },
);

/** Describes the form: the label of the send button, and the fields for copies. */
function describeForm(): unknown[] {
  const form = app.controller.layoutManager.getRecordLayout()?.getMainView();
  const hidden = ['cc_collection', 'bcc_collection'].map((name) =>
    form?.$(`.btn.${name.split('_')[0]}`).attr('aria-pressed'),
  );
  return [document.querySelector('.header__btn--save')?.textContent?.trim(), ...hidden];
}

const someone = {
  records: [{ _module: 'EmailParticipants', _link: 'cc', id: 'p1', email_address: 'a@x.example' }],
};

test.each([
  ['a sent e-mail can only be archived', { state: 'Archived' }, ['Save', undefined, undefined]],
  ['a draft shows who gets copies', { state: 'Draft', cc_collection: someone }, ['Send', 'true', 'false']],
])('when an e-mail opened by its URL has loaded, %s', async (_what, values, form) => {
  app.controller.navigate('Emails/e1/edit');
  await network.answer('Emails/e1', { id: 'e1', name: 'Offer', ...values });
  await expect.poll(describeForm).toEqual(form);
});

const replyTo = (id: string) =>
  openForm('Emails', { create: true, sourceModel: app.data.createBean('Emails', { id }), reply: true });

test.each<[what: string, open: (index: number) => Promise<EditView | undefined>]>([
  ['a reply', (index) => replyTo(`e${index}`)],
  [
    'a new mail',
    (index) => {
      const recipients = { to_collection: [{ _module: 'Contacts', id: `c${index}` }] };
      return openForm('Emails', { create: true }, { data: { recipients } });
    },
  ],
])('the draft of %s only returns in the mail to the same person', async (_what, open) => {
  app.controller.navigate('Emails');
  const former = await open(0);
  former?.unsaved?.begin();
  former?.model?.set('description_html', 'Dear Ann');
  expireSession();
  expect((await open(1))?.model?.get('description_html')).not.toBe('Dear Ann');
  app.controller.disposeDynamic();
  expect((await open(0))?.model?.get('description_html')).toBe('Dear Ann');
});

test('a recipient that the user is still typing is in the draft when the session expires', async () => {
  const input = page.getByRole('combobox', { name: 'CC' });
  const compose = () => openForm('Emails', { create: true });
  app.controller.navigate('Emails');
  await compose();
  await page.getByRole('button', { name: 'CC', exact: true }).click();
  await page
    .getByText(/Type a contact name/)
    .nth(1)
    .click();
  await userEvent.type(input, 'li');
  expireSession();

  const form = await compose();
  await expect.element(input).toHaveValue('li');
  await input.click();
  await userEvent.keyboard('n{Enter}');
  const lin = { _module: 'Users', id: 'lin', name: 'Lin', email: [{ email_address: 'lin@x.example' }] };
  await network.answer('q=lin', { records: [lin] });
  await expect.element(input).toHaveValue('');
  expect(form?.model?.getRecords('cc_collection')?.length).toBe(1);
  form?.discardChanges();
  expect(form?.unsaved?.enteredFields).not.toContain('name');
});

const draft = {
  id: 'e1',
  name: 'Offer',
  state: 'Draft',
  outbound_email_id: 'mail-sally',
  date_modified: '2026-05-04T10:00:00Z',
  description_html: '',
  attachments_collection: { records: [] },
};

async function openDraft(values = {}): Promise<EmailComposeView> {
  app.controller.navigate('Emails/e1/edit');
  await network.answer('Emails/e1', { ...draft, cc_collection: someone, ...values });
  const form = app.controller.layoutManager.getRecordLayout()?.getMainView();
  if (!(form instanceof EmailComposeView)) throw new Error('There is no form.');
  return form;
}

test('keeps changes to an e-mail whose earlier version was already sent, and says so', async () => {
  const tell = vi.spyOn(app.dialogs, 'showAlert').mockResolvedValueOnce(undefined);
  const form = await openDraft();
  form.model?.set({ name: 'New offer', description_html: 'Hi', state: 'Ready' });
  const saving = form.save();
  const record = { id: 'e1', name: 'Offer', state: 'Archived' };
  await network.answer('Emails/e1', { error: 'edit_conflict', record }, 409);
  expect((await saving).result).toBe('error');
  expect(tell).toHaveBeenCalledWith(expect.stringContaining('has already gone'));
  expect(form.model?.attributes).toMatchObject({ name: 'New offer', state: 'Ready' });
  // It can't become a draft again.
  await page.getByText('Cancel').click();
  await expect.element(page.getByText('Leave without saving?')).toBeVisible();
});

test('on a phone, the file chooser opens from a tap in the page, which browsers require', async () => {
  app.dialogs = new Dialogs(nativeDialogs);
  await openDraft();
  const inputs: unknown[] = [];
  const open = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: unknown) {
    inputs.push(this);
  });
  await page.getByRole('button', { name: 'Attach' }).click();
  await page.getByRole('button', { name: 'Upload From Local' }).click();
  await expect.poll(() => inputs).toMatchObject([{ type: 'file' }]);
  open.mockRestore();
});

test('is only saved with the files of all documents, also when the session expires while they are looked up', async () => {
  const former = await openDraft();
  former.unsaved?.begin();
  const field = former.getField('attachments_collection');
  if (!(field instanceof EmailAttachmentsField)) throw new Error('There are no attachments.');
  field.onDocumentsSelected(
    ['d1', 'd2'].map((id) => app.data.createBean('Documents', { id, name: `Plan ${id}` })),
  );
  app.controller.clean({ disposeAll: true });
  network.sent.length = 0;

  const form = await openDraft();
  const getFiles = () =>
    form.model
      ?.getRecords('attachments_collection')
      ?.map((each) => [each.get('name'), each.get('upload_id')]);
  expect(getFiles()).toEqual([
    ['Plan d1', undefined],
    ['Plan d2', undefined],
  ]);
  app.network.type = 'none';
  expect((await form.save()).result).toBe('cancelled');
  app.network.type = 'wifi';
  const saving = form.save();
  await network.answer('Documents/d1', { id: 'd1', filename: 'plan.pdf', document_revision_id: 'r1' });
  await network.answer('Documents/d2', { error: 'not_found' }, 404);
  expect((await saving).result).toBe('error');
  expect(getFiles()).toEqual([['plan.pdf', 'r1']]);
  form.save();
  expect(JSON.parse(String((await network.next('Emails/e1')).body)).attachments.create).toMatchObject([
    { upload_id: 'r1' },
  ]);
});

test('a draft without a sender is sent from the first account, also after it was read again', async () => {
  const form = await openDraft({ outbound_email_id: '' });
  await network.answer('Emails/enum/outbound_email_id', { 'mail-sally': 'Sally', 'mail-team': 'Team' });
  expect(form.hasUnsavedChanges()).toBe(false);
  form.loadData({ forceFetch: true });
  await network.answer('Emails/e1', { ...draft, cc_collection: someone, outbound_email_id: '' });
  form.model?.set({ description_html: 'Hi', state: 'Ready' });
  form.save();
  expect(JSON.parse(String((await network.next('Emails/e1')).body)).outbound_email_id).toBe('mail-sally');
});

test('sends nothing while the user, who has gone back, is asked what to do with the email', async () => {
  const form = await openDraft({ outbound_email_id: '' });
  form.model?.set({ description_html: 'Hi', state: 'Ready' });
  const saving = form.save();
  form.askToDiscard(new AbortController().signal);
  await network.answer('Emails/enum/outbound_email_id', { 'mail-sally': 'Sally' });
  expect(await saving).toMatchObject({ result: 'cancelled' });
});

test('a draft has a sender, however early the user sends it', async () => {
  const form = await openDraft({ outbound_email_id: '' });
  form.model?.set({ description_html: 'Hi', state: 'Ready' });
  form.save();
  await network.answer('Emails/enum/outbound_email_id', { 'mail-sally': 'Sally' });
  expect(JSON.parse(String((await network.next('Emails/e1')).body)).outbound_email_id).toBe('mail-sally');
});

test("a colleague's draft can be sent after the user has chosen an account of their own", async () => {
  app.controller.navigate('Emails/e1/edit');
  await network.answer('Emails/e1', { ...draft, outbound_email_id: 'mail-max' });
  await network.answer('Emails/enum/outbound_email_id', { 'mail-sally': 'Sally' });
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  const send = page.getByRole('button', { name: 'Send' });
  await expect.element(send).toBeDisabled();
  const layout = app.controller.layoutManager.getRecordLayout();
  layout?.getMainView()?.model?.set('outbound_email_id', 'mail-sally');
  await expect.element(send).toBeEnabled();
});

test('tells the server which template a button has used for the e-mail', async () => {
  const form = await openDraft();
  form.model?.set({ description_html: 'Hi', state: 'Ready', mustLinkRecord: true, emailTemplateId: 't1' });
  form.save();
  const { body } = await network.next('Emails/e1');
  expect(JSON.parse(String(body))).toMatchObject({ mustLinkRecord: true, emailTemplateId: 't1' });
});

test('an e-mail whose placeholders the server fills waits for the changes of its record', async () => {
  const form = await openDraft();
  const log = {
    findUnsent: vi.fn(async () => new Set<string>()).mockResolvedValue(new Set(['q1'])),
    hasUnsentParts: async () => false,
    list: async () => [],
  };
  const records = { read: async () => ({ name: 'Ovens' }) };
  Object.assign(app, { offline: { storage: { log, records } } });
  onTestFinished(() => void Object.assign(app, { offline: undefined }));
  form.model?.set({
    description_html: '$quote_total',
    parent_type: 'Quotes',
    parent_id: 'q1',
    state: 'Ready',
  });
  expect(await form.save()).toMatchObject({ result: 'cancelled' });
  await expect.element(page.getByText('“Ovens”')).toBeVisible();
  log.findUnsent.mockResolvedValue(new Set());
  form.save();
  await network.next('Emails/e1');
});

test('asks whether an e-mail was sent before sending it again, even if the form has its latest version', async () => {
  const form = await openDraft();
  form.model?.set({ description_html: 'Hi', state: 'Ready' });
  const sending = form.save();
  await (await network.next('Emails/e1')).fail('error');
  expect((await sending).result).toBe('error');

  const sent = { ...draft, description_html: 'Hi', state: 'Archived', date_modified: '2026-05-04T10:05:00Z' };
  network.sent.length = 0;
  form.loadData({ forceFetch: true });
  await network.answer('Emails/e1', sent);
  const sendingAgain = form.save([], { skipResultHandling: true });
  const question = await network.next('Emails/e1');
  expect(question.method).toBe('GET');
  await question.answer(sent);
  expect((await sendingAgain).result).toBe('saved');
});

test('nobody sends an e-mail before it has the chosen signature', async () => {
  const form = await openDraft();
  await page.getByRole('button', { name: 'Signature' }).click();
  await network.answer('UserSignatures?', { records: [{ id: 's1', name: 'Short' }], next_offset: -1 });
  await page.getByRole('button', { name: 'Short' }).click();
  for (const path of ['UserSignatures/s1', 'UserSignatures?']) {
    const request = await network.next(path);
    expect(app.overlayManager.isActiveGlobal()).toBe(true);
    await request.answer({ id: 's1', signature_html: 'Sally', records: [] });
  }
  await expect.poll(() => form.html).toContain('Sally');
  expect(app.overlayManager.isActiveGlobal()).toBe(false);
});

test('an e-mail can only be sent with a connection', async () => {
  const form = await openDraft();
  const save = vi.spyOn(form, 'save').mockResolvedValue({ result: 'saved' });
  app.network.type = 'none';
  await page.getByText('Send', { exact: true }).click();
  expect([form.model?.get('state'), save.mock.calls.length]).toEqual(['Draft', 0]);
  app.network.type = 'wifi';
  await page.getByText('Send', { exact: true }).click();
  expect([form.model?.get('state'), save.mock.calls.length]).toEqual(['Ready', 1]);
});

test('neither saves a draft with an unfinished recipient nor drops it', async () => {
  app.controller.navigate('Emails');
  await openForm('Emails', { create: true });
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  await userEvent.keyboard('smi');
  await page.getByRole('textbox', { name: 'Subject' }).click();
  await page.getByText('Cancel').click();
  await page.getByText('Save as draft').click();
  await expect.element(page.getByText('“smi” is not an email address yet')).toBeVisible();
  await expect.element(page.getByRole('combobox', { name: 'To' })).toHaveValue('smi');
});

test('always shows who gets a copy', async () => {
  await openDraft();
  const [button, field] = [
    page.getByRole('button', { name: 'CC', exact: true }),
    page.getByText('a@x.example'),
  ];
  await button.click();
  await expect.element(field.first()).toBeVisible();
  await field.first().click();
  await page.getByRole('button', { name: 'Remove: a@x.example' }).click();
  await page.getByText('Show less').click();
  await expect.element(button).toHaveAttribute('aria-pressed', 'true');
  await button.click();
  await expect.element(button).toHaveAttribute('aria-pressed', 'false');
  // Until the server has registered the address, it is only a text.
  await button.click();
  await page
    .getByText(/Type a contact name/)
    .nth(1)
    .click();
  await userEvent.type(page.getByRole('combobox', { name: 'CC' }), 'b@x.example');
  await button.click();
  await expect.element(button).toHaveAttribute('aria-pressed', 'true');
});

test('keeps a typed address while the server registers it, even if the form is redrawn', async () => {
  const form = await openDraft();
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  const input = page.getByRole('combobox', { name: 'To' });
  await userEvent.type(input, 'b@x.example');
  await page.getByText('Show less').click();
  const answer = { _module: 'EmailAddresses', id: 'b', email_address: 'b@x.example' };
  await network.answer('EmailAddresses', answer);
  const getRecipients = () =>
    form.model?.getRecords('to_collection')?.map((each) => each.get('email_address'));
  await expect.poll(getRecipients).toEqual(['b@x.example']);

  await userEvent.type(input, 'c@x.example');
  await page.getByText('Show more').click();
  await (await network.next('EmailAddresses')).fail('error');
  await expect.element(input).toHaveValue('c@x.example');
});

test.each([
  ['the sign-in page of a Wi-Fi', '<h1>Sign in to the Wi-Fi</h1>', 200],
  ['a server in maintenance', '<h1>Down</h1>', 503],
])('%s does not mean that the user has no account to send from', async (_who, answer, status) => {
  app.controller.navigate('Emails');
  const warn = vi.spyOn(app.dialogs, 'showAlert');
  await openForm('Emails', { create: true });
  const accounts = 'Emails/enum/outbound_email_id';
  await network.answer(accounts, answer, status);
  const send = page.getByRole('button', { name: 'Send' });
  await expect.element(send).toBeEnabled();
  expect(warn).not.toHaveBeenCalled();
  // The server answers again.
  app.events.trigger('network:changed');
  await network.answer(accounts, {});
  expect(warn).toHaveBeenCalledOnce();
});

test('an e-mail has a sender even if the connection is only back when the user sends it', async () => {
  const form = await answerCase();
  await network.answer('Cases/c1', { id: 'c1', case_number: 12, name: 'Cold oven' });
  const accounts = 'Emails/enum/outbound_email_id';
  await network.answer(accounts, '<h1>Sign in to the Wi-Fi</h1>');
  form?.model?.set('description_html', 'Yes');
  form?.save();
  await network.answer(accounts, { 'mail-sally': 'Sally' });
  const { body } = await network.next('compose-email');
  expect(JSON.parse(String(body)).outbound_email_id).toBe('mail-sally');
});

test('each attempt to send says that the server does not tell the accounts', async () => {
  const form = await answerCase();
  await network.answer('Cases/c1', { id: 'c1', case_number: 12, name: 'Cold oven' });
  const fail = () => network.answer('Emails/enum/outbound_email_id', '<h1>Down</h1>', 503);
  Object.assign(app, { offlineEnabled: true });
  onTestFinished(() => void Object.assign(app, { offlineEnabled: false }));
  await fail();
  for (const _tap of [1, 2]) {
    app.alert.dismissAll();
    form?.save();
    await fail();
    await expect.element(page.getByText('The server is busy')).toBeVisible();
  }
});

test('the alert that there is no account waits while the user is typing, whose keys would close it', async () => {
  app.controller.navigate('Emails');
  await openForm('Emails', { create: true });
  const warn = vi.spyOn(app.dialogs, 'showAlert');
  await page.getByLabelText('Subject').click();
  await network.answer('Emails/enum/outbound_email_id', {}, 404);
  await expect.element(page.getByRole('button', { name: 'Send' })).toBeDisabled();
  expect(warn).not.toHaveBeenCalled();
  await userEvent.tab();
  expect(warn).toHaveBeenCalledOnce();
});

test.each([404, 500])('nothing can be sent while the server answers %i for the accounts', async (status) => {
  app.controller.navigate('Emails');
  await openForm('Emails', { create: true });
  const accounts = 'Emails/enum/outbound_email_id';
  await network.answer(accounts, {}, status);
  const send = page.getByRole('button', { name: 'Send' });
  await expect.element(send).toBeDisabled();
  app.events.trigger('network:changed');
  await network.answer(accounts, {}, status);
  app.events.trigger('network:changed');
  await network.answer(accounts, { 'mail-sally': 'Sally' });
  await page.getByText('No outbound email account found.').click();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await expect.element(send).toBeEnabled();
});
