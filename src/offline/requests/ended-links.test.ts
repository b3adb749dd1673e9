import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { removeModule } from '../../../server/control/company-changes';
import { awaitAnswer } from '../../framework/api/await-answer';
import type { HttpError } from '../../framework/api/http-error';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { settle, startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';

const LINK = { id: 'a1', link: 'contacts' };

let server: TestServer;
let phone: TestPhone;

beforeAll(startServices);

beforeEach(async () => {
  server = new TestServer();
  for (const id of ['a1', 'a2']) await server.act('POST Accounts', { id, name: id });
  await server.act('POST Accounts/a1/link/contacts', { id: 'c1', last_name: 'Lee', title: 'Cook' });
  phone = await TestPhone.create(server);
  app.offlineEnabled = true;
  setOnline(true);
  await ask('read');
});

function setOnline(isOnline: boolean): void {
  server.isReachable = isOnline;
  Object.assign(app, { network: { type: isOnline ? 'wifi' : 'none' } });
}

/** Reads or changes the contact as if it was opened from the account's list. */
async function ask(method: RequestMethod, related?: Attributes): Promise<unknown> {
  const path = { ...LINK, relatedId: 'c1', related };
  const answer = awaitAnswer((callbacks) =>
    app.api.relationships(method, 'Accounts', path, {}, callbacks),
  ).catch(({ status }: HttpError) => status);
  await settle();
  return answer;
}

function hideAccounts(): Promise<void> {
  server.setRights({ Accounts: { view: 'no', list: 'no' } });
  return phone.sync();
}

/** What ends the link between the contact and the account. */
const ENDS: [what: string, end: () => unknown][] = [
  ['moves it to another account', () => server.act('PUT Contacts/c1', { account_id: 'a2' })],
  ['unlinks it', () => server.act('DELETE Accounts/a1/link/contacts/c1')],
  ['deletes the account', () => server.act('DELETE Accounts/a1')],
  ['hides all accounts from the user', hideAccounts],
];

const getTitle = () => server.crm.records.get('Contacts', 'c1').title;
const listLinked = () => phone.layers.storage.records.readRelated({ module: 'Accounts', ...LINK }, 'c1');

test.each(ENDS)('a contact is read and saved as before after a colleague %s', async (_what, end) => {
  await end();
  await ask('read');
  const { account_id } = server.crm.records.get('Contacts', 'c1');
  expect(await ask('read')).toMatchObject({ id: 'c1', title: 'Cook', account_id });
  expect(await listLinked()).toBeUndefined();
  expect(await ask('update', { id: 'c1', title: 'Chef' })).toMatchObject({
    related_record: { title: 'Chef' },
  });
  expect(getTitle()).toBe('Chef');
  setOnline(false);
  expect(await ask('read')).toMatchObject({ title: 'Chef' });
});

function removeAccounts(): Promise<void> {
  removeModule(server, { module: 'Accounts' });
  return phone.sync();
}

test.each([...ENDS, ['removes the module of accounts', removeAccounts] as const])(
  'a waiting change of a contact is sent after a colleague %s',
  async (_what, end) => {
    setOnline(false);
    await ask('update', { id: 'c1', title: 'Chef' });
    await end();
    setOnline(true);
    await phone.exchange();
    expect([getTitle(), await phone.readLog()]).toEqual(['Chef', []]);
  },
);

test('a contact can be changed again after a move to another account, whose answer was lost', async () => {
  server.fault = { in: 0, fault: { cut: 'after' } };
  await ask('update', { id: 'c1', account_id: 'a2' });
  setOnline(false);
  expect(await ask('read')).toMatchObject({ account_id: 'a2' });
  await ask('update', { id: 'c1', title: 'Chef' });
  setOnline(true);
  await phone.exchange();
  expect(await phone.readLog()).toEqual([]);
  expect(server.crm.records.get('Contacts', 'c1')).toMatchObject({ account_id: 'a2', title: 'Chef' });
});

test('a contact that was deleted is gone, also behind its link', async () => {
  await server.act('DELETE Contacts/c1');
  await ask('read');
  expect(await ask('read')).toBe(404);
  expect(await phone.layers.storage.records.read('Contacts', 'c1')).toBeUndefined();
});

test.each([
  ['deletes the account', () => server.act('DELETE Accounts/a1'), undefined],
  ['hides all accounts from the user', hideAccounts, 'a1'],
])('a new contact is created without its account after a colleague %s', async (_what, end, account) => {
  const show = vi.spyOn(app.alert, 'show').mockClear();
  await awaitAnswer((callbacks) => app.api.records('read', 'Accounts', { id: 'a1' }, {}, callbacks));
  setOnline(false);
  const values = { id: 'c2', last_name: 'Ray', account_id: 'a1' };
  await phone.layers.storage.changes.createRelated({ module: 'Accounts', ...LINK }, values);
  await end();
  setOnline(true);
  await phone.exchange();
  const { last_name, account_id } = server.crm.records.get('Contacts', 'c2');
  expect([last_name, account_id]).toEqual(['Ray', account]);
  expect(await phone.readLog()).toEqual([]);
  expect(show.mock.calls.some(([key]) => key === 'lost_links')).toBe(!account);
});
