import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { Fault, FaultyNetwork } from '../../framework/api/test-faulty-network';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { recordsOf } from '../../framework/utils/members';
import type { EditView } from '../edit/edit-view';
import { TestDevice } from '../edit/simulation/test-device';
import {
  create,
  openForm,
  read,
  sendAsColleague,
  showConfirm,
  startWithServer,
} from '../edit/test-server-form';
import emails from '.';
import type { EmailComposeView } from './email-compose-view';
import { EmailAttachmentsField } from './fields/email-attachments/email-attachments-field';

let network: FaultyNetwork;

beforeEach(async () => {
  network = await startWithServer('mails', emails);
  showConfirm.mockReset().mockResolvedValue(true);
});

const values = { name: 'Offer', description_html: 'Hi', outbound_email_id: 'mail-max' };
const [ann, bo, cy] = ['ann', 'bo', 'cy'].map((name) => ({ email_address: `${name}@x.example` }));

async function openDraft() {
  const id = await create('Emails', { ...values, state: 'Draft', to: { create: [ann] } });
  return { id, ...(await openForm(`Emails/${id}/edit`)) };
}

/** A colleague changes the only recipient of a draft. */
async function replaceAnn(id: string): Promise<void> {
  const [former] = recordsOf((await read(`Emails/${id}`)).to_collection);
  await sendAsColleague('PUT', `Emails/${id}`, { to: { delete: [former?.id], create: [bo] } });
}

async function writeMail(...people: (Attributes | undefined)[]) {
  const opened = await openForm('Emails/create');
  opened.form.unsaved?.begin();
  opened.record.set(values);
  for (const person of people) addRecipient(opened.record, person);
  return opened;
}

function addRecipient(mail: TarvoBean, person: Attributes = {}): void {
  const people = [{ _module: 'EmailParticipants', ...person }];
  mail.getRecords('to_collection')?.add(app.emailParticipants.convertToEmailParticipants(people, 'to'));
}

function removeRecipient(mail: TarvoBean): void {
  const people = mail.getRecords('to_collection');
  const [first] = people?.models ?? [];
  if (first) people?.remove(first);
}

function addFiles(form: EditView, ...names: string[]): void {
  const field = form.getField('attachments_collection');
  if (!(field instanceof EmailAttachmentsField)) throw new Error('There are no attachments.');
  field.addFiles(names.map((name) => new File([name], name)));
}

type State = 'Archived' | 'Draft' | 'Ready';

async function save(form: EditView, state: State): Promise<string> {
  form.model?.set({ state });
  return (await form.save([], { skipResultHandling: true })).result;
}

const steer = (fault: object) =>
  fetch('/_servers/mails/_sample/faults', { method: 'POST', body: JSON.stringify(fault) });

/** What has gone out. */
const readOutbox = async () => (await fetch('/_servers/mails/_sample/outbox')).json();

const getAddresses = (mail: TarvoBean) =>
  mail.getRecords('to_collection')?.map((each) => each.get('email_address'));

test('shows a draft that was changed elsewhere, and asks before sending it', async () => {
  const { id, form, record } = await openDraft();
  await replaceAnn(id);
  record.set('name', 'New offer');
  addRecipient(record, cy);
  showConfirm.mockResolvedValue(false);
  expect(await save(form, 'Ready')).toBe('conflict');
  expect(showConfirm).toHaveBeenCalledExactlyOnceWith(
    'This email was changed elsewhere: To. Send it as it is now, to cy@x.example, bo@x.example?',
    expect.anything(),
  );
  expect(await readOutbox()).toEqual([]);
  expect(getAddresses(record)).toEqual(['cy@x.example', 'bo@x.example']);
  expect(await save(form, 'Ready')).toBe('saved');
  expect(await readOutbox()).toMatchObject([
    { subject: 'New offer', recipients: ['bo@x.example', 'cy@x.example'] },
  ]);
});

test('shows what others have changed in a list of recipients that the user has changed, too', async () => {
  const { id, form, record } = await openDraft();
  form.unsaved?.begin();
  addRecipient(record, cy);
  await replaceAnn(id);
  await form.loadData({ forceFetch: true });
  expect(getAddresses(record)).toEqual(['cy@x.example', 'bo@x.example']);
  expect(await save(form, 'Ready')).toBe('saved');
  expect(await readOutbox()).toMatchObject([{ recipients: ['bo@x.example', 'cy@x.example'] }]);
  expect(showConfirm).not.toHaveBeenCalled();
});

test.each<[what: string, change: (mail: TarvoBean) => void, recipients: string[]]>([
  ['added', (mail) => addRecipient(mail, bo), ['ann@x.example', 'bo@x.example']],
  [
    'replaced',
    (mail) => {
      removeRecipient(mail);
      addRecipient(mail, bo);
    },
    ['bo@x.example'],
  ],
])(
  'a draft whose answer was lost goes to a recipient who was %s since, unasked',
  async (_what, change, recipients) => {
    const { form, record } = await writeMail(ann);
    network.failWrite('answer lost');
    await save(form, 'Draft');
    change(record);
    expect(await save(form, 'Ready')).toBe('saved');
    expect(await readOutbox()).toMatchObject([{ recipients }]);
    expect(showConfirm).not.toHaveBeenCalled();
  },
);

test.each([
  ['new', () => writeMail(ann)],
  ['stored', openDraft],
])(
  'a %s draft that was closed before the answer arrived has the same people and files, and those that are removed then stay out',
  async (_kind, open) => {
    const { form, record } = await open();
    form.unsaved?.begin();
    for (const person of [bo, cy]) addRecipient(record, person);
    addFiles(form, 'plan.pdf', 'wrong.pdf');
    network.failWrite('answer lost', 2);
    await save(form, 'Draft');
    const address = app.navigation.history.getCurrentUrl();
    app.controller.clean({ disposeAll: true });

    const { form: same, record: mail } = await openForm(address);
    const files = mail.getRecords('attachments_collection');
    expect([getAddresses(mail), files?.map((file) => file.get('name'))]).toEqual([
      ['ann@x.example', 'bo@x.example', 'cy@x.example'],
      ['plan.pdf', 'wrong.pdf'],
    ]);
    const people = mail.getRecords('to_collection');
    people?.remove(people.at(1)?.cid ?? '');
    files?.remove(files.at(1)?.cid ?? '');
    expect(await save(same, 'Ready')).toBe('saved');
    expect(await readOutbox()).toMatchObject([
      { recipients: ['ann@x.example', 'cy@x.example'], files: ['plan.pdf'] },
    ]);
    expect(showConfirm).not.toHaveBeenCalled();
  },
);

test.each<[what: string, fault: Fault, text: RegExp, isReachable?: boolean]>([
  ['has gone out', 'answer lost', /had already gone to .*ann@x\.example/],
  ['may have gone out', 'answer lost', /may already have gone to .*ann@x\.example/, false],
  ['has not', 'cut off', /^$/],
])(
  'who discards a mail that got no answer learns whether it %s',
  async (_what, failure, text, isReachable) => {
    const { form } = await writeMail(ann);
    network.failWrite(failure);
    expect(await save(form, 'Ready')).toBe('error');
    const ask = vi.spyOn(app.api.serverRequests, 'records');
    if (isReachable === false) {
      await steer({ method: 'GET', path: 'Emails/*', status: 503 });
    }
    showConfirm.mockResolvedValue(false);
    expect(await (form as EmailComposeView).askToDiscard(new AbortController().signal)).toBe(true);
    await expect.poll(() => ask.mock.settledResults.length).toBe(1);
    await expect.poll(() => app.alert.get('discarded_email')?.$el.text().trim() ?? '').toMatch(text);
  },
);

test('a mail from a template whose answer was lost counts as sent, unless the user has changed it since', async () => {
  const { form, record } = await writeMail(ann);
  const html = '<p>Dear $account_name,</p><p>here is our offer.</p>';
  record.set({ name: 'Offer for $account_name', description_html: html });
  record.set({ parent_type: 'Accounts', parent_id: 'account-1' });
  network.failWrite('answer lost');
  expect(await save(form, 'Ready')).toBe('error');
  record.set('description_html', `${html}<p>Call me!</p>`);
  expect(await save(form, 'Ready')).not.toBe('saved');
  record.set('description_html', html);
  expect(await save(form, 'Ready')).toBe('saved');
  expect(await readOutbox()).toMatchObject([{ subject: 'Offer for Harbour Bakery' }]);
});

test('what was added to a mail after a lost answer is saved, and the mail is not sent again', async () => {
  const { form, record } = await writeMail(ann);
  network.failWrite('answer lost');
  expect(await save(form, 'Ready')).toBe('error');
  record.set({ tag: [{ name: 'Ovens' }], parent_type: 'Accounts', parent_id: 'account-1' });
  expect(await save(form, 'Ready')).toBe('saved');
  const [sent, ...others] = await readOutbox();
  expect(others).toEqual([]);
  expect(await read(`Emails/${sent.id}`)).toMatchObject({
    state: 'Archived',
    tag: [{ name: 'Ovens' }],
    parent_id: 'account-1',
  });
});

test('a tag that was added to a draft is saved if a colleague has sent the draft from another account', async () => {
  const { id, form, record } = await openDraft();
  form.unsaved?.begin();
  record.set('tag', [{ name: 'Ovens' }]);
  await sendAsColleague('PUT', `Emails/${id}`, { state: 'Ready', outbound_email_id: 'mail-teresa' });
  expect(await save(form, 'Ready')).toBe('saved');
  expect(await read(`Emails/${id}`)).toMatchObject({ state: 'Archived', tag: [{ name: 'Ovens' }] });
  expect(await readOutbox()).toHaveLength(1);
});

async function startDevice(): Promise<TestDevice> {
  const device = await TestDevice.start(['Emails', 'EmailParticipants', 'Notes']);
  onTestFinished(() => device.stop());
  return device;
}

async function saveOffline(form: EditView, state: State = 'Draft'): Promise<void> {
  const { network: connection } = app;
  Object.assign(app, { network: { type: 'none' } });
  expect(await save(form, state)).toBe('saved');
  form.discardChanges();
  Object.assign(app, { network: connection });
}

/** Sends the waiting changes until the server has refused one, or has failed. */
async function failToSend(device: TestDevice, fault: object, status: string): Promise<void> {
  await steer({ ...fault, times: 1 });
  await expect
    .poll(async () => {
      await device.layers.syncManager.sync();
      return device.readLog();
    })
    .toContain(status);
}

test('a mail with a file that the server refuses is only sent after the user has removed the file', async () => {
  const device = await startDevice();
  const { form: former } = await writeMail(ann);
  addFiles(former, 'film.mov', 'plan.pdf');
  const fault = { path: 'Notes/temp/file/filename', status: 413, body: { error: 'too_large' } };
  await saveOffline(former);
  await failToSend(device, fault, '"413"');
  const { id } = former.model ?? {};

  const { form, record } = await openForm(`Emails/${id}/edit`);
  expect(await save(form, 'Ready')).toBe('cancelled');
  await expect.element(page.getByText('The server does not take “film.mov”')).toBeVisible();
  const files = record.getRecords('attachments_collection');
  files?.remove(files.filter((file) => file.get('name') === 'film.mov'));
  expect(await save(form, 'Ready')).toBe('saved');
  expect(await readOutbox()).toMatchObject([{ recipients: ['ann@x.example'], files: ['plan.pdf'] }]);
  expect(await device.readLog()).toBe('[[]]');
});

test('shows who has replaced the recipients of a draft, also if the phone only knows that there is a newer version', async () => {
  const device = await startDevice();
  const { id, form: former, record } = await openDraft();
  former.unsaved?.begin();
  record.set('name', 'New offer');
  await saveOffline(former);
  await replaceAnn(id);
  // The phone sends the change, but can't read the mail.
  await steer({ method: 'GET', path: 'Emails*', status: 503 });
  await device.layers.syncManager.sync();
  expect(await device.readLog()).toBe('[[]]');
  const { form, record: mail } = await openForm(`Emails/${id}/edit`);
  expect(getAddresses(mail)).toEqual(['ann@x.example']);
  expect(await save(form, 'Ready')).toBe('error');
  expect(await readOutbox()).toEqual([]);
  await fetch('/_servers/mails/_sample/faults', { method: 'DELETE' });
  showConfirm.mockResolvedValue(false);
  expect(await save(form, 'Ready')).toBe('conflict');
  expect([getAddresses(mail), await readOutbox()]).toEqual([['bo@x.example'], []]);
});

/** The phone stores the newer version while the form is open. */
async function learnOfNews(form: EditView): Promise<void> {
  await app.data.createBean('Emails', { id: form.model?.id }).fetchAsync({ isServerFirst: true });
  await form.readStoredRecord({ date_modified: '2030-01-01T00:00:00Z' });
}

test('a mail whose answer was lost does not go twice if the phone learns meanwhile that it has gone', async () => {
  await startDevice();
  const { form, record } = await openDraft();
  record.set('name', 'New offer');
  network.failWrite('answer lost');
  expect(await save(form, 'Ready')).toBe('error');
  await learnOfNews(form);
  expect(await save(form, 'Ready')).toBe('saved');
  expect(await readOutbox()).toMatchObject([{ subject: 'New offer' }]);
});

test.each([
  ['open', learnOfNews],
  ['closed', async () => app.controller.clean({ disposeAll: true })],
])(
  'nothing is added to a draft that a colleague sends while its form is %s, and the user learns of it',
  async (_state, pass) => {
    const { id, form, record } = await openDraft();
    form.unsaved?.begin();
    addRecipient(record, bo);
    const address = app.navigation.history.getCurrentUrl();
    await sendAsColleague('PUT', `Emails/${id}`, { state: 'Ready', outbound_email_id: 'mail-teresa' });
    await pass(form);
    const { form: same, record: mail } = form.disposed ? await openForm(address) : { form, record };
    expect([mail.get('state'), getAddresses(mail)]).toEqual(['Draft', ['ann@x.example', 'bo@x.example']]);
    same.model?.set('state', 'Ready');
    await same.save();
    const message = 'This email has already gone to ann@x.example, but not as it is here.';
    await expect.element(page.getByText(message)).toBeVisible();
    expect(recordsOf((await read(`Emails/${id}`)).to_collection)).toHaveLength(1);
  },
);

test('a mail waits for its files when the server has failed, and tries again to send them', async () => {
  const device = await startDevice();
  const { form: former } = await writeMail(ann);
  addFiles(former, 'wrong.pdf');
  expect(await save(former, 'Draft')).toBe('saved');
  const { id } = former.model ?? {};
  const { form: changed, record: mail } = await openForm(`Emails/${id}/edit`);
  changed.unsaved?.begin();
  const files = mail.getRecords('attachments_collection');
  files?.remove([...files.models]);
  addFiles(changed, 'right.pdf');
  await saveOffline(changed);
  await failToSend(device, { method: 'PUT', path: 'Emails/*', status: 500 }, '"500"');

  const { form } = await openForm(`Emails/${id}/edit`);
  expect(await save(form, 'Ready')).toBe('cancelled');
  await expect.element(page.getByText('are still on their way')).toBeVisible();
  await device.layers.syncManager.sync();
  expect(await save(form, 'Ready')).toBe('saved');
  expect(await readOutbox()).toMatchObject([{ files: ['right.pdf'] }]);
});

test('an archived mail without recipients can be filed twice while offline', async () => {
  const device = await startDevice();
  const id = await create('Emails', { name: 'Offer', state: 'Archived' });
  for (const change of [{ tag: [{ name: 'Ovens' }] }, { parent_type: 'Accounts', parent_id: 'account-1' }]) {
    const { form, record } = await openForm(`Emails/${id}/edit`);
    form.unsaved?.begin();
    record.set(change);
    await saveOffline(form, 'Archived');
  }
  await expect.poll(() => isWaitingForServer(device)).toBe(false);
  expect(await read(`Emails/${id}`)).toMatchObject({ tag: [{ name: 'Ovens' }], parent_id: 'account-1' });
});

const isWaitingForServer = async (device: TestDevice) => {
  await device.layers.syncManager.sync();
  return (await device.readLog()) !== '[[]]';
};

test.each<[what: string, change: (form: EditView, mail: TarvoBean) => void, texts: string[], tags: number]>([
  ['recipients', () => {}, [], 0],
  [
    'recipients, files and text',
    (form, mail) => {
      addFiles(form, 'plan.pdf');
      mail.set({ description_html: '<p>Better text</p>', tag: [{ name: 'Ovens' }] });
    },
    ['Better text'],
    1,
  ],
])(
  'a mail that was sent elsewhere does not get the %s that were changed offline, and the user learns of it',
  async (_what, change, texts, tags) => {
    const device = await startDevice();
    const { id, form, record } = await openDraft();
    form.unsaved?.begin();
    removeRecipient(record);
    addRecipient(record, bo);
    change(form, record);
    await saveOffline(form);
    await sendAsColleague('PUT', `Emails/${id}`, { state: 'Ready', outbound_email_id: 'mail-teresa' });
    await expect.poll(() => isWaitingForServer(device)).toBe(false);
    const mail = await read(`Emails/${id}`);
    expect(mail).toMatchObject({ state: 'Archived', description_html: 'Hi' });
    expect(recordsOf(mail.to_collection)).toMatchObject([ann]);
    expect([recordsOf(mail.attachments_collection), mail.tag]).toMatchObject([[], { length: tags }]);
    for (const text of ['without the changes that you made offline', ...texts])
      await expect.element(page.getByText(text)).toBeVisible();
    const { record: shown } = await openForm(`Emails/${id}/edit`);
    expect([shown.get('description_html'), getAddresses(shown)]).toEqual(['Hi', ['ann@x.example']]);
    expect(shown.getRecords('attachments_collection')).toHaveLength(0);
  },
);

test.each([
  ['', false],
  [' after changing it', true],
])(
  'a mail that was sent elsewhere is not deleted with the draft that the user has thrown away offline%s',
  async (_when, isChanged) => {
    const device = await startDevice();
    const { id, form, record } = await openDraft();
    form.unsaved?.begin();
    if (isChanged) {
      record.set({ description_html: 'Better text' });
      await saveOffline(form);
    }
    const { network: connection } = app;
    Object.assign(app, { network: { type: 'none' } });
    record.destroy({ wait: true, skipNavigation: true });
    await expect.poll(async () => (await device.readLog()).includes('"_tx_action":3')).toBe(true);
    Object.assign(app, { network: connection });
    await sendAsColleague('PUT', `Emails/${id}`, { state: 'Ready', outbound_email_id: 'mail-teresa' });
    await expect.poll(() => isWaitingForServer(device)).toBe(false);
    expect(await read(`Emails/${id}`)).toMatchObject({ state: 'Archived', description_html: 'Hi' });
    await expect.element(page.getByText('without the changes that you made offline')).toBeVisible();
    const { record: shown } = await openForm(`Emails/${id}/edit`);
    expect(shown.get('description_html')).toBe('Hi');
  },
);
