import { beforeAll, beforeEach, expect, test } from 'vitest';
import { isOnline } from '../../app/utils/connection';
import * as fileUtils from '../../app/utils/files';
import type { RequestCallbacks, RequestHandle } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import { settle, startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';

let server: TestServer;
let phone: TestPhone;

beforeAll(startServices);

beforeEach(async () => {
  server = new TestServer();
  phone = await TestPhone.create(server);
  phone.layers.push.options.enabled = false;
  await server.act('POST Accounts', { id: 'a1', name: 'Mill', assigned_user_id: 'user-sally' });
  await server.act('POST Contacts', { id: 'c1', last_name: 'Lee' });
  await server.act('POST Opportunities', { id: 'o1', name: 'Ovens', currency_id: '-99' });
  for (const [module, id] of [
    ['Accounts', 'a1'],
    ['Contacts', 'c1'],
    ['Opportunities', 'o1'],
  ] as const)
    await ask((callbacks) => app.api.records('read', module, { id }, {}, callbacks));
});

async function ask(send: (callbacks: RequestCallbacks) => RequestHandle): Promise<void> {
  send({});
  await settle();
}

/** The server does what the request asks for, but the connection is lost before its answer arrives. */
async function loseAnswer(request: () => Promise<void>): Promise<void> {
  server.fault = { in: 0, fault: { cut: 'after' } };
  await request();
}

/** The waiting changes are only sent now. */
async function reconnect(): Promise<void> {
  phone.layers.push.options.enabled = true;
  await phone.exchange();
}

const create = (module: string, values: Attributes) =>
  ask((callbacks) => app.api.records('create', module, values, {}, callbacks));
const update = (module: string, values: Attributes) =>
  ask((callbacks) => app.api.records('update', module, values, {}, callbacks));
const remove = (module: string, id: string, query = {}) =>
  ask((callbacks) => app.api.records('delete', module, { id }, query, callbacks));

const find = (module: string, id: string) => server.crm.records.find(module, id);
const readStored = async (module: string, id: string) =>
  (await phone.readStored(module)).find((record) => record.id === id);

const ITEM = { currency_id: '-99', date_closed: '2026-06-01', opportunity_id: 'o1' };

test.each<[module: string, own: Attributes, theirs: Attributes]>([
  [
    'Accounts',
    { name: 'Bakery', account_type: 'Prospect', assigned_user_id: 'user-sally' },
    { name: 'Bakery Ltd', account_type: 'Customer', assigned_user_id: 'user-max' },
  ],
  [
    'RevenueLineItems',
    { ...ITEM, name: 'Oven', likely_case: 1000, sales_stage: 'Prospecting' },
    { likely_case: 5000, sales_stage: 'Closed Won' },
  ],
])(
  'what colleagues have changed in a new record stays when its answer was lost: %s',
  async (module, own, theirs) => {
    await loseAnswer(() => create(module, { id: 'n1', ...own }));
    await server.act(`PUT ${module}/n1`, theirs);
    await reconnect();
    expect(find(module, 'n1')).toMatchObject(theirs);
    expect(await phone.readLog()).toEqual([]);
    expect(await readStored(module, 'n1')).toMatchObject(theirs);
  },
);

test('a new stage of a deal replaces none that a colleague has since given to a line item', async () => {
  const deal = { id: 'o2', name: 'Mills', account_id: 'a1', amount: 5, sales_stage: 'Prospecting' };
  await server.act('POST Opportunities', { ...deal, currency_id: '-99', date_closed: '2026-06-01' });
  const path = { id: 'o2', link: 'revenuelineitems' };
  for (const id of ['r1', 'r2'])
    await server.act('POST RevenueLineItems', {
      ...ITEM,
      id,
      name: id,
      likely_case: 5,
      opportunity_id: 'o2',
    });
  await ask((callbacks) => app.api.records('read', 'Opportunities', { id: 'o2' }, {}, callbacks));
  await ask((callbacks) => app.api.relationships('read', 'Opportunities', path, {}, callbacks));
  await loseAnswer(() =>
    update('Opportunities', { id: 'o2', sales_stage: 'Proposal', sales_stage_cascade: 'Proposal' }),
  );
  await server.act('PUT RevenueLineItems/r1', { sales_stage: 'Qualification' });
  await reconnect();
  const stages = ['r1', 'r2'].map((id) => find('RevenueLineItems', id)?.sales_stage);
  expect([stages, await phone.readLog()]).toEqual([['Qualification', 'Proposal'], []]);
  // The phone reads the line items again with the next pull.
  phone.layers.pull.endRest();
  await phone.exchange();
  expect((await readStored('RevenueLineItems', 'r1'))?.sales_stage).toBe('Qualification');
});

test('what the user has corrected since in such a record is sent, but replaces nothing unseen', async () => {
  await loseAnswer(() => create('Accounts', { id: 'n1', name: 'Bakery', website: 'old', phone_office: '1' }));
  await update('Accounts', { id: 'n1', website: 'new', phone_office: '2' });
  await server.act('PUT Accounts/n1', { phone_office: '3' });
  await reconnect();
  expect([find('Accounts', 'n1')?.phone_office, phone.questions.length]).toEqual(['3', 1]);
});

test('what the server refuses of a new record stays in the list, although the answer to the rest was lost', async () => {
  const { changes } = phone.layers.storage;
  app.user.set({ acl: { Accounts: { fields: { on_credit_hold: { write: 'no', create: 'no' } } } } });
  await changes.create('Accounts', { id: 'n1', name: 'Bakery', on_credit_hold: true });
  // The first attempt is refused because of the field. The phone makes sure of that, and then leaves the field out.
  server.fault = { in: 2, fault: { cut: 'after' } };
  await reconnect();
  expect([find('Accounts', 'n1')?.name, (await phone.readLog()).length]).toEqual(['Bakery', 1]);
  await reconnect();
  expect(await phone.readLog()).toMatchObject([
    { _tx_error: '403', _tx_updated_fields: { on_credit_hold: { after: true } } },
  ]);
});

test('the user decides about a new record of which a full phone could not note what was sent', async () => {
  const values = { id: 'n1', name: 'Bakery', website: 'bakery.example' };
  await phone.layers.storage.changes.create('Accounts', values);
  phone.setFull(true);
  await reconnect();
  await server.act('PUT Accounts/n1', { name: 'Bakery Ltd' });
  await phone.start();
  phone.setFull(false);
  await reconnect();
  expect([find('Accounts', 'n1')?.name, phone.questions.length]).toEqual(['Bakery Ltd', 1]);
  phone.questions.pop()?.press(1);
  await settle();
  expect(await phone.readLog()).toEqual([]);
});

test('a new record that a colleague has deleted does not come back', async () => {
  await loseAnswer(() => create('Accounts', { id: 'n1', name: 'Bakery' }));
  await server.act('DELETE Accounts/n1');
  await reconnect();
  expect([find('Accounts', 'n1'), await readStored('Accounts', 'n1'), await phone.readLog()]).toEqual([
    undefined,
    undefined,
    [],
  ]);
});

test.each<[what: string, send: () => Promise<void>]>([
  ['the app has ended since', () => reconnect().then(() => phone.start())],
  ['its answer was lost', () => loseAnswer(reconnect)],
])('nor does one that was sent from a full phone, which could not note that: %s', async (_what, send) => {
  await phone.layers.storage.changes.create('Accounts', { id: 'n1', name: 'Bakery' });
  phone.setFull(true);
  await send();
  await server.act('DELETE Accounts/n1');
  phone.setFull(false);
  await reconnect();
  expect([find('Accounts', 'n1'), await phone.readLog()]).toEqual([undefined, []]);
});

const favorite = (flag: boolean) => ask((callbacks) => app.api.favorite('Accounts', 'a1', flag, callbacks));
const comment = (related: Attributes) =>
  ask((callbacks) =>
    app.api.relationships(
      'create',
      'Accounts',
      { id: 'a1', link: 'commentlog_link', related },
      {},
      callbacks,
    ),
  );
const link = (method: 'create' | 'delete') =>
  ask((callbacks) =>
    app.api.relationships(method, 'Accounts', { id: 'a1', link: 'contacts', relatedId: 'c1' }, {}, callbacks),
  );

test.each<[what: string, change: () => Promise<void>]>([
  ['an update', () => update('Accounts', { id: 'a1', name: 'Windmill' })],
  ['a new record', () => create('Accounts', { id: 'n1', name: 'Bakery' })],
  ['a deletion', () => remove('Contacts', 'c1')],
  ['a favorite', () => favorite(true)],
  ['a link', () => link('create')],
])('%s that the server may have is only undone if it does not have it', async (_what, change) => {
  const undo = async () => phone.layers.push.undo((await phone.readLog())[0]?._tx_uid ?? '');
  const listSent = () => server.done.filter(({ method }) => method !== 'GET');
  await loseAnswer(change);
  server.isReachable = false;
  await expect(undo()).rejects.toMatchObject({ status: 0 });
  server.isReachable = true;
  const sent = listSent();
  expect(await undo()).toBe(false);
  expect([listSent(), await phone.readLog()]).toEqual([sent, []]);
});

test('nor is a change that a full phone has sent, while the app runs', async () => {
  await phone.layers.storage.changes.update('Accounts', { id: 'a1', name: 'Windmill' });
  phone.setFull(true);
  await loseAnswer(reconnect);
  phone.layers.push.options.enabled = false;
  phone.setFull(false);
  expect(await phone.layers.push.undo((await phone.readLog())[0]?._tx_uid ?? '')).toBe(false);
  expect(await readStored('Accounts', 'a1')).toMatchObject({ name: 'Windmill' });
});

test.each<[what: string, change: () => Promise<void>, count: () => number]>([
  [
    'a comment',
    () => comment({ id: 'k1', entry: 'Call back' }),
    () => [...server.crm.records.all('CommentLog')].length,
  ],
  [
    'a new tag',
    () => update('Accounts', { id: 'a1', tag: [{ id: '', name: 'Mills' }] }),
    () => [...server.crm.records.all('Tags')].length,
  ],
])(
  '%s that a full phone has sent is there once, also after the app has ended',
  async (...[, change, count]) => {
    const before = count();
    server.isReachable = false;
    await change();
    server.isReachable = true;
    phone.setFull(true);
    await reconnect();
    expect([count(), (await phone.readLog()).length]).toEqual([before + 1, 1]);
    await phone.start();
    phone.setFull(false);
    await reconnect();
    expect([count(), await phone.readLog()]).toEqual([before + 1, []]);
  },
);

const SERIES = {
  name: 'Tasting',
  date_start: '2026-03-04T10:00:00Z',
  date_end: '2026-03-04T11:00:00Z',
  repeat_type: 'Daily',
  repeat_count: 3,
  repeat_interval: 1,
};

test.each<[what: string, module: string, values: Attributes]>([
  ['a contact', 'Contacts', { last_name: 'Diaz' }],
  ['a series of meetings', 'Meetings', SERIES],
])(
  'a new record is deleted on the server, too, although that has refused it since: %s',
  async (_what, module, values) => {
    const count = () => [...server.crm.records.all(module)].length;
    const before = count();
    await loseAnswer(() => create(module, { id: 'n1', ...values }));
    expect(count()).toBeGreaterThan(before);
    server.setRights({ [module]: { list: 'no', create: 'no' } });
    await phone.sync();
    await reconnect();
    await remove(module, 'n1');
    await reconnect();
    expect([count(), await phone.readLog()]).toEqual([before, []]);
  },
);

test('the user is not asked about their own new e-mail address, to which the server has given another id', async () => {
  const email = [{ email_address: 'lee@x.example', email_address_id: 'former', primary_address: true }];
  await loseAnswer(() => update('Contacts', { id: 'c1', email }));
  await reconnect();
  expect(await phone.readLog()).toEqual([]);
  expect(find('Contacts', 'c1')?.email).toMatchObject([{ email_address: 'lee@x.example' }]);
});

test('a guest who was added to a new series after its answer was lost comes to all events', async () => {
  await loseAnswer(() => create('Meetings', { id: 'n1', ...SERIES }));
  const path = { id: 'n1', link: 'contacts', relatedId: 'c1' };
  await ask((callbacks) => app.api.relationships('create', 'Meetings', path, {}, callbacks));
  await reconnect();
  const { records, relations, schema } = server.crm;
  const guests = [...records.all('Meetings')].map((event) =>
    relations.related(event, schema.link('Meetings', 'contacts')).map(({ id }) => id),
  );
  expect([guests, await phone.readLog()]).toEqual([[['c1'], ['c1'], ['c1']], []]);
});

test('a phone that was restored from a backup can send the files of a new note again', async () => {
  Object.assign(app, { tarvo: { utils: { isOnline, fileUtils, sanitizeFileName: String } } });
  server.isReachable = false;
  let file: Attributes = {};
  const success = (answer: unknown) => {
    const { record } = membersOf(answer);
    file = { ...membersOf(record), _link: 'attachments', filename_guid: membersOf(record).id };
  };
  const place = { module: 'Notes', id: 'temp', field: 'filename' };
  const upload = { fieldName: 'filename', fileData: { name: 'a.txt', binary: new Blob(['a']) } };
  await ask(() => app.api.file('create', place, upload, { success }));
  await create('Notes', { id: 'n1', name: 'Plans', attachments: { create: [file] } });
  const [backup, files] = [await phone.backUp(), [...phone.files.files]];
  server.isReachable = true;
  await reconnect();
  for (const [name, content] of files) phone.files.files.set(name, content);
  await phone.restore(backup);
  await phone.exchange();
  await phone.layers.storage.log.tryAgain({ module: 'Notes', id: 'n1' });
  await phone.exchange();
  expect([[...server.crm.records.all('Notes')].length, await phone.readLog()]).toEqual([2, []]);
});
