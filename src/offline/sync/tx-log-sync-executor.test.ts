import { map, mapValues, pick, uniq } from 'lodash-es';
import { beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { changeField, removeField, removeModule } from '../../../server/control/company-changes';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import { DatabaseKeeper } from '../session/database-keeper';
import { settle, startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';

let server: TestServer;
let phone: TestPhone;

beforeAll(startServices);

beforeEach(async () => {
  server = new TestServer();
  phone = await TestPhone.create(server);
  for (const id of ['a1', 'a2', 'a3']) {
    await server.act('POST Accounts', { id, name: id });
    await phone.layers.storage.copies.saveRecords({ module: 'Accounts', records: [{ id, name: id }] });
  }
});

const rename = (id: string, name: string) => phone.layers.storage.changes.update('Accounts', { id, name });

/** The record that still waits, and the error noted for it. */
const listWaiting = async () =>
  (await phone.readLog()).map(({ _tx_bean_id, _tx_error }) => [_tx_bean_id, _tx_error]);

/** The names of the files that belong to waiting changes. */
const listFiles = async () =>
  (await phone.readLog()).flatMap(
    (row) => membersOf(membersOf(row._tx_updated_fields).__fsEntrypicture).after ?? [],
  );

/** The changes that the server got from the phone. */
const listSent = () => server.done.filter(({ method, isByColleague }) => method !== 'GET' && !isByColleague);

const sync = () => phone.exchange();

test('a change that gets no answer does not block others, and is sent when possible', async () => {
  for (const id of ['a1', 'a2', 'a3']) await rename(id, 'Mill');
  server.blockedId = 'a1';
  await sync();
  // The connection may be the cause.
  expect(await listWaiting()).toEqual([
    ['a1', null],
    ['a2', null],
    ['a3', null],
  ]);
  await sync();
  expect(await listWaiting()).toEqual([['a1', '504']]);
  server.blockedId = undefined;
  await sync();
  expect(await listWaiting()).toEqual([]);
});

test('a change is the cause of its silence if the server answers reads in between', async () => {
  await rename('a1', 'Mill');
  server.blockedId = 'a1';
  for (let attempts = 0; attempts < 2; attempts += 1) await sync();
  expect(await listWaiting()).toEqual([['a1', null]]);
  await phone.layers.server.getServerTime();
  await sync();
  expect(await listWaiting()).toEqual([['a1', '504']]);
  server.blockedId = undefined;
  await sync();
  expect(await listWaiting()).toEqual([]);
});

test.each<[reason: RegExp, start: () => void, end: () => void]>([
  [
    /no network/,
    () => Object.assign(app.network, { type: 'none' }),
    () => Object.assign(app.network, { type: 'wifi' }),
  ],
  [
    /out of reach/,
    () => Object.assign(app.offline?.status ?? {}, { noConnection: true }),
    () => Object.assign(app.offline?.status ?? {}, { noConnection: false }),
  ],
  [
    /sync with the server first/,
    () => phone.layers.syncManager.hold(),
    () => phone.layers.syncManager.start(),
  ],
  [
    /signed in/,
    () => Object.assign(app.api, { isAuthenticated: () => false }),
    () => Object.assign(app.api, { isAuthenticated: () => true }),
  ],
])('a change waits for one reason, which is logged once: %s', async (reason, start, end) => {
  const log = vi.spyOn(console, 'log').mockClear();
  await rename('a1', 'Mill');
  Object.assign(app.offline?.status ?? {}, { totalTransactions: 1 });
  const { requests } = server;
  start();
  await vi.advanceTimersByTimeAsync(60_000);
  expect([server.requests, phone.layers.syncManager.findReason()]).toEqual([
    requests,
    expect.stringMatching(reason),
  ]);
  expect(log.mock.calls.filter((line) => reason.test(line.join()))).toHaveLength(1);

  end();
  await vi.advanceTimersByTimeAsync(60_000);
  await settle();
  expect(await listWaiting()).toEqual([]);
});

test('a change that depends on a refused one waits for the user', async () => {
  const { changes } = phone.layers.storage;
  await changes.create('Accounts', { id: 'a4', name: 'Mill' });
  await changes.createRelated(
    { module: 'Accounts', id: 'a4', link: 'contacts' },
    { id: 'c4', last_name: 'Lee' },
  );
  server.fault = { in: 0, fault: { status: 422 } };
  await sync();
  expect(await listWaiting()).toEqual([
    ['a4', '422'],
    ['c4', null],
  ]);
  expect(phone.layers.syncManager.findReason()).toMatch(/user has to decide/);
});

test('the time of the last synchronization is that of an answer of the CRM', async () => {
  await rename('a1', 'Mill');
  // A Wi-Fi answers with a page of its own.
  server.blockedId = 'a1';
  await sync();
  expect(phone.layers.syncManager.lastSyncTs).toBeNull();
  server.blockedId = undefined;
  await sync();
  expect(phone.layers.syncManager.lastSyncTs).toBe(Date.now());
});

test('a full device sends each change once, and says that it is full, not that the server lacks them', async () => {
  const failures: string[] = [];
  app.events.on('offline:failure', ({ code }) => failures.push(code));
  const ids = ['a1', 'a2', 'a3'];
  for (const id of ids) {
    await rename(id, 'Mill');
    await server.act(`PUT Accounts/${id}`, { description: 'flour '.repeat(10_000) });
  }
  phone.setFull(true);
  await sync();
  await sync();
  expect(ids.map((id) => server.crm.records.get('Accounts', id).name)).toEqual(['Mill', 'Mill', 'Mill']);
  expect(uniq(failures)).toEqual(['out_of_space']);
  const [first = ''] = map(await phone.readLog(), '_tx_uid');
  phone.setFull(false);
  expect(await phone.layers.push.undo(first)).toBe(false);
  await sync();
  expect([await listWaiting(), listSent().length]).toEqual([[], ids.length]);
});

test('on a full device, new changes do not wait for those whose answers it cannot store', async () => {
  await rename('a1', 'Mill');
  await server.act('PUT Accounts/a1', { description: 'flour '.repeat(10_000) });
  phone.setFull(true);
  await sync();
  app.api.records('update', 'Accounts', { id: 'a2', name: 'Bakery' }, {}, {});
  await settle();
  expect(map(listSent(), 'path')).toEqual(['Accounts/a1', 'Accounts/a2']);
  phone.setFull(false);
  await sync();
  expect(await listWaiting()).toEqual([]);
});

test('a change that the user may no longer make does not delay the others', async () => {
  for (const id of ['a1', 'a2', 'a3']) await rename(id, 'Mill');
  for (const id of ['a1', 'a2']) server.crm.records.get('Accounts', id)._acl = { edit: 'no' };
  await sync();
  expect(await listWaiting()).toEqual([
    ['a1', '403'],
    ['a2', '403'],
  ]);
});

test('changes wait while the server refuses everything, and are sent when it accepts them again', async () => {
  await rename('a1', 'Mill');
  await phone.layers.storage.changes.update('Accounts', { id: 'a2', name: 'Mill', description: 'New' });
  server.isClosed = true;
  await sync();
  await sync();
  expect(await listWaiting()).toEqual([
    ['a1', null],
    ['a2', null],
  ]);
  server.isClosed = false;
  await sync();
  expect(await listWaiting()).toEqual([]);
  expect(server.crm.records.get('Accounts', 'a2')).toMatchObject({ name: 'Mill', description: 'New' });
});

describe('who may only edit their own records can give one away without a connection, and', () => {
  const teresa = { assigned_user_id: 'user-teresa', assigned_user_name: 'Teresa Lopes' };
  const contact = { id: 'c1', last_name: 'Lee', assigned_user_id: 'user-sally' };
  const update = (values: Attributes, options?: { isForSeries: boolean }) =>
    phone.layers.storage.changes.update('Contacts', { id: 'c1', ...values }, options);
  const addPhoto = () =>
    phone.layers.storage.files.save(
      { module: 'Contacts', id: 'c1', field: 'picture' },
      { name: 'lee.png', binary: new Blob(['lee']) },
    );

  const addNote = () =>
    phone.layers.storage.changes.createRelated(
      { module: 'Contacts', id: 'c1', link: 'notes' },
      { name: 'Likes tea', assigned_user_id: 'user-sally' },
    );

  const path = { module: 'Accounts', id: 'a1', link: 'contacts' };
  const giveThroughAccount = async () => {
    await server.act('POST Accounts/a1/link/contacts/c1');
    await phone.layers.storage.copies.link(path, 'c1');
    await phone.layers.storage.changes.updateRelated(path, { id: 'c1', ...teresa });
  };
  const unlink = () => phone.layers.storage.changes.unlink(path, 'c1');

  test.each<[what: string, changes: (() => Promise<unknown>)[], result: Attributes]>([
    ['then edit it', [() => update(teresa), () => update({ title: 'Chef' })], { title: 'Chef' }],
    [
      'then edit it, if it is a series',
      [() => update(teresa, { isForSeries: true }), () => update({ title: 'Chef' })],
      { title: 'Chef' },
    ],
    [
      'edit it in the same form and later',
      [() => update({ title: 'Cook', ...teresa }), () => update({ title: 'Chef' })],
      { title: 'Chef' },
    ],
    [
      'take it back, although somebody else changes it meanwhile',
      [
        async () => {
          const record = (await server.act('GET Contacts/c1')) as Attributes;
          await phone.layers.storage.copies.saveRecords({ module: 'Contacts', records: [record] });
        },
        () => update(teresa),
        () => update({ title: 'Chef', assigned_user_id: 'user-sally' }),
        () => server.act('PUT Contacts/c1', { department: 'Kitchen' }),
      ],
      { title: 'Chef', department: 'Kitchen', assigned_user_id: 'user-sally' },
    ],
    ['add a photo', [() => update(teresa), addPhoto], { picture: expect.stringMatching(/./) }],
    ['add a note of their own', [() => update(teresa), addNote], {}],
    ['unlink it from the account in whose list they have opened it', [giveThroughAccount, unlink], {}],
    [
      'choose another colleague later',
      [
        () => update({ title: 'Chef', ...teresa }),
        () => update({ assigned_user_id: 'user-lin', assigned_user_name: 'Lin Hofer' }),
        () => update({ department: 'Kitchen' }),
      ],
      { title: 'Chef', department: 'Kitchen', assigned_user_id: 'user-lin' },
    ],
  ])('%s', async (_what, changes, result) => {
    server.setRights({ Contacts: { edit: 'owner' } });
    await phone.sync();
    await server.act('POST Contacts', contact);
    await phone.layers.storage.copies.saveRecords({ module: 'Contacts', records: [contact] });
    for (const change of changes) await change();
    await sync();
    expect(await listWaiting()).toEqual([]);
    expect(await server.act('GET Contacts/c1')).toMatchObject({ assigned_user_id: 'user-teresa', ...result });
  });

  test('keep it until they have corrected a refused change', async () => {
    server.setRights({ Contacts: { edit: 'owner' } });
    await phone.sync();
    await server.act('POST Contacts', contact);
    await phone.layers.storage.copies.saveRecords({ module: 'Contacts', records: [contact] });
    await update({ title: 'Chef' });
    server.fault = { in: 0, fault: { status: 422 } };
    await sync();
    await update({ department: 'Kitchen', ...teresa });
    await sync();
    const atSally = { department: 'Kitchen', assigned_user_id: 'user-sally' };
    expect(await server.act('GET Contacts/c1')).toMatchObject(atSally);
    expect(phone.layers.syncManager.findReason()).toMatch(/user has to decide/);
    await update({ title: 'Cook' });
    await sync();
    expect(await listWaiting()).toEqual([]);
    const atTeresa = { title: 'Cook', assigned_user_id: 'user-teresa' };
    expect(await server.act('GET Contacts/c1')).toMatchObject(atTeresa);
  });

  test('the same goes for two records that were opened from each other', async () => {
    server.setRights({ Contacts: { edit: 'owner' }, Accounts: { edit: 'owner' } });
    await phone.sync();
    const { copies, changes } = phone.layers.storage;
    const account = { id: 'a4', name: 'Mill', assigned_user_id: 'user-sally' };
    for (const [module, record] of Object.entries({ Accounts: account, Contacts: contact })) {
      await server.act(`POST ${module}`, record);
      await copies.saveRecords({ module, records: [record] });
    }
    await server.act('POST Accounts/a4/link/contacts/c1');
    const paths = {
      c1: { module: 'Accounts', id: 'a4', link: 'contacts' },
      a4: { module: 'Contacts', id: 'c1', link: 'accounts' },
    };
    for (const [id, path] of Object.entries(paths)) await changes.updateRelated(path, { id, ...teresa });
    await sync();
    expect(await listWaiting()).toEqual([]);
    for (const path of ['Accounts/a4', 'Contacts/c1'])
      expect(await server.act(`GET ${path}`)).toMatchObject(pick(teresa, 'assigned_user_id'));
  });

  test('it can be a new one with a photo', async () => {
    server.setRights({ Contacts: { edit: 'owner' } });
    await phone.sync();
    await phone.layers.storage.changes.create('Contacts', { ...contact, ...teresa });
    await addPhoto();
    await sync();
    expect(await listWaiting()).toEqual([]);
    const expected = { picture: expect.stringMatching(/./), assigned_user_id: 'user-teresa' };
    expect(await server.act('GET Contacts/c1')).toMatchObject(expected);
  });
});

test.each<[what: string, id: string, values: object, fields: string[]]>([
  ['one that the role can not edit', 'a1', { on_credit_hold: true }, ['on_credit_hold']],
  ['one of a new record', 'a4', { on_credit_hold: true }, ['on_credit_hold']],
  ['one that is locked in this record', 'a1', { description: 'Old' }, ['description']],
  [
    'an amount, whose currency must not change alone',
    'a1',
    { annual_revenue: 5, currency_id: 'gbp' },
    ['annual_revenue', 'currency_id', 'base_rate'],
  ],
])('a change is sent without %s', async (_what, id, values, fields) => {
  const { changes, log, records } = phone.layers.storage;
  const locked = { write: 'no', create: 'no' };
  app.user.set({ acl: { Accounts: { fields: { on_credit_hold: locked } } } });
  server.crm.records.get('Accounts', 'a1')._acl = { fields: { description: locked, annual_revenue: locked } };
  const write = id === 'a1' ? 'update' : 'create';
  await changes[write]('Accounts', { id, name: 'Mill', ...values });
  await sync();
  const [row, ...others] = await phone.readLog();
  expect([row?._tx_error, Object.keys(row?._tx_updated_fields ?? {}), others]).toEqual(['403', fields, []]);
  expect(await records.read('Accounts', id)).toMatchObject(values);
  // The next change isn't held up, and the refused one can be undone.
  await rename(id, 'Mills');
  await sync();
  expect(server.crm.records.get('Accounts', id)).toMatchObject({ name: 'Mills' });
  await log.rollbackTransaction(String(row?._tx_uid));
  await sync();
  expect(await phone.readLog()).toEqual([]);
  expect(await records.read('Accounts', id)).not.toMatchObject(values);
});

test.each<[what: string, end: (txId: string) => Promise<unknown>]>([
  ['undone', (txId) => phone.layers.push.undo(txId)],
  ['no longer sent', (txId) => phone.layers.storage.log.deleteTransaction(txId)],
])('what has waited for a refused change is sent once that is %s', async (_what, end) => {
  const { changes } = phone.layers.storage;
  server.fault = { in: 0, fault: { status: 422 } };
  await changes.create('Accounts', { id: 'a4', name: 'Mill' });
  await changes.create('Contacts', { id: 'c1', last_name: 'Lee', account_id: 'a4' });
  await sync();
  const [refused] = await phone.readLog();
  expect(await listWaiting()).toEqual([
    ['a4', '422'],
    ['c1', null],
  ]);
  await end(String(refused?._tx_uid));
  await sync();
  expect(await listWaiting()).toEqual([]);
});

test('a choice that replaces a refused record does not wait for that', async () => {
  const { changes, copies } = phone.layers.storage;
  await server.act('POST Contacts', { id: 'c1', last_name: 'Lee' });
  const records = [structuredClone(server.crm.records.get('Contacts', 'c1'))];
  await copies.saveRecords({ module: 'Contacts', records, isWhole: true });
  server.fault = { in: 0, fault: { status: 422 } };
  await changes.create('Accounts', { id: 'a4', name: 'Mill' });
  for (const account_id of ['a4', 'a1']) await changes.update('Contacts', { id: 'c1', account_id });
  await sync();
  expect(await listWaiting()).toEqual([['a4', '422']]);
  expect(server.crm.records.get('Contacts', 'c1')).toMatchObject({ account_id: 'a1' });
});

test('a total is shown in the new currency of its record, but only the server calculates it', async () => {
  const { changes, copies, log, records, setup } = phone.layers.storage;
  const { offline } = app.config;
  const { exclude } = offline;
  offline.exclude = exclude.filter((module) => module !== 'Opportunities');
  onTestFinished(() => void Object.assign(offline, { exclude }));
  await setup.migrate(app.metadata.get(), { serverTime: '' });
  const shop = { id: 'o1', name: 'Shop', date_closed: '2026-05-01' };
  await server.act('POST Opportunities', { ...shop, account_id: 'a1' });
  const item = {
    id: 'l1',
    name: 'Oven',
    opportunity_id: 'o1',
    date_closed: shop.date_closed,
    likely_case: 100,
  };
  await server.act('POST RevenueLineItems', item);
  const deal = { ...shop, currency_id: '-99', amount: 100 };
  await copies.saveRecords({ module: 'Opportunities', records: [deal] });
  const changeCurrency = () => changes.update('Opportunities', { id: 'o1', currency_id: 'gbp' });
  await changeCurrency();
  expect(await records.read('Opportunities', 'o1')).toMatchObject({ currency_id: 'gbp', amount: 86 });
  const [row] = await phone.readLog();
  await log.rollbackTransaction(String(row?._tx_uid));
  expect(await records.read('Opportunities', 'o1')).toMatchObject(deal);

  await changeCurrency();
  await server.act('PUT RevenueLineItems/l1', { likely_case: 200 });
  await sync();
  expect(await phone.readLog()).toEqual([]);
  const sent = server.done.filter(({ method, isByColleague }) => method === 'PUT' && !isByColleague);
  expect(sent.map(({ body }) => body)).toEqual([{ id: 'o1', currency_id: 'gbp' }]);
  expect(await records.read('Opportunities', 'o1')).toMatchObject({ currency_id: 'gbp', amount: 172 });
});

test.each<[end: number | 'success', waiting: unknown[]]>([
  ['success', []],
  [500, [['c1', '500']]],
  [403, [['c1', '403']]],
  [413, []],
])(
  'after an upload that ends with %s the photo stays on the device while it may be needed',
  async (end, waiting) => {
    await server.act('POST Contacts', { id: 'c1', last_name: 'Lee' });
    await phone.layers.storage.copies.saveRecords({
      module: 'Contacts',
      records: [{ id: 'c1', last_name: 'Lee' }],
    });
    const photo = { name: 'lee.png', binary: new Blob(['x']) };
    await phone.layers.storage.files.save({ module: 'Contacts', id: 'c1', field: 'picture' }, photo);
    const [name] = await listFiles();
    if (end !== 'success') server.fault = { in: 0, fault: { status: end } };
    await sync();
    const isHere = (await phone.layers.storage.files.find(String(name))) !== undefined;
    expect([await listWaiting(), isHere]).toEqual([waiting, waiting.length > 0]);
  },
);

/** Creates a note with new files, and returns their ids. */
async function createNote(...names: string[]): Promise<string[]> {
  const { changes, files } = phone.layers.storage;
  const create: Attributes[] = [];
  for (const name of names) {
    const place = { module: 'Notes', id: 'temp', field: 'filename' };
    const { id, ...file } = membersOf((await files.save(place, { name, binary: new Blob([name]) })).record);
    create.push({ ...file, filename_guid: id });
  }
  await changes.create('Notes', { id: 'n1', name: 'Plans', attachments: { create } });
  return create.map(({ filename_guid }) => String(filename_guid));
}

/** Notes the photo of a contact, or a photo with a note of its own. Returns what the server has of it. */
async function takePhoto(use: string): Promise<() => unknown[]> {
  const { copies, files } = phone.layers.storage;
  const photo = { name: 'lee.png', binary: new Blob(['x']) };
  if (use === 'contact') {
    await server.act('POST Contacts', { id: 'c1', last_name: 'Lee' });
    await copies.saveRecords({ module: 'Contacts', records: [{ id: 'c1', last_name: 'Lee' }] });
    await files.save({ module: 'Contacts', id: 'c1', field: 'picture' }, photo);
    return () => [server.crm.files.get(server.crm.records.get('Contacts', 'c1'), 'picture') ?? []].flat();
  }
  await createNote(photo.name);
  return () => [...server.crm.records.all('Notes')].filter(({ filename }) => filename === 'lee.png');
}

test.each(['contact', 'note'])(
  'the photo of a %s waits while it can not be read, and is sent once',
  async (use) => {
    const list = await takePhoto(use);
    await rename('a1', 'Mill');
    vi.spyOn(phone.files, 'getFile').mockRejectedValueOnce(new Error('locked'));
    await sync();
    expect([list(), await listWaiting()]).toEqual([[], [[use === 'contact' ? 'c1' : 'n1', '-1']]]);
    await sync();
    await sync();
    expect([list(), await listWaiting(), phone.files.files.size]).toEqual([[expect.anything()], [], 0]);
  },
);

test('a photo is only uploaded once to a server that refuses everything, and again as soon as it accepts changes', async () => {
  await takePhoto('contact');
  const upload = vi.spyOn(app.api.serverRequests, 'file');
  server.isClosed = true;
  for (let minute = 0; minute < 10; minute += 1) await sync();
  expect([upload.mock.calls.length, await listWaiting()]).toEqual([1, [['c1', null]]]);
  server.isClosed = false;
  await sync();
  expect(await listWaiting()).toEqual([]);
});

describe('a photo whose upload gets no answer', () => {
  const countUploads = () =>
    vi.mocked(app.api.serverRequests.file).mock.calls.filter(([method]) => method === 'create').length;

  beforeEach(async () => {
    await takePhoto('contact');
    vi.spyOn(app.api.serverRequests, 'file');
    server.blockedId = 'file/picture';
    for (let minute = 0; minute < 120; minute += 1) await sync();
  });

  test('is sent less and less often, while other changes go on', async () => {
    expect(countUploads()).toBeLessThan(10);
    expect(await listWaiting()).toEqual([['c1', '-2']]);
    expect(await phone.layers.storage.log.isInWayOf({ id: 'a1' })).toBe(false);
    await rename('a1', 'Mill');
    await sync();
    expect(await listWaiting()).toEqual([['c1', '-2']]);
    for (let minute = 0; minute < 60; minute += 1) await sync();
    expect(countUploads()).toBeGreaterThan(7);
  });

  test.each<[when: string, happen: () => unknown]>([
    ['the user saves the record', () => app.api.records('update', 'Contacts', { id: 'c1', title: 'Baker' })],
    [
      'the form is saved unchanged',
      () => phone.layers.storage.log.tryAgain({ module: 'Contacts', id: 'c1' }),
    ],
    ['the user opens the waiting change', () => phone.layers.push.questions.askAgain('c1')],
    ['the user signs out', () => new DatabaseKeeper(phone.layers).confirmSignOut()],
  ])('is sent at once when %s', async (_when, happen) => {
    server.blockedId = undefined;
    await happen();
    await settle();
    await phone.layers.syncManager.sync();
    await settle();
    expect(await listWaiting()).toEqual([]);
  });
});

test('a file that is removed from a note after a lost answer does not stay on the server', async () => {
  const [plan = ''] = await createNote('plan.png', 'lee.png');
  // After the note and its two files.
  server.fault = { in: 3, fault: { cut: 'after' } };
  await sync();
  const listNames = () =>
    [...server.crm.records.all('Notes')].flatMap(({ filename }) => filename || []).sort();
  expect(listNames()).toEqual(['lee.png', 'plan.png']);
  await phone.layers.storage.changes.update('Notes', { id: 'n1', attachments: { delete: [plan] } });
  await sync();
  await sync();
  const { body } = server.done.findLast(({ method }) => method === 'PUT') ?? {};
  expect([body, await listWaiting()]).toMatchObject([{ attachments: { create: [], delete: [plan] } }, []]);
});

test('a file that the server refuses does not hold back the others, and waits until the user removes it', async () => {
  const [film = ''] = await createNote('film.mov', 'plan.png');
  const show = vi.spyOn(app.alert, 'show');
  // After the note.
  server.fault = { in: 1, fault: { status: 413 } };
  await sync();
  const listNames = () => [...server.crm.records.all('Notes')].flatMap(({ filename }) => filename || []);
  expect([listNames(), await listWaiting()]).toEqual([['plan.png'], [['n1', '413']]]);
  expect(JSON.stringify(show.mock.calls)).toContain('film.mov');
  const { log, changes } = phone.layers.storage;
  await log.tryAgain({ module: 'Notes', id: 'n1' });
  server.fault = { in: 0, fault: { status: 413 } };
  await sync();
  expect([listNames(), await listWaiting()]).toEqual([['plan.png'], [['n1', '413']]]);
  await changes.update('Notes', { id: 'n1', attachments: { delete: [film] } });
  await sync();
  expect([listNames(), await listWaiting()]).toEqual([['plan.png'], []]);
});

test('the files of a note are not uploaded again and again while one of them can not be read', async () => {
  await createNote('a.png', 'b.png');
  const { getFile } = phone.files;
  const [, locked] = phone.files.files.keys();
  const reading = vi.spyOn(phone.files, 'getFile').mockImplementation(async (file) => {
    if (file.fileName === locked) throw new Error('locked');
    return getFile(file);
  });
  const countUploads = () => server.done.filter(({ path }) => path.startsWith('Notes/temp/file')).length;
  for (let attempt = 0; attempt < 3; attempt += 1) await sync();
  expect([countUploads(), await listWaiting()]).toEqual([0, [['n1', '-1']]]);
  reading.mockRestore();
  await sync();
  expect([countUploads(), await listWaiting()]).toEqual([2, []]);
});

test.each([
  ['contact', 'gone'],
  ['note', 'gone'],
  ['note', 'empty'],
])('if the photo of a %s is %s, the rest is sent, and the user is told', async (use, state) => {
  const show = vi.spyOn(app.alert, 'show').mockClear();
  const list = await takePhoto(use);
  const { files } = phone.files;
  if (state === 'gone') files.clear();
  for (const name of files.keys()) files.set(name, new Blob());
  await sync();
  expect([list(), await listWaiting()]).toEqual([[], []]);
  expect(show.mock.calls).toMatchObject([[expect.stringMatching('fileupload'), { messages: /lee.png/ }]]);
});

test.each(['contact', 'note'])(
  'a restored phone without the photo of a %s says nothing if the server has the photo',
  async (use) => {
    const list = await takePhoto(use);
    const backup = await phone.backUp();
    await sync();
    expect([list(), await listWaiting()]).toEqual([[expect.anything()], []]);
    const show = vi.spyOn(app.alert, 'show').mockClear();
    await phone.restore(backup);
    phone.files.files.clear();
    await sync();
    await sync();
    expect([list(), await listWaiting()]).toEqual([[expect.anything()], []]);
    expect(show.mock.calls.filter(([key]) => key.includes('fileupload'))).toEqual([]);
  },
);

test.each<[what: string, create: () => Promise<unknown>]>([
  ['was created', () => server.act('POST Contacts', { id: 'c1', last_name: 'Lee' })],
  ['waits', () => phone.layers.storage.changes.create('Contacts', { id: 'c1', last_name: 'Lee' })],
])(
  'after an interrupted save of a record that %s, the next start uploads its file',
  async (_what, create) => {
    const photo = { name: 'lee.png', binary: new Blob(['x']) };
    await phone.layers.storage.files.hold({ module: 'Contacts', id: 'c1', field: 'picture' }, photo);
    expect(await phone.layers.storage.log.countTransactions()).toMatchObject({ totalTransactions: 0 });
    await sync();
    await create();
    const [name] = await listFiles();
    await phone.start();
    await sync();
    const sent = server.done.filter(({ path }) => path.startsWith('Contacts/c1/file'));
    expect(sent).toHaveLength(1);
    expect([await listWaiting(), await phone.layers.storage.files.find(String(name))]).toEqual([
      [],
      undefined,
    ]);
  },
);

test.each([
  ['is uploaded as soon as the server has created its record', 1, 1],
  ['is given up when its record was never created, and the user is told', 60, 0],
])('the file of an interrupted save %s', async (_what, minutes, uploads) => {
  const show = vi.spyOn(app.alert, 'show').mockClear();
  const photo = { name: 'lee.png', binary: new Blob(['x']) };
  await phone.layers.storage.files.hold({ module: 'Contacts', id: 'c1', field: 'picture' }, photo);
  await phone.start();
  await sync();
  expect(await listWaiting()).toEqual([['c1', '504']]);
  vi.setSystemTime(Date.now() + minutes * 60_000);
  if (uploads) await server.act('POST Contacts', { id: 'c1', last_name: 'Lee' });
  await sync();
  const sent = server.done.filter(({ path }) => path.startsWith('Contacts/c1/file'));
  expect([sent.length, await listWaiting(), show.mock.calls.length]).toEqual([uploads, [], 1 - uploads]);
});

test('a file that returns to its form after the session has ended is no longer sent by itself, and the user learns of no change that waits', async () => {
  const place = { module: 'Contacts', id: 'c1', field: 'picture' };
  await phone.layers.storage.files.hold(place, { name: 'lee.png', binary: new Blob(['x']) });
  const [name] = await listFiles();
  await phone.start();
  const onDelete = vi.fn();
  app.events.on('offline:tx:delete', onDelete);
  await phone.layers.storage.files.release(place);
  expect(onDelete).toHaveBeenCalledOnce();
  expect([await listWaiting(), await phone.layers.storage.files.find(String(name))]).toEqual([[], undefined]);
});

test('a series is sent with its guests, and the user is told once that a colleague deleted one of them', async () => {
  const show = vi.spyOn(app.alert, 'show');
  const deleted: unknown[] = [];
  app.events.on('offline:data:updated', ({ action, id }) => action === 'delete' && deleted.push(id));
  const { changes, copies } = phone.layers.storage;
  for (const id of ['c1', 'gone']) {
    await server.act('POST Contacts', { id, last_name: id });
    await copies.saveRecords({ module: 'Contacts', records: [{ id, last_name: id }] });
  }
  await server.act('DELETE Contacts/gone');
  const series = { name: 'Tasting', repeat_type: 'Weekly' };
  await changes.create('Accounts', { ...series, id: 's1', contacts: { add: ['c1'] } });
  await changes.create('Accounts', { ...series, id: 's2', contacts: { add: ['c1', 'gone'] } });
  await sync();
  const sent = server.done.filter(
    (each) => each.method === 'POST' && each.path === 'Accounts' && !each.isByColleague,
  );
  expect(sent.map(({ body }) => [body.id, body.contacts])).toEqual([
    ['s1', { add: [{ id: 'c1' }] }],
    ['s2', { add: [{ id: 'c1' }] }],
  ]);
  expect(await listWaiting()).toEqual([]);
  const losses = show.mock.calls.filter(([key]) => key.startsWith('lost_'));
  expect(losses).toMatchObject([['lost_links', { news: [{ id: 'gone' }] }]]);
  expect(deleted, 'lists no longer show it').toEqual(['gone']);
});

test('a series is created with what was changed since, so that all of its events have it', async () => {
  const { changes, log } = phone.layers.storage;
  await changes.create('Accounts', { id: 's1', name: 'Tasting', repeat_type: 'Weekly', repeat_dow: '1' });
  await changes.update('Accounts', { id: 's1', repeat_dow: '2' });
  // The new partner is created after the series.
  await changes.create('Accounts', { id: 'mill', name: 'Mill' });
  await changes.update('Accounts', { id: 's1', repeat_dow: '3', parent_id: 'mill' });
  await changes.update('Accounts', { id: 's1', name: 'By mistake' });
  const last = (await phone.readLog()).at(-1);
  await log.rollbackTransaction(String(last?._tx_uid));
  await sync();
  const sent = listSent();
  expect(sent.map(({ method, body }) => [method, body.id])).toEqual([
    ['POST', 'mill'],
    ['POST', 's1'],
  ]);
  expect(sent[1]?.body).toMatchObject({ name: 'Tasting', repeat_dow: '3', parent_id: 'mill' });
  expect(await listWaiting()).toEqual([]);
});

test.each<Attributes>([{ repeat_dow: '2' }, { name: 'Dinner' }])(
  'a change of a new series is for all of its events, even if the answer to the new record was lost: %o',
  async (values) => {
    const { changes } = phone.layers.storage;
    await changes.create('Accounts', { id: 's1', name: 'Tasting', repeat_type: 'Weekly', repeat_dow: '1' });
    server.fault = { in: 0, fault: { cut: 'after' } };
    await sync();
    await changes.update('Accounts', { id: 's1', ...values });
    await sync();
    expect(listSent()).toMatchObject([
      { method: 'POST' },
      { method: 'PUT', query: { all_recurrences: 'true' }, body: values },
    ]);
    expect(await listWaiting()).toEqual([]);
  },
);

test.each<[after: string, meet: () => Promise<unknown>]>([
  ['a colleague has changed one of them', () => server.act('PUT Accounts/a1', { phone_office: '7' })],
  [
    'one of its values was refused',
    async () => {
      server.crm.records.get('Accounts', 'a1')._acl = { fields: { description: { write: 'no' } } };
      await sync();
      server.crm.records.get('Accounts', 'a1')._acl = undefined;
      await phone.layers.storage.log.tryAgain({ module: 'Accounts', id: 'a1' });
    },
  ],
])('a change for all events of a series stays one after %s', async (_after, meet) => {
  const { changes, copies } = phone.layers.storage;
  await copies.saveRecords({ module: 'Accounts', records: [server.crm.records.get('Accounts', 'a1')] });
  await changes.update('Accounts', { id: 'a1', name: 'Tasting', description: 'Red' }, { isForSeries: true });
  vi.setSystemTime(Date.now() + 60_000);
  await meet();
  await sync();
  expect(listSent().at(-1)).toMatchObject({
    query: { all_recurrences: 'true' },
    body: { description: 'Red' },
  });
  expect(await listWaiting()).toEqual([]);
});

test.each([
  { isForSeries: true, left: [] },
  { isForSeries: false, left: [['a1', '422']] },
])(
  'a refused change of a series ends only after a newer one for all of its events: %o',
  async ({ isForSeries, left }) => {
    const { changes, log, records } = phone.layers.storage;
    server.fault = { in: 0, fault: { status: 422 } };
    await changes.update('Accounts', { id: 'a1', name: 'Tasting' }, { isForSeries: true });
    await sync();
    expect(await listWaiting()).toEqual([['a1', '422']]);
    await changes.update('Accounts', { id: 'a1', name: 'Dinner' }, { isForSeries });
    await sync();
    expect(await listWaiting()).toEqual(left);
    for (const { _tx_uid } of await phone.readLog()) await log.rollbackTransaction(String(_tx_uid));
    expect([await listWaiting(), await records.readRecordsByIds('Accounts', ['a1'])]).toMatchObject([
      [],
      [{ name: 'Dinner' }],
    ]);
  },
);

test.each([false, true])(
  'a new series that was deleted before it was sent leaves no events, with a lost answer: %s',
  async (isLost) => {
    const { changes } = phone.layers.storage;
    await changes.create('Contacts', { id: 's1', last_name: 'Tasting', repeat_type: 'Weekly' });
    if (isLost) {
      server.fault = { in: 0, fault: { cut: 'after' } };
      await sync();
    }
    await changes.delete('Contacts', 's1');
    await sync();
    expect(listSent().at(-1)).toMatchObject({ method: 'DELETE', query: { all_recurrences: 'true' } });
    expect(await listWaiting()).toEqual([]);
  },
);

test.each([
  ['PUT', { isForSeries: true }, { all_recurrences: 'true' }],
  ['PUT', {}, {}],
  ['DELETE', { isForSeries: true }, { all_recurrences: 'true' }],
  ['DELETE', {}, {}],
])(
  'a %s while the new series is being sent is for the events that the user meant: %o',
  async (method, options, query) => {
    const { changes } = phone.layers.storage;
    await changes.create('Contacts', { id: 's1', last_name: 'Tasting', repeat_type: 'Weekly' });
    server.isHolding = true;
    const sending = sync();
    await settle();
    if (method === 'PUT') await changes.update('Contacts', { id: 's1', last_name: 'Dinner' }, options);
    else await changes.delete('Contacts', 's1', options);
    server.release();
    await sending;
    await sync();
    expect(listSent().map((sent) => [sent.method, pick(sent.query, 'all_recurrences')])).toEqual([
      ['POST', {}],
      [method, query],
    ]);
    expect(await listWaiting()).toEqual([]);
  },
);

test.each([
  ['', []],
  [', together with the other one', ['Contacts/c1']],
])(
  'the user is told that nothing was linked to a record that a colleague has deleted%s',
  async (_what, others) => {
    const show = vi.spyOn(app.alert, 'show').mockClear();
    const news: unknown[] = [];
    app.events.on('offline:data:updated', ({ id, action }) => id === 'a1' && news.push(action));
    await server.act('POST Contacts', { id: 'c1', last_name: 'Lee' });
    await phone.layers.storage.changes.link({ module: 'Accounts', id: 'a1', link: 'contacts' }, 'c1');
    for (const path of ['Accounts/a1', ...others]) await server.act(`DELETE ${path}`);
    news.length = 0;
    await sync();
    expect(await listWaiting()).toEqual([]);
    expect(show.mock.calls).toMatchObject([['lost_records', { news: [{ id: 'a1' }] }]]);
    expect(news, 'no screen shows it again').toEqual(['delete']);
    expect(await phone.layers.storage.records.readRecordsByIds('Accounts', ['a1'])).toEqual([]);
  },
);

test('a record that a colleague has deleted leaves every screen, and the user is told what was lost', async () => {
  const show = vi.spyOn(app.alert, 'show');
  const onChange = vi.fn();
  app.events.on('offline:data:updated', onChange);
  await rename('a1', 'Mill');
  await server.act('DELETE Accounts/a1');
  await sync();
  expect(await listWaiting()).toEqual([]);
  expect(onChange).toHaveBeenCalledWith(expect.objectContaining({ action: 'delete', id: 'a1', status: 404 }));
  expect(show).toHaveBeenLastCalledWith('lost_records', expect.objectContaining({ level: 'warning' }));
});

test('what the user enters after dropping older values stays, even if the connection has gone meanwhile', async () => {
  const records = [server.crm.records.get('Accounts', 'a1')];
  await phone.layers.storage.copies.saveRecords({ module: 'Accounts', records });
  await rename('a1', 'own');
  vi.setSystemTime(Date.now() + 60_000);
  await server.act('PUT Accounts/a1', { name: 'theirs' });
  const showConfirm = vi.fn(async () => {
    server.fault = { in: 0, fault: { cut: 'before' } };
    return false;
  });
  Object.assign(app, { dialogs: { showConfirm } });
  await sync();
  await phone.layers.storage.changes.update('Accounts', { id: 'a1', phone_office: '7' });
  await sync();
  await sync();
  expect(server.crm.records.get('Accounts', 'a1')).toMatchObject({ name: 'theirs', phone_office: '7' });
  expect(await listWaiting()).toEqual([]);
  expect(showConfirm).toHaveBeenCalledOnce();
});

test('the user is asked each time a colleague enters a value, even if it is the same one again', async () => {
  const records = [server.crm.records.get('Accounts', 'a1')];
  await phone.layers.storage.copies.saveRecords({ module: 'Accounts', records });
  const showConfirm = vi.fn(async () => true);
  Object.assign(app, { dialogs: { showConfirm } });
  for (const name of ['own', 'still own']) {
    await rename('a1', name);
    vi.setSystemTime(Date.now() + 60_000);
    await server.act('PUT Accounts/a1', { name: 'theirs' });
    await sync();
    await sync();
    expect(server.crm.records.get('Accounts', 'a1')).toMatchObject({ name });
  }
  expect(showConfirm).toHaveBeenCalledTimes(2);
});

test.each([
  ['their own photo', {}, 0],
  ['their own photo, after choosing another one', { next: 'new.png' }, 0],
  ['their own photo, after removing it', { next: '' }, 0],
  ["a colleague's photo", { theirs: 'theirs.png' }, 1],
  ["a colleague's photo, after removing their own", { next: '', theirs: 'theirs.png' }, 1],
])(
  'after the answer to an upload was lost, the user is asked about %s: %o',
  async (_whose, { next, theirs: name }: { next?: string; theirs?: string }, questions) => {
    const showConfirm = vi.fn(() => new Promise(() => {}));
    Object.assign(app, { dialogs: { showConfirm } });
    await server.act('POST Contacts', { id: 'c1', last_name: 'Lee' });
    const { crm } = server;
    const contact = crm.records.get('Contacts', 'c1');
    const { changes, copies, files } = phone.layers.storage;
    await copies.saveRecords({ module: 'Contacts', records: [structuredClone(contact)], isWhole: true });
    vi.setSystemTime(Date.now() + 60_000);
    const photo = { name: 'lee.png', binary: new Blob(['x']) };
    await files.save({ module: 'Contacts', id: 'c1', field: 'picture' }, photo);
    // The first request compares the versions.
    server.fault = { in: 1, fault: { cut: 'after' } };
    await sync();
    expect(crm.files.get(contact, 'picture')).toMatchObject({ name: 'lee.png' });
    if (name)
      crm.files.attach(contact, 'picture', 'image', { name, type: 'image/png', content: new Uint8Array(1) });
    const place = { module: 'Contacts', id: 'c1', field: 'picture' };
    if (next) await files.save(place, { ...photo, name: next });
    else if (next === '') await files.delete(place);
    await changes.update('Contacts', { id: 'c1', title: 'Cook' });
    await sync();
    await sync();
    expect(showConfirm).toHaveBeenCalledTimes(questions);
    expect(crm.files.get(contact, 'picture')?.name ?? '').toBe(name ?? next ?? 'lee.png');
    expect((await listWaiting()).length > 0).toBe(questions > 0);
  },
);

test('the user is not asked about a value that the server calculates', async () => {
  const showConfirm = vi.fn();
  Object.assign(app, { dialogs: { showConfirm } });
  await server.act('PUT Accounts/a2', { service_level: 'Plus' });
  await server.act('POST Contacts', { id: 'c1', last_name: 'Silva', account_id: 'a1' });
  const records = [structuredClone(server.crm.records.get('Contacts', 'c1'))];
  await phone.layers.storage.copies.saveRecords({ module: 'Contacts', records });
  await phone.layers.storage.changes.update('Contacts', { id: 'c1', service_level: 'Basic' });
  vi.setSystemTime(Date.now() + 60_000);
  await server.act('PUT Contacts/c1', { account_id: 'a2' });
  await sync();
  expect(showConfirm).not.toHaveBeenCalled();
  expect(await listWaiting()).toEqual([]);
  expect(server.crm.records.get('Contacts', 'c1').service_level).toBe('Plus');
});

test('a value that the server calculates is not sent, and stays on the device until the answer', async () => {
  const { changes, copies, records } = phone.layers.storage;
  await server.act('PUT Accounts/a1', { service_level: 'Plus' });
  await server.act('POST Contacts', { id: 'c1', last_name: 'Silva', account_id: 'a1' });
  const stored = structuredClone(server.crm.records.get('Contacts', 'c1'));
  await copies.saveRecords({ module: 'Contacts', records: [stored] });
  await changes.update('Contacts', { id: 'c1', title: 'Cook', service_level: 'Basic' });
  expect(await records.read('Contacts', 'c1')).toMatchObject({ title: 'Cook', service_level: 'Basic' });
  await sync();
  expect(server.done.findLast(({ method }) => method === 'PUT')?.body).toEqual({ id: 'c1', title: 'Cook' });
  expect(await records.read('Contacts', 'c1')).toMatchObject({ title: 'Cook', service_level: 'Plus' });
});

describe('an administrator changes the company while changes wait', () => {
  const update = (values: Attributes) =>
    phone.layers.storage.changes.update('Accounts', { id: 'a1', ...values });
  const change = (name: string, changes: Attributes) =>
    changeField(server, { module: 'Accounts', name, ...changes });
  /** The errors with the values of the changes that still wait. */
  const listLeft = async () =>
    (await phone.readLog()).map(({ _tx_error, _tx_updated_fields }) => [
      _tx_error,
      mapValues(_tx_updated_fields, 'after'),
    ]);

  test('a total is not sent without the number that it follows from', async () => {
    change('annual_revenue', { formula: 'multiply($employees, 10)', calculated: true });
    await phone.sync();
    await server.act('PUT Accounts/a1', { employees: 13, annual_revenue: 130 });
    await update({ name: 'Mill', employees: 9, annual_revenue: 90 });
    const _acl = { fields: { employees: { write: 'no' } } };
    Object.assign(server.crm.records.get('Accounts', 'a1'), { _acl });
    await sync();
    expect(server.crm.records.get('Accounts', 'a1')).toMatchObject({ name: 'Mill', annual_revenue: 130 });
    expect(await listLeft()).toEqual([['403', { employees: 9, annual_revenue: 90 }]]);
  });

  test('the rest of a refused change is sent when the user has corrected a value of it', async () => {
    const start = { phone_office: '0', employees: '0', description: 'Old' };
    await server.act('PUT Accounts/a1', start);
    await phone.layers.storage.copies.saveRecords({
      module: 'Accounts',
      records: [structuredClone(server.crm.records.get('Accounts', 'a1'))],
    });
    await update({ phone_office: '', website: 'mill.example' });
    await update({ employees: '', phone_alternate: '2' });
    await update({ description: '' });
    for (const name of Object.keys(start)) change(name, { required: true });
    await phone.sync();
    await sync();
    expect(await listWaiting()).toEqual(Array(3).fill(['a1', '422']));
    await update({ phone_office: '1', employees: '1' });
    await sync();
    expect(server.crm.records.get('Accounts', 'a1')).toMatchObject({
      phone_office: '1',
      phone_alternate: '2',
      website: 'mill.example',
    });
    expect(await listLeft()).toEqual([['422', { description: '' }]]);

    // The refusal can name a field that isn't part of the change.
    const { log } = phone.layers.storage;
    await update({ account_type: 'Partner' });
    const { row } = (await log.next()) ?? {};
    if (row) await log.resolve(row, { kind: 'failed', status: 422, message: 'Missing value for industry' });
    await update({ industry: 'Food' });
    await sync();
    expect(await listLeft()).toEqual([['422', { description: '' }]]);
  });

  test('a text whose field was removed, or is calculated from now on, stays until the user has read it', async () => {
    await update({ website: 'mill.example', description: 'Wheat', phone_office: '1' });
    // Nobody has entered the default value of a new record.
    await phone.layers.storage.changes.create('Accounts', {
      id: 'a4',
      name: 'New',
      account_type: 'Prospect',
    });
    for (const name of ['website', 'account_type']) removeField(server, { module: 'Accounts', name });
    change('description', { calculated: true, enforced: true, readonly: true, formula: '$name' });
    await phone.sync();
    await sync();
    const left = [['410', { website: 'mill.example', description: 'Wheat' }]];
    expect(await listLeft()).toEqual(left);
    expect(server.crm.records.get('Accounts', 'a1')).toMatchObject({ phone_office: '1' });
    // The phone calculates the field, too.
    await update({ name: 'Mill', description: 'Mill' });
    await sync();
    expect(await listLeft()).toEqual(left);
    const [row] = await phone.readLog();
    await phone.layers.storage.log.rollbackTransaction(String(row?._tx_uid));
    expect(await phone.readLog()).toEqual([]);
  });

  test.each([
    ['the change is on its way', 'Accounts', 'website'],
    ['its file is uploaded', 'Notes', 'description'],
  ])('a text whose field was removed stays if the app syncs while %s', async (_when, module, name) => {
    if (module === 'Notes') await createNote('plan.png');
    const id = module === 'Notes' ? 'n1' : 'a1';
    await phone.layers.storage.changes.update(module, { id, [name]: 'Wheat' });
    const onMeet = () => {
      removeField(server, { module, name });
      phone.takeMetadata();
    };
    // The note itself comes first.
    server.fault = { in: module === 'Notes' ? 1 : 0, onMeet };
    await sync();
    expect(phone.needsSync).toBe(false);
    await phone.sync();
    await sync();
    expect(await listLeft()).toEqual([['410', { [name]: 'Wheat' }]]);
  });

  test('a record whose photo field or link was removed does not count as deleted while a sync is due', async () => {
    const { changes, copies, files } = phone.layers.storage;
    await server.act('POST Contacts', { id: 'c1', last_name: 'Lee' });
    const contact = server.crm.records.get('Contacts', 'c1');
    await copies.saveRecords({ module: 'Contacts', records: [structuredClone(contact)] });
    await changes.link({ module: 'Accounts', id: 'a1', link: 'contacts' }, 'c1');
    const photo = { name: 'lee.png', binary: new Blob(['x']) };
    await files.save({ module: 'Contacts', id: 'c1', field: 'picture' }, photo);
    await changes.update('Contacts', { id: 'c1', title: 'Cook' });
    removeField(server, { module: 'Accounts', name: 'contacts' });
    removeField(server, { module: 'Contacts', name: 'picture' });
    phone.withholdHashes();
    // The first change that is refused ends an exchange.
    for (let count = 0; count < 3; count += 1) await sync();
    expect(await listWaiting()).toHaveLength(3);
    await phone.sync();
    await sync();
    expect([await listWaiting(), contact.title]).toEqual([
      [
        ['c1', '410'],
        ['c1', '410'],
      ],
      'Cook',
    ]);
  });

  test('a change that was refused for the lack of a right is sent when the user gets the right', async () => {
    const record = server.crm.records.get('Accounts', 'a1');
    record._acl = { edit: 'no' };
    await rename('a1', 'Mill');
    await sync();
    expect(await listWaiting()).toEqual([['a1', '403']]);
    record._acl = {};
    server.setRights({ Accounts: { edit: 'yes' } });
    await phone.sync();
    await sync();
    expect([await listWaiting(), record.name]).toEqual([[], 'Mill']);
  });

  test('what was sent through a link that was removed is sent without it, and only the link itself stays', async () => {
    const { changes, log } = phone.layers.storage;
    const path = { module: 'Accounts', id: 'a1', link: 'contacts' };
    await server.act('POST Contacts', { id: 'c1', last_name: 'Ray' });
    await changes.link(path, 'c1');
    await changes.createRelated(path, { id: 'c2', last_name: 'Lee' });
    await changes.updateRelated(path, { id: 'c2', title: 'Cook' });
    removeField(server, { module: 'Accounts', name: 'contacts' });
    await phone.sync();
    await sync();
    const [row] = await phone.readLog();
    expect(await listWaiting()).toEqual([['c1', '410']]);
    expect(server.crm.records.get('Contacts', 'c2')).toMatchObject({ last_name: 'Lee', title: 'Cook' });
    await log.rollbackTransaction(String(row?._tx_uid));
    expect(await phone.readLog()).toEqual([]);
  });

  test('what was entered in a module that was removed stays until the user has read it', async () => {
    const { changes, log } = phone.layers.storage;
    await server.act('POST Notes', { id: 'n1', name: 'Plan' });
    await phone.layers.storage.copies.saveRecords({ module: 'Notes', records: [{ id: 'n1', name: 'Plan' }] });
    await changes.update('Notes', { id: 'n1', description: 'Wheat' });
    await changes.favorite('Notes', 'n1', true);
    await changes.create('Notes', { id: 'n2', name: 'New' });
    await changes.link({ module: 'Accounts', id: 'a1', link: 'notes' }, 'n1');
    const show = vi.spyOn(app.alert, 'show');
    const notes = server.crm.schema.module('Notes');
    removeModule(server, { module: 'Notes' });
    await phone.sync();
    await sync();
    expect(await listLeft()).toMatchObject([
      ['410', { description: 'Wheat' }],
      ['410', { name: 'New' }],
    ]);
    expect(show).toHaveBeenLastCalledWith('lost_links', expect.anything());
    const [change, creation] = await phone.readLog();
    expect((await log.read(String(change?._tx_uid)))?.bean).toMatchObject({ name: 'Plan' });
    await log.rollbackTransaction(String(creation?._tx_uid));
    // The administrator brings it back.
    server.metadata.reset();
    server.crm.schema.modules.set('Notes', notes);
    await phone.sync();
    await sync();
    expect(await phone.readLog()).toEqual([]);
    expect(server.crm.records.get('Notes', 'n1')).toMatchObject({ description: 'Wheat' });
  });
});
