import { beforeAll, beforeEach, describe, expect, test } from 'vitest';
import type { QueryParams, RequestCallbacks, RequestHandle } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { settle, startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';
import type { ChangeStorage } from '../storage/offline-storage';
import type { ServerPage } from './request-wishes';

let server: TestServer;
let phone: TestPhone;

beforeAll(startServices);

beforeEach(async () => {
  server = new TestServer();
  await server.act('POST Accounts', { id: 'a1', name: 'Bakery' });
  await server.act('POST Accounts/a1/link/contacts', { id: 'c1', last_name: 'Lee', title: 'Baker' });
  await server.act('POST Contacts', { id: 'c2', last_name: 'Cole' });
  phone = await TestPhone.create(server);
  app.offlineEnabled = true;
});

type Read = (callbacks: RequestCallbacks, wishes?: object) => RequestHandle;

const contacts =
  (parameters: QueryParams): Read =>
  (callbacks) =>
    app.api.records('read', 'Contacts', {}, parameters, callbacks);
const contactsOfAccount: Read = (callbacks) =>
  app.api.relationships('read', 'Accounts', { id: 'a1', link: 'contacts' }, {}, callbacks);
const search: Read = (callbacks, wishes) =>
  app.api.search({ q: 'lee', module_list: 'Contacts', ...wishes }, callbacks);
/** The device doesn't have all of its values, so the server is asked first. */
const record: Read = ({ success }) =>
  app.api.records(
    'read',
    'Contacts',
    { id: 'c1' },
    { isServerFirst: true },
    { success: (answer, request) => success?.({ records: [answer] }, request) },
  );

const owner = { module: 'Accounts', id: 'a1', link: 'contacts' };
const leeds = { id: 'c3', last_name: 'Leeds' };

/** Reads a list, and returns the names that it shows: the device's, until the server's page replaces or adds to them. */
async function show(read: Read): Promise<string[]> {
  let shown: Attributes[] = [];
  const add = ({ records = [] }: ServerPage) => {
    shown = [...shown.filter(({ id }) => !records.some((record) => record.id === id)), ...records];
  };
  const request = read({ success: (page) => add(page as ServerPage) }, { serverSyncSuccess: add });
  await settle();
  const { page } = (await request.serverNews) ?? {};
  return (page?.records ?? shown).map(({ last_name }) => String(last_name)).sort();
}

describe.each(['before', 'after'])('if the server accepts a change %s its answer arrives', (when) => {
  test.each<[what: string, read: Read, change: (own: ChangeStorage['changes']) => unknown, names: string[]]>([
    [
      'a list has a new record',
      contacts({}),
      (own) => own.create('Contacts', leeds),
      ['Cole', 'Lee', 'Leeds'],
    ],
    ['an account has it', contactsOfAccount, (own) => own.createRelated(owner, leeds), ['Lee', 'Leeds']],
    ['an account has a linked record', contactsOfAccount, (own) => own.link(owner, 'c2'), ['Cole', 'Lee']],
    ['an account lacks an unlinked record', contactsOfAccount, (own) => own.unlink(owner, 'c1'), []],
    [
      'the favorites have a new one',
      contacts({ favorites: 1 }),
      (own) => own.favorite('Contacts', 'c2', true),
      ['Cole'],
    ],
    [
      'a filter no longer finds a changed record',
      contacts({ filter: [{ title: 'Baker' }] }),
      (own) => own.update('Contacts', { id: 'c1', title: 'Chef' }),
      [],
    ],
    ['nor does a search', search, (own) => own.update('Contacts', { id: 'c1', last_name: 'Chen' }), []],
    ['a search lacks a deleted record', search, (own) => own.delete('Contacts', 'c1'), []],
    [
      'a record has its new name',
      record,
      (own) => own.update('Contacts', { id: 'c1', last_name: 'Chen' }),
      ['Chen'],
    ],
  ])('%s', async (_what, read, change, names) => {
    await show(contacts({}));
    await show(contactsOfAccount);
    await change(phone.layers.storage.changes);
    server.isHolding = true;
    const shown = show(read);
    await settle();
    server.isHolding = false;
    if (when === 'before') await phone.layers.push.syncNow();
    server.release();
    expect(await shown).toEqual(names);
    await phone.layers.push.syncNow();
    expect([await phone.readLog(), await show(read)]).toEqual([[], names]);
  });
});
