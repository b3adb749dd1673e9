/*
 * Sends requests through app.api to a simulated phone and a simulated server, and checks what
 * callers, screens and the server get to see. A test mostly prepares records with server.act or
 * directly in the phone's storage, sends requests with ask, and compares the callbacks that ask
 * has recorded. The flags of the server decide what happens to a request: it can be out of reach,
 * held back, refused or cut off. The server must exist before the phone that is created for it,
 * and both are new for each test, while app is shared, so several tests put back what they change
 * in it.
 */
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { isOnline } from '../../app/utils/connection';
import * as fileUtils from '../../app/utils/files';
import type { HttpError } from '../../framework/api/http-error';
import type { RequestCallbacks, RequestHandle } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { membersOf } from '../../framework/utils/members';
import { OfflineBeanCollection } from '../offline-records';
import { settle, startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';
import { OfflineError } from '../storage/offline-error';

/**
 * A request that still lacks its callbacks, so that ask can supply its own and a table of test
 * cases can hold requests as values.
 */
type Change = (callbacks: RequestCallbacks) => RequestHandle;

let server: TestServer;
let phone: TestPhone;
/**
 * What screens are told through the event offline:data:updated, in the order of its arrival.
 */
let changes: object[];

beforeAll(startServices);

// Both accounts are on the server before the phone exists, and the phone has not loaded them yet.
// A test that needs a copy on the device has to read or list the record first.
beforeEach(async () => {
  server = new TestServer();
  for (const [id, name] of Object.entries({ a1: 'Bakery', a2: 'Paper & Sons' })) {
    await server.act('POST Accounts', { id, name });
  }
  phone = await TestPhone.create(server);
  app.offlineEnabled = true;
  setOnline(true);
  changes = [];
  // The listener looks up the variable at each event, so a test can start with a new array in
  // between and still hear of later events.
  app.events.on('offline:data:updated', (change) => changes.push(change));
});

/**
 * Switches both sides: whether the server answers, and what the app believes about its network. A
 * test that sets only server.isReachable covers the other case, where the app has a network and
 * learns from the request itself that nobody answers. The parameter hides the imported function of
 * the same name in here.
 */
function setOnline(isOnline: boolean): void {
  server.isReachable = isOnline;
  Object.assign(app, { network: { type: isOnline ? 'wifi' : 'none' } });
}

/** Records all callbacks of a request in their order. */
async function ask(send: Change): Promise<unknown[]> {
  // The caller gets this very array, not a copy. If the server holds a request back, the array is
  // still empty when ask returns, and it fills up later, so a test can look at it again after
  // release().
  const heard: unknown[] = [];
  send({
    success: (answer) => heard.push(answer),
    // A status of 0 stays 0, because ?? falls back only for null and undefined. An error without a
    // status is recorded by its code, such as offline_disabled.
    error: ({ status, code }: HttpError) => heard.push(status ?? code),
    // With this mark, an expected [answer, 'end'] also shows that there was exactly one answer,
    // and that nothing came after the end.
    complete: () => heard.push('end'),
  });
  // This lets the work that can go on now finish. It doesn't guarantee that the request has ended.
  await settle();
  return heard;
}

const list = (params = {}) => ask((callbacks) => app.api.records('read', 'Accounts', {}, params, callbacks));
const read = (id: string) => ask((callbacks) => app.api.records('read', 'Accounts', { id }, {}, callbacks));
/**
 * The names have to match in number and order, since the array inside is compared as a whole.
 * Without names, the page must be empty.
 */
const page = (...names: string[]) =>
  expect.objectContaining({ records: names.map((name) => expect.objectContaining({ name })) });

test('a list comes from the device first, and is read again after the server has updated it', async () => {
  const order_by = 'name:asc';
  // While the device has no records, the list waits for the server.
  expect(await list({ order_by })).toEqual([page('Bakery', 'Paper & Sons'), 'end']);
  expect(changes).toEqual([]);
  await server.act('POST Accounts', { id: 'a3', name: 'Quay' });
  // The server has three records by now, but the answer still shows the two from the device. Quay
  // arrives behind it, which the event below reports, and the next list contains it.
  expect(await list({ order_by })).toEqual([page('Bakery', 'Paper & Sons'), 'end']);
  expect(changes).toMatchObject([{ isCollection: true, module: 'Accounts', serverNextOffset: -1 }]);
  expect(await list({ order_by })).toEqual([page('Bakery', 'Paper & Sons', 'Quay'), 'end']);
  // The third list has brought nothing new from the server, so there is no second event.
  // Otherwise, a screen that reads again after each event would never come to rest.
  expect(changes).toHaveLength(1);

  setOnline(false);
  const showAlert = vi.spyOn(app.alert, 'show');
  // The device can apply $starts by itself, so the list is answered without the server.
  expect(await list({ filter: [{ name: { $starts: 'Bak' } }] })).toEqual([page('Bakery'), 'end']);
  // The user is told once.
  const uid = 'WARN_MOBILE_INTERNET_UNAVAILABLE';
  expect(showAlert).toHaveBeenCalledWith('network_error', expect.objectContaining({ uid }));
  // Only the server can answer these.
  expect(await list({ filter: [{ name: { $unheard: 'Bak' } }] })).toEqual([0, 'end']);
  // The device has accounts, but a caller that skips them gets the failed connection instead of
  // old records.
  expect(await list({ skipOfflineRead: true })).toEqual([0, 'end']);
});

test('while the server refuses everything, the device keeps its records and takes new changes', async () => {
  await read('a1');
  server.isClosed = true;
  const bakery = expect.objectContaining({ name: 'Bakery' });
  // The second read shows that the refusal of the first one has not cost the device its copy.
  expect([await read('a1'), await read('a1')]).toEqual([
    [bakery, 'end'],
    [bakery, 'end'],
  ]);
  const mill = expect.objectContaining({ name: 'Mill' });
  const rename = (callbacks: RequestCallbacks) =>
    app.api.records('update', 'Accounts', { id: 'a1', name: 'Mill' }, {}, callbacks);
  // The caller hears of success with the new name although the server has refused the request. The
  // change waits on the device until exchange() brings it to the server, once that is open again.
  expect(await ask(rename)).toEqual([mill, 'end']);
  server.isClosed = false;
  await phone.exchange();
  expect(server.crm.records.get('Accounts', 'a1').name).toBe('Mill');
});

// Three changes meet a server that holds its answers for 12 seconds. Nothing has been silent
// before the first one, and only an aborted read before the second, so both go on waiting. An
// unanswered read comes before the third, which the device then answers itself.
test('a change waits for the server, but not long if that has been silent before', async () => {
  const rename = (name: string) =>
    ask((callbacks) => app.api.records('update', 'Accounts', { id: 'a1', name }, {}, callbacks));
  await read('a1');
  server.isHolding = true;
  // The await ends although the server holds the request: ask returns its array while that is
  // still empty.
  const first = await rename('Mill');
  await vi.advanceTimersByTimeAsync(12_000);
  await settle();
  expect(first).toEqual([]);
  server.release();
  await settle();
  expect(first).toEqual([expect.objectContaining({ name: 'Mill' }), 'end']);

  server.isHolding = true;
  // The user has left a screen before it was loaded.
  app.api.records('read', 'Accounts', { id: 'a1' }, { skipOfflineRead: true }).abort();
  const patient = await rename('Forge');
  await vi.advanceTimersByTimeAsync(12_000);
  await settle();
  expect(patient).toEqual([]);
  server.release();
  await settle();

  server.isHolding = true;
  // The device answers this read, but its request to the server stays open. That silence is what
  // shortens the wait of the next change, in contrast to the aborted read above.
  await read('a1');
  const second = await rename('Quay');
  await vi.advanceTimersByTimeAsync(12_000);
  await settle();
  expect(second).toEqual([expect.objectContaining({ name: 'Quay' }), 'end']);
  server.release();
  await phone.exchange();
  // The answer came from the device, but the change must still arrive: the server has the last
  // name, and nothing is left waiting.
  expect([server.crm.records.get('Accounts', 'a1').name, await phone.readLog()]).toEqual(['Quay', []]);
});

// The same silence that makes a change of a record turn to the device must not do so with a file,
// which may take long to send.
test('an upload takes the time that it needs, although a record is still being loaded', async () => {
  await read('a1');
  server.isHolding = true;
  await read('a1');
  const fileData = { binary: new Blob(['photo']), name: 'front.jpg', type: 'image/jpeg' };
  const path = { module: 'Accounts', id: 'a1', field: 'picture' };
  const upload = await ask((callbacks) =>
    app.api.file('create', path, { fieldName: 'picture', fileData }, callbacks),
  );
  await vi.advanceTimersByTimeAsync(12_000);
  await settle();
  // Neither an answer nor a waiting change: the upload is still on its way to the server after 12
  // seconds.
  expect([upload, await phone.readLog()]).toEqual([[], []]);
  server.release();
});

test('a full device shows the record as the server has it, or else its own version', async () => {
  const { debug } = app.config.offline;
  // The debug settings belong to the shared app, so they are put back even if an expectation
  // fails. Otherwise, the device would stay full for the tests that follow.
  onTestFinished(() => void Object.assign(debug, { outOfSpace: false }));
  await read('a1');
  debug.outOfSpace = true;
  await server.act('PUT Accounts/a1', { name: 'Mill' });
  // The device can't store the new version, so answering from its copy would show Bakery again and
  // again. The caller gets the record of the server instead.
  expect(await read('a1')).toEqual([expect.objectContaining({ name: 'Mill' }), 'end']);
  server.isReachable = false;
  // The copy from before the device was full is still there, with the old name, and is better than
  // no answer.
  expect(await read('a1')).toEqual([expect.objectContaining({ name: 'Bakery' }), 'end']);
});

// Three records are known in different ways: a3 and c1 were created from this phone, while a2 has
// only been in a list. Only for a2 may the server have values that the phone lacks, and the
// restart shows that this knowledge is stored and not just kept in memory.
test('a new record that the server has just stored is known as a whole, also after a restart', async () => {
  const path = { id: 'a1', link: 'contacts', related: { id: 'c1', last_name: 'Lee' } };
  await ask((callbacks) => app.api.records('create', 'Accounts', { id: 'a3', name: 'Quay' }, {}, callbacks));
  await ask((callbacks) => app.api.relationships('create', 'Accounts', path, {}, callbacks));
  // The list contains a3, too. That must not turn a record that is known as a whole into one that
  // is known in part.
  await list();
  setOnline(false);
  await phone.start();
  const readNews = (module: string, id: string) => app.api.records('read', module, { id }, {}, {}).serverNews;
  const news = [readNews('Accounts', 'a3'), readNews('Contacts', 'c1'), readNews('Accounts', 'a2')];
  expect((await Promise.all(news)).map((each) => each?.part)).toEqual(['answered', 'answered', 'missing']);
});

test.each([true, false])(
  'a deletion without an id fails and creates no record; online: %s',
  async (isOnline) => {
    setOnline(isOnline);
    const path = { id: 'a1', link: 'contacts' };
    const heard = [
      await ask((callbacks) => app.api.records('delete', 'Accounts', {}, {}, callbacks)),
      await ask((callbacks) => app.api.relationships('delete', 'Accounts', path, {}, callbacks)),
    ];
    // Online, the answer is a 404; offline, it is recorded as unknown. In both cases the log must
    // stay empty, or else a deletion that names no record would wait to be sent.
    const failure = [isOnline ? 404 : 'unknown', 'end'];
    expect([heard, await phone.readLog()]).toEqual([[failure, failure], []]);
  },
);

// The expected order follows the last names: Abel comes before Young, although the shown name Ann
// Young would come before Zoe Abel. The phone has opened c2, but knows c1 only from a list that
// asked for the name.
test('people that the device has only in part are sorted together with the others', async () => {
  await server.act('POST Contacts', { id: 'c1', first_name: 'Ann', last_name: 'Young' });
  await server.act('POST Contacts', { id: 'c2', first_name: 'Zoe', last_name: 'Abel' });
  const askPeople = (id?: string, params = {}) =>
    ask((callbacks) => app.api.records('read', 'Contacts', { id }, params, callbacks));
  const order = { order_by: 'name:asc', fields: 'name' };
  await askPeople('c2');
  await askPeople(undefined, order);
  expect(await askPeople(undefined, order)).toEqual([page('Zoe Abel', 'Ann Young'), 'end']);
});

// The device has Bakery and Zoo, but not Paper & Sons between them. If it counted for itself,
// offset 1 would give Zoo and the user would miss a record.
test('a later page waits for the server, since the device may have records from further down', async () => {
  await server.act('POST Accounts', { id: 'a9', name: 'Zoo' });
  await read('a1');
  await read('a9');
  const next = { order_by: 'name:asc', offset: 1, max_num: 1 };
  expect(await list(next)).toEqual([page('Paper & Sons'), 'end']);
  server.isReachable = false;
  // Now the device has all three, so that offset 2 is Zoo in its own order as well. It may answer
  // because the server can't be reached.
  expect(await list({ ...next, offset: 2 })).toEqual([page('Zoo'), 'end']);
});

// A promise can be fulfilled only once, so the caller can't get the device's records first and an
// update later. The device knows only Bakery at the start, and the first load must still bring
// both.
test('a caller that only gets one answer gets the records of the server, or else those of the device', async () => {
  const load = async () => {
    const loading = app.data.createBeanCollection('Accounts').fetchAsync();
    await settle();
    return (await loading).pluck('name').sort();
  };
  await read('a1');
  expect(await load()).toEqual(['Bakery', 'Paper & Sons']);
  await server.act('POST Accounts', { id: 'a3', name: 'Quay' });
  server.isReachable = false;
  // Quay exists on the server by now, but the device has not heard of it and answers with what it
  // has.
  expect(await load()).toEqual(['Bakery', 'Paper & Sons']);
  server.isReachable = true;
  expect(await load()).toEqual(['Bakery', 'Paper & Sons', 'Quay']);
});

// The device has Bakery and Paper & Sons from the first list, and a new Mill that waits. On the
// server, Bakery is gone and Atelier is new. The result takes both from the server and adds Mill
// in its place by name, so the page has three records although max_num is 2.
test('the server decides what a list contains, except for waiting changes', async () => {
  const order = { order_by: 'name:asc', max_num: 2 };
  await list(order);
  setOnline(false);
  const values = { id: 'new', name: 'Mill' };
  await ask((callbacks) => app.api.records('create', 'Accounts', values, {}, callbacks));
  setOnline(true);
  await server.act('DELETE Accounts/a1');
  await server.act('POST Accounts', { id: 'a0', name: 'Atelier' });
  // ask returns only what the callbacks hear, and the first answer comes from the device. The page
  // of the server is in serverNews, for which the handle is needed.
  let request: RequestHandle | undefined;
  await ask((callbacks) => {
    request = app.api.records('read', 'Accounts', {}, order, callbacks);
    return request;
  });
  expect(await request?.serverNews).toMatchObject({
    part: 'answered',
    page: page('Atelier', 'Mill', 'Paper & Sons'),
  });
});

// The star is the only request here that concerns a1 alone, and Bakery is the one record expected.
// Mill, which exists only on the device, must not be mixed into the answer.
test('an older server alone decides which records were viewed last, also while a change waits', async () => {
  await ask((callbacks) => app.api.favorite('Accounts', 'a1', true, callbacks));
  setOnline(false);
  const values = { id: 'new', name: 'Mill' };
  await ask((callbacks) => app.api.records('create', 'Accounts', values, {}, callbacks));
  setOnline(true);
  // The older version is returned for one call only; after that, getServerInfo works as usual.
  vi.spyOn(app.metadata, 'getServerInfo').mockReturnValueOnce({ version: '9.3.0' });
  const answer = await ask((callbacks) => app.api.records('read', 'Recents', {}, {}, callbacks));
  expect(answer).toEqual([page('Bakery'), 'end']);
});

test('the recently viewed records take one request, also after some were viewed without a network', async () => {
  await list();
  setOnline(false);
  const view = (id: string) =>
    ask((callbacks) => app.api.records('read', 'Accounts', { id }, { viewed: 1 }, callbacks));
  await view('a2');
  await view('a1');
  setOnline(true);
  // This copies the number as it is now, so the later difference counts just the requests of the
  // first askRecents. The two views from the time without a network must not cost requests of
  // their own.
  const { requests } = server;
  const askRecents = () => ask((callbacks) => app.api.records('read', 'Recents', {}, {}, callbacks));
  await askRecents();
  expect(server.requests - requests).toBe(1);
  await server.act('DELETE Accounts/a1');
  await phone.exchange();
  // Bakery was viewed last, but a deleted record drops out of the list after the exchange.
  expect(await askRecents()).toEqual([page('Paper & Sons'), 'end']);
});

// Each list raises the event twice: first for the part of the device, where server is undefined,
// then with the outcome at the server. Two lists therefore give four entries.
test('the callback of a list says whether the server could not be reached', async () => {
  const reads: unknown[] = [];
  app.events.on('offline:collection:read', ({ server: part }) => reads.push(part));
  server.isReachable = false;
  // Only the server is out of reach here, while the app still has a network. The empty device
  // answers with an empty page and not with an error, so the event is what tells the two apart.
  expect(await list()).toEqual([page(), 'end']);
  server.isReachable = true;
  await list();
  expect(reads).toEqual([undefined, 'failed', undefined, 'answered']);
});

// The held answers were asked for before the change and carry the name Bakery. If they were stored
// when they arrive, they would replace Mill, which the server has accepted in the meantime.
test('late answers do not undo a newer change of the record', async () => {
  await list();
  server.isHolding = true;
  await Promise.all([list(), read('a1')]);
  // New requests pass again, so the update is answered at once, while the two older ones stay held
  // until release().
  server.isHolding = false;
  const values = { id: 'a1', name: 'Mill', phone_office: '' };
  await ask((callbacks) => app.api.records('update', 'Accounts', values, {}, callbacks));
  server.release();
  await settle();
  setOnline(false);
  expect(await read('a1')).toEqual([expect.objectContaining({ name: 'Mill' }), 'end']);
});

// The screen has been shown Bakery. Before its own answer arrives, another one stores Mill, so a
// comparison with the stored copy alone would find nothing new. The event has to depend on what
// this read has shown.
test('screens hear of a new version also if another answer has brought it before their own', async () => {
  await read('a1');
  await server.act('PUT Accounts/a1', { name: 'Mill' });
  server.isHolding = true;
  await read('a1');
  // The clone keeps the phone's copy and the server's record from being the same object, so that a
  // change of one can't show up in the other.
  const records = [structuredClone(server.crm.records.get('Accounts', 'a1'))];
  await phone.layers.storage.copies.saveRecords({ module: 'Accounts', records, isWhole: true });
  server.release();
  await settle();
  expect(changes).toMatchObject([{ action: 'update', id: 'a1' }]);
  expect(await read('a1')).toMatchObject([{ name: 'Mill' }, 'end']);
  // This read has already shown Mill, so its answer from the server is no news.
  expect(changes).toHaveLength(1);
});

test('a record that the server has deleted is removed, and a record that is missing everywhere is reported', async () => {
  await list();
  await server.act('DELETE Accounts/a1');
  // The device still answers with its copy, and the server's 404 arrives behind it. The event
  // tells the screen, and the copy is removed, so the next reads fail with 404, online as well as
  // offline.
  expect(await read('a1')).toEqual([expect.objectContaining({ name: 'Bakery' }), 'end']);
  expect(changes).toContainEqual({
    action: 'delete',
    module: 'Accounts',
    id: 'a1',
    status: 404,
    data: { id: 'a1' },
  });
  expect(await read('a1')).toEqual([404, 'end']);
  setOnline(false);
  expect(await read('a1')).toEqual([404, 'end']);
});

test('without a connection, a record stays closed from the moment on when the user may no longer open it', async () => {
  await read('a1');
  await read('a2');
  setOnline(false);
  // The user is shared between tests, and a right that stays withdrawn would close the accounts of
  // the next ones.
  onTestFinished(() => void app.user.set({ acl: {} }));
  const bakery = [expect.objectContaining({ name: 'Bakery' }), 'end'];
  expect(await read('a1')).toEqual(bakery);
  app.user.set({ acl: { Accounts: { view: 'no' } } });
  expect(await read('a1')).toEqual([403, 'end']);
  // The rights of a single record come first.
  const own = { id: 'a2', name: 'Paper & Sons', _acl: { view: 'yes' } };
  await phone.layers.storage.copies.saveRecords({ module: 'Accounts', records: [own] });
  expect(await read('a2')).toEqual([expect.objectContaining({ name: 'Paper & Sons' }), 'end']);
  setOnline(true);
  // With a connection, the server decides, and it still hands out the record. The right stored on
  // the device counts only while the server can't be asked.
  expect(await read('a1')).toEqual(bakery);
});

// The copy has the name as one text, but neither a first nor a last name, so a form couldn't edit
// it. Without a connection, it counts as missing instead of opening with gaps.
test('a record with only a name waits for the server; a record that was opened can be edited offline', async () => {
  const person = { id: 'c1', first_name: 'Ann', last_name: 'Lee' };
  await server.act('POST Contacts', person);
  await phone.layers.storage.copies.saveRecords({
    module: 'Contacts',
    records: [{ id: 'c1', name: 'Ann Lee' }],
  });
  const open = () =>
    ask((callbacks) => app.api.records('read', 'Contacts', { id: 'c1' }, { fields: 'name' }, callbacks));
  setOnline(false);
  expect(await open()).toEqual([404, 'end']);
  setOnline(true);
  // The request names only the field name, and yet the answer has first_name and last_name. Such
  // extra fields are what makes the record usable in the offline read that follows.
  expect(await open()).toEqual([expect.objectContaining(person), 'end']);
  setOnline(false);
  expect(await open()).toEqual([expect.objectContaining(person), 'end']);
});

test('a value that the device lacks is requested from the server, or missing from the answer', async () => {
  const values = { website: 'quay.example', annual_revenue: 5 };
  await server.act('POST Accounts', { id: 'a3', name: 'Quay', ...values });
  // The server may send null for an empty value.
  await phone.layers.storage.copies.saveRecords({
    module: 'Accounts',
    records: [{ id: 'a3', name: 'Quay', industry: null }],
  });
  const parameters = { fields: 'website', isServerFirst: true };
  const readWebsite = () =>
    ask((callbacks) => app.api.records('read', 'Accounts', { id: 'a3' }, parameters, callbacks));
  setOnline(false);
  const [stored] = await readWebsite();
  // The two fields differ: industry was received as null and is shown as empty, while website was
  // never received and is left out. If website were empty here, a form could save that over the
  // real value.
  expect(stored).toMatchObject({ industry: '' });
  expect(stored).not.toHaveProperty('website');
  setOnline(true);
  expect(await readWebsite()).toEqual([expect.objectContaining({ website: 'quay.example' }), 'end']);
  setOnline(false);
  // The amounts belong to the currency, which the user can change.
  expect(await readWebsite()).toEqual([expect.objectContaining(values), 'end']);
});

// The device gets a3 and a4 with just a name. Opening a4 completes it, but asking for one field of
// a3 doesn't, so a3 is still missing values. The record a5 was created here without a connection,
// so the server can't know more about it.
test('a read says whether the server may have more values than the phone', async () => {
  const records = ['a3', 'a4'].map((id) => ({ id, name: 'Quay', date_modified: '2026-01-01T00:00:00Z' }));
  await phone.layers.storage.copies.saveRecords({ module: 'Accounts', records });
  for (const id of ['a3', 'a4']) await server.act('POST Accounts', { id, name: 'Quay' });
  await read('a4');
  // A form that refers to the record needs one of its values.
  await ask((callbacks) =>
    app.api.records('read', 'Accounts', { id: 'a3' }, { fields: 'website' }, callbacks),
  );
  setOnline(false);
  await ask((callbacks) => app.api.records('create', 'Accounts', { id: 'a5', name: 'Mill' }, {}, callbacks));
  const parts = ['a3', 'a4', 'a5'].map((id) => app.api.records('read', 'Accounts', { id }, {}).serverNews);
  expect(await Promise.all(parts)).toEqual([{ part: 'missing' }, { part: 'answered' }, { part: 'answered' }]);
});

test('a contact keeps its first account when it is linked to another one', async () => {
  await server.act('POST Accounts/a1/link/contacts', { id: 'c1', last_name: 'Lee' });
  const listContacts = (id: string) =>
    ask((callbacks) => app.api.relationships('read', 'Accounts', { id, link: 'contacts' }, {}, callbacks));
  // The phone has to know the first link before the second one is made. Otherwise, the offline
  // list of a1 could not show whether the new link has replaced it.
  await listContacts('a1');
  const pair = { id: 'a2', link: 'contacts', relatedId: 'c1' };
  await ask((callbacks) => app.api.relationships('create', 'Accounts', pair, {}, callbacks));
  setOnline(false);
  expect([await listContacts('a1'), await listContacts('a2')]).toEqual([
    [page('Lee'), 'end'],
    [page('Lee'), 'end'],
  ]);
});

// The second case removes three people from the phone after they may have been shown, so the
// number of people on show no longer tells how far the phone's own list has to be continued.
test.each([
  ['all of them', []],
  ['not all that are on show', ['Cole', 'Öberg', 'Ōno']],
])(
  'a list of people continues without a network, and shows everybody once, if the phone has %s',
  async (_what, missing) => {
    const names = ['Öberg', 'Olsen', 'Zander', 'Łuk', 'Ёлкина', 'Яшин', 'Ōno', 'Cole', 'Čović'];
    for (const [index, last_name] of names.entries()) {
      await server.act('POST Contacts', { id: `c${index}`, last_name });
    }
    // Pages of three make the nine people take three pages.
    app.config.maxQueryResult = 3;
    const people = new OfflineBeanCollection();
    Object.assign(people, { module: 'Contacts', model: app.data.getBeanClass('Contacts') });
    people.orderBy = { field: 'name', direction: 'asc' };
    const load = async (start: () => unknown) => {
      start();
      await settle();
      // People are named by their ids, c0 for Öberg up to c8 for Čović, and not by their current
      // last name. So the expected order stays valid after one of them is renamed below.
      return people.map(({ id }) => names[Number(id?.slice(1))]);
    };
    const loadNext = () => load(() => people.paginate({ add: true, overlap: true }));
    // The phone has no contacts yet, so this is the order of the server. It serves as the
    // reference for each later comparison, which spares the test its own rules for sorting accents
    // and other alphabets.
    const sorted = await load(() => people.fetch({ limit: 20 }));
    await load(() => people.fetch({ limit: undefined }));
    expect(await loadNext()).toEqual(sorted.slice(0, 6));
    const { copies } = phone.layers.storage;
    await copies.remove(
      'Contacts',
      missing.map((name) => `c${names.indexOf(name)}`),
    );

    setOnline(false);
    // The last one on show moves to the end of the list.
    await phone.layers.storage.changes.update('Contacts', { id: String(people.last()?.id), last_name: 'Яя' });
    await loadNext();
    // An equal list means that nobody is missing or shown twice. The renamed person keeps the
    // place on show, although the phone now sorts this record to the end.
    expect(await loadNext()).toEqual(sorted);

    // The server sorts the results of a search by how well they match.
    setOnline(true);
    await load(() => people.fetch({ limit: 20 }));
    await load(() => people.fetch({ limit: 1, query: 'o' }));
    for (const _page of [2, 3]) await load(() => people.paginate({ add: true, limit: 1 }));
    // Three results are on show, and Cole is not among them. So Cole has to come from the phone in
    // the next step, as a match that the server has not delivered yet.
    expect(people.map(({ id }) => id)).not.toContain(`c${names.indexOf('Cole')}`);
    setOnline(false);
    // Five of the nine names contain an o, with or without an accent. Both sides are sorted
    // because only the set of people counts here, not their rank.
    expect((await loadNext()).sort()).toEqual(['Cole', 'Olsen', 'Čović', 'Ōno', 'Öberg'].sort());
  },
);

// The three searches use a wildcard, the beginnings of words and an accent, and lead to the same
// text. The whole word Paper is marked, not just the typed letters, and the & of the name is
// escaped, since the text is shown as markup.
test.each(['pa*r', 'pap sons', 'Pâper'])(
  'a search for %s marks the matches, and escapes all other markup',
  async (q) => {
    await list();
    setOnline(false);
    const [answer] = await ask((callbacks) => app.api.search({ q, module_list: 'Accounts' }, callbacks));
    const highlighted = { name: { text: '<strong>Paper</strong> &amp; Sons' } };
    expect(answer).toMatchObject({ records: [{ id: 'a2', _search: { highlighted } }] });
  },
);

// The phone knows the accounts from a list of names, while the phone number of a2 is on the
// server. For 12, the phone finds a3 by its name, and the server adds a2; for 030, only the server
// finds something. In both cases a2 must show the waiting industry, Food.
test('search results include records with waiting changes that only the server finds, unless these changes decide', async () => {
  await server.act('PUT Accounts/a2', { phone_office: '030 12' });
  await server.act('POST Accounts', { id: 'a3', name: 'Mill 12' });
  await list({ fields: 'name' });
  const companies = new OfflineBeanCollection();
  Object.assign(companies, { module: 'Accounts', model: app.data.getBeanClass('Accounts') });
  const search = async (query: string) => {
    companies.fetch({ query });
    await settle();
    return companies.map((company) => [company.id, company.get('industry')]);
  };
  const { changes: own } = phone.layers.storage;
  // The change goes straight into the storage and not through app.api, so it waits although there
  // is a connection.
  await own.update('Accounts', { id: 'a2', industry: 'Food' });
  // The phone has found another record, or none.
  expect(await search('12')).toEqual([
    ['a3', expect.anything()],
    ['a2', 'Food'],
  ]);
  expect(await search('030')).toEqual([['a2', 'Food']]);
  await own.update('Accounts', { id: 'a2', phone_office: '040' });
  // The server still finds a2 by its old number, but the waiting change has replaced that with
  // 040. The user's own value decides, so the record is left out.
  expect(await search('030')).toEqual([]);
});

test('a write that the server has accepted is reported as saved, even if the device fails to store it', async () => {
  phone.setFull(true);
  const values = { id: 'a3', name: 'x'.repeat(100_000) };
  const create = () => ask((callbacks) => app.api.records('create', 'Accounts', values, {}, callbacks));
  // The server has the record, so an error would make the user enter it a second time. Without a
  // connection, the device would be the only place for it, and the same request has to fail.
  expect(await create()).toEqual([expect.objectContaining({ id: 'a3' }), 'end']);
  setOnline(false);
  expect(await create()).toEqual([OfflineError.OutOfSpaceError.code, 'end']);
});

test('what was reported as saved is on the device, even if the app ends at that moment', async () => {
  await read('a1');
  // The app ends inside the success callback. Whatever is stored only after this call is lost, so
  // the change has to be on the device before the caller hears of it.
  const end = { success: () => Object.assign(phone, { isDead: true }) };
  const path = { id: 'a1', link: 'contacts', related: { id: 'c1', last_name: 'Young' } };
  for (const save of [
    () => app.api.records('update', 'Accounts', { id: 'a1', name: 'Mill' }, {}, end),
    () => app.api.relationships('create', 'Accounts', path, {}, end),
  ]) {
    save();
    await settle();
    // The phone starts again after each save, so the second one runs on what the first one has
    // left in the storage.
    await phone.start();
  }
  setOnline(false);
  expect(await read('a1')).toEqual([expect.objectContaining({ name: 'Mill' }), 'end']);
  const listContacts = (callbacks: RequestCallbacks) =>
    app.api.relationships('read', 'Accounts', { id: 'a1', link: 'contacts' }, {}, callbacks);
  expect(await ask(listContacts)).toMatchObject([{ records: [{ last_name: 'Young' }] }, 'end']);
});

test.each(['create', 'update'] as const)(
  'if the answer is lost when a note is saved (%s), its new file is attached once',
  async (method) => {
    if (method === 'update') {
      await ask((callbacks) =>
        app.api.records('create', 'Notes', { id: 'n1', name: 'Plans' }, {}, callbacks),
      );
    }
    const place = { module: 'Notes', id: 'temp', field: 'filename' };
    const upload = { fieldName: 'filename', fileData: { name: 'a.txt', binary: new Blob(['a']) } };
    // The file is uploaded before it belongs to a note, under the id temp. The answer contains the
    // id that the note then refers to as filename_guid.
    const [answer] = await ask((callbacks) => app.api.file('create', place, upload, callbacks));
    const { id: filename_guid } = membersOf(membersOf(answer).record);
    const values = { id: 'n1', name: 'Plans', attachments: { create: [{ name: 'a.txt', filename_guid }] } };
    // The server carries out the next request, but its answer gets lost. The phone can't tell this
    // from a request that never arrived and has to send the change again, which must not attach
    // the file twice. It is set after the upload, so that it hits the save.
    server.fault = { in: 0, fault: { cut: 'after' } };
    await ask((callbacks) => app.api.records(method, 'Notes', values, {}, callbacks));
    vi.setSystemTime(Date.now() + 60_000);
    await phone.layers.syncManager.sync();
    await settle();
    expect(await phone.readLog()).toEqual([]);
    // Arrays must have the same length in toMatchObject, so a second attachment would fail here.
    expect(await server.act('GET Notes/n1/link/attachments')).toMatchObject({ records: [{ name: 'a.txt' }] });
  },
);

test('a refused change that waits for the user does not hold up later ones', async () => {
  const rename = (id: string, name: string) =>
    ask((callbacks) => app.api.records('update', 'Accounts', { id, name }, {}, callbacks));
  // Takes away the right to edit directly in the server's data. The phone doesn't hear of it and
  // learns it only from the refusal.
  const lock = (id: string) =>
    Object.assign(server.crm.records.get('Accounts', id), { _acl: { edit: 'no' } });
  setOnline(false);
  await rename('a1', 'Mill');
  lock('a1');
  setOnline(true);
  await phone.layers.syncManager.sync();
  await settle();
  for (const name of ['Quay', 'Forge']) {
    expect(await rename('a2', name)).toEqual([expect.objectContaining({ name }), 'end']);
    expect(server.crm.records.get('Accounts', 'a2')).toMatchObject({ name });
  }
  lock('a2');
  // The server answers at once, so the refusal goes to the caller, and the change is not kept. The
  // empty log at the end confirms that.
  expect(await rename('a2', 'Lock')).toEqual([403, 'end']);
  // A change of the same record follows the refused one, without a pause.
  server.crm.records.get('Accounts', 'a1')._acl = {};
  // The older change, Mill, still waits from its refusal. Now that the right is back, it no longer
  // stands in the way of Mills, and the log is empty afterwards.
  expect(await rename('a1', 'Mills')).toEqual([expect.objectContaining({ name: 'Mills' }), 'end']);
  expect(server.crm.records.get('Accounts', 'a1')).toMatchObject({ name: 'Mills' });
  expect(changes).toContainEqual(expect.objectContaining({ action: 'update', id: 'a1' }));
  expect(await phone.readLog()).toEqual([]);
});

test.each(['waits', 'was refused'])(
  'the rest of a record that only a list has shown comes from the server, although a change of it %s',
  async (what) => {
    const later = { currency_id: 'gbp', annual_revenue: 600 };
    await server.act('PUT Accounts/a1', { description: 'theirs', annual_revenue: 700 });
    await list({ fields: 'name,annual_revenue' });
    setOnline(false);
    const values = { id: 'a1', name: 'Own' };
    await ask((callbacks) => app.api.records('update', 'Accounts', values, {}, callbacks));
    setOnline(true);
    // Only the sync in the next line can meet this refusal. In the other case it is taken back
    // unused, and the change just waits.
    server.fault = { in: 0, fault: { status: 422 } };
    if (what === 'was refused') await phone.layers.push.syncNow();
    server.fault = undefined;
    await server.act('PUT Accounts/a1', later);
    // The name comes from the user, the description from the first change on the server, and the
    // amount is 600 from the last one, not the 700 that the list has shown.
    const expected = { ...values, ...later, description: 'theirs' };
    const { requests } = server;
    // The device answers first, and tells the screen when it knows more.
    expect(await read('a1')).toEqual([expect.objectContaining({ ...values, description: null }), 'end']);
    expect(changes).toContainEqual(expect.objectContaining({ action: 'update', id: 'a1' }));
    expect(await read('a1')).toEqual([expect.objectContaining(expected), 'end']);
    // Colleagues can go on with the record while a refused change waits for the user.
    expect(server.requests - requests).toBe(what === 'waits' ? 1 : 2);
    await phone.layers.storage.log.tryAgain({ module: 'Accounts', id: 'a1' });
    await phone.layers.push.syncNow();
    expect(await phone.readLog()).toEqual([]);
    expect(server.crm.records.get('Accounts', 'a1')).toMatchObject(expected);
  },
);

/**
 * The table below is built when the tests are defined, before a server or phone exists. As
 * functions, the requests are sent only inside a test. Some tests have a rename of their own that
 * hides this one.
 */
const rename: Change = (callbacks) =>
  app.api.records('update', 'Accounts', { id: 'a1', name: 'Own' }, {}, callbacks);
const star: Change = (callbacks) => app.api.favorite('Accounts', 'a1', true, callbacks);

// In the first and third case, the two sides have changed different fields, so a new attempt
// succeeds. In the second, both have changed the name, so the change stays in the log, and the
// server keeps Theirs.
test.each<[what: string, change: Change, own: Attributes, theirs: Attributes, isSent: boolean]>([
  ['name', rename, { name: 'Own' }, { description: 'theirs' }, true],
  [
    'name, which they have changed, too,',
    rename,
    { name: 'Own' },
    { name: 'Theirs', description: 'x' },
    false,
  ],
  ['star', star, { my_favorite: 1 }, { name: 'Theirs' }, true],
])(
  'what colleagues change is shown although the server has refused a new %s',
  async (...[_what, change, own, theirs, isSent]) => {
    await read('a1');
    setOnline(false);
    await ask(change);
    setOnline(true);
    server.fault = { in: 0, fault: { status: 403 } };
    await phone.layers.push.syncNow().catch(() => {});
    server.fault = undefined;
    await server.act('PUT Accounts/a1', theirs);
    await read('a1');
    const news = changes.length;
    // The user's own values lie over those of the colleagues. With a name on both sides, this
    // gives Own together with the description x.
    expect(await read('a1')).toEqual([expect.objectContaining({ ...theirs, ...own }), 'end']);
    expect(await phone.readLog()).toHaveLength(1);
    // The read before has already brought the colleague's change, so a further read must not
    // report it again, although the refused change makes the shown record differ from the
    // server's.
    if (isSent) expect(changes).toHaveLength(news);
    await phone.layers.storage.log.tryAgain({ module: 'Accounts', id: 'a1' });
    await phone.layers.push.syncNow();
    expect(await phone.readLog()).toHaveLength(isSent ? 0 : 1);
    expect(server.crm.records.get('Accounts', 'a1')).toMatchObject(theirs);
  },
);

test('a person whose last name the server has refused gets the first name that a colleague enters, in lists, too', async () => {
  await server.act('POST Contacts', { id: 'c1', first_name: 'Ann', last_name: 'Lee' });
  const open = () => ask((callbacks) => app.api.records('read', 'Contacts', { id: 'c1' }, {}, callbacks));
  await open();
  setOnline(false);
  await ask((callbacks) =>
    app.api.records('update', 'Contacts', { id: 'c1', last_name: 'Li' }, {}, callbacks),
  );
  setOnline(true);
  server.fault = { in: 0, fault: { status: 403 } };
  await phone.layers.push.syncNow().catch(() => {});
  server.fault = undefined;
  await server.act('PUT Contacts/c1', { first_name: 'Anna' });
  await open();
  const { records, log } = phone.layers.storage;
  // The full name is put together from both sides: Anna from the colleague and Li from the refused
  // change. It has to be stored like that, since lists show the name and not its parts.
  expect(await records.read('Contacts', 'c1')).toMatchObject({ name: 'Anna Li', full_name: 'Anna Li' });
  const [row] = await log.list();
  await phone.layers.push.undo(row?._tx_uid ?? '');
  // Without the user's change, the last name falls back to Lee, but Anna stays. Undoing must not
  // bring back the record as it was before the colleague's change.
  expect(await records.read('Contacts', 'c1')).toMatchObject({ name: 'Anna Lee', full_name: 'Anna Lee' });
});

// The amount of the deal depends on its line item, whose likely_case goes from 100 to 300 in a
// change that the server has refused. The answer combines that 300 with the next step that exists
// only on the server.
test('a deal is read with the refused change of its line item, also if the server is asked first', async () => {
  const sale = { currency_id: '-99', date_closed: '2026-06-01', sales_stage: 'Prospecting' };
  const item = { ...sale, id: 'i1', name: 'Tray', likely_case: 100 };
  await server.act('POST Opportunities', { ...sale, id: 'o1', name: 'Oven', account_id: 'a1' });
  await server.act('POST Opportunities/o1/link/revenuelineitems', item);
  const readDeal = () =>
    ask((callbacks) =>
      app.api.records('read', 'Opportunities', { id: 'o1' }, { isServerFirst: true }, callbacks),
    );
  await readDeal();
  await ask((callbacks) => app.api.records('read', 'RevenueLineItems', { id: 'i1' }, {}, callbacks));
  setOnline(false);
  const values = { id: 'i1', likely_case: 300 };
  await ask((callbacks) => app.api.records('update', 'RevenueLineItems', values, {}, callbacks));
  setOnline(true);
  server.fault = { in: 0, fault: { status: 422 } };
  await phone.layers.push.syncNow();
  await server.act('PUT Opportunities/o1', { next_step: 'Call' });
  expect(await readDeal()).toEqual([expect.objectContaining({ amount: 300, next_step: 'Call' }), 'end']);
});

test('a line item that the phone gets to know has the stage that its deal waits to give it', async () => {
  const sale = { currency_id: '-99', date_closed: '2026-06-01', sales_stage: 'Prospecting' };
  await server.act('POST Opportunities', { ...sale, id: 'o1', name: 'Oven', account_id: 'a1' });
  await server.act('POST Opportunities/o1/link/revenuelineitems', {
    ...sale,
    id: 'i1',
    name: 'Tray',
    likely_case: 9,
  });
  // Only the deal is read, so the phone doesn't know the line item when the new stage is saved. It
  // has to remember the stage for items that it meets later.
  await ask((callbacks) => app.api.records('read', 'Opportunities', { id: 'o1' }, {}, callbacks));
  setOnline(false);
  const values = { id: 'o1', sales_stage: 'Closed Won', sales_stage_cascade: 'Closed Won' };
  await ask((callbacks) => app.api.records('update', 'Opportunities', values, {}, callbacks));
  setOnline(true);
  const won = [expect.objectContaining({ name: 'Tray', sales_stage: 'Closed Won' }), 'end'];
  const readItem = () =>
    ask((callbacks) => app.api.records('read', 'RevenueLineItems', { id: 'i1' }, {}, callbacks));
  // The server still has the item as Prospecting. The first read brings it to the phone and the
  // second finds it there, and both must show the stage that waits with the deal.
  expect([await readItem(), await readItem()]).toEqual([won, won]);
  await phone.layers.push.syncNow();
  expect([await phone.readLog(), await readItem()]).toEqual([[], won]);
});

test('a refused change does not hide the files on the server, and a waiting file comes first', async () => {
  await server.act('POST Notes', { id: 'n1', name: 'Plans' });
  const form = new FormData();
  form.append('filename', new File(['plan'], 'plan.pdf'));
  await server.act('POST Notes/n1/file/filename', form);
  const path = { module: 'Notes', id: 'n1' };
  const readFiles = () => ask((callbacks) => app.api.file('read', path, undefined, callbacks));
  await ask((callbacks) => app.api.records('read', 'Notes', { id: 'n1' }, {}, callbacks));
  setOnline(false);
  await ask((callbacks) => app.api.records('update', 'Notes', { id: 'n1', name: 'Own' }, {}, callbacks));
  setOnline(true);
  server.fault = { in: 0, fault: { status: 422 } };
  await phone.layers.push.syncNow();
  server.fault = undefined;
  // A refused change of the name says nothing about files, so the list still comes from the
  // server.
  expect(await readFiles()).toMatchObject([{ filename: { name: 'plan.pdf' } }, 'end']);
  // Without an answer, nobody knows whether there are files.
  server.fault = { in: 0, fault: { status: 500 } };
  expect(await readFiles()).toEqual([500, 'end']);
  server.fault = undefined;
  await phone.layers.storage.files.save(
    { ...path, field: 'filename' },
    { name: 'own.pdf', binary: new Blob(['own']) },
  );
  expect(await readFiles()).toMatchObject([{ filename: { name: 'own.pdf' } }, 'end']);
  await phone.layers.storage.files.delete({ ...path, field: 'filename' });
  // The server still has plan.pdf, but the deletion on the phone waits and hides it. The answer
  // must not fall back to the server's file for this field.
  expect(await readFiles()).toEqual([expect.not.objectContaining({ filename: expect.anything() }), 'end']);
});

test.each(['of a new note', 'of a changed note'])(
  'the files %s that the server has refused stay in its list, also when they are opened',
  async (which) => {
    // The note needs these helpers to list its documents. String leaves the file names as they
    // are.
    Object.assign(app, { tarvo: { utils: { isOnline, fileUtils, sanitizeFileName: String } } });
    const isNew = which === 'of a new note';
    if (!isNew) await server.act('POST Notes', { id: 'n1', name: 'Plans' });
    const note = app.data.createBean('Notes', { id: 'n1' });
    if (!isNew) await note.fetchAsync();
    setOnline(false);
    const place = { module: 'Notes', id: 'temp', field: 'filename' };
    const upload = { fieldName: 'filename', fileData: { name: 'a.txt', binary: new Blob(['a']) } };
    const [answer] = await ask((callbacks) => app.api.file('create', place, upload, callbacks));
    const { id: filename_guid } = membersOf(membersOf(answer).record);
    const file = { _link: 'attachments', name: 'a.txt', filename_guid };
    const values = { id: 'n1', name: 'Own', attachments: { create: [file] } };
    const method = isNew ? 'create' : 'update';
    await ask((callbacks) => app.api.records(method, 'Notes', values, {}, callbacks));
    setOnline(true);
    server.fault = { in: 0, fault: { status: 422 } };
    await phone.layers.push.syncNow();
    server.fault = undefined;
    await note.fetchAsync();
    // After the refusal, the server knows nothing of the file, and in the case of a new note not
    // even the note. The document can only come from the change that is kept on the phone.
    expect(await note.getDocuments()).toMatchObject([{ 'a.txt': { filename: 'a.txt' } }]);
    expect(note.get('name')).toBe('Own');
    expect(note.getRecords('attachment_list')).toHaveLength(1);
  },
);

test('a new record that the server has refused is not gone, nor are its related records', async () => {
  setOnline(false);
  await ask((callbacks) => app.api.records('create', 'Accounts', { id: 'a3', name: 'Quay' }, {}, callbacks));
  setOnline(true);
  server.fault = { in: 0, fault: { status: 422 } };
  await phone.layers.push.syncNow();
  server.fault = undefined;
  // Saving the record may have been reported, too. From here on, only what the two reads cause is
  // counted, and neither may report a deletion.
  changes = [];
  const readThere = (callbacks: RequestCallbacks) =>
    app.api.records('read', 'Accounts', { id: 'a3' }, { skipOfflineRead: true }, callbacks);
  // Even a caller that wants the server's record gets the one from the phone. The server has never
  // stored a3, and its 404 would look like a deletion.
  expect(await ask(readThere)).toEqual([expect.objectContaining({ name: 'Quay' }), 'end']);
  const place = { id: 'a3', link: 'contacts' };
  const request = app.api.relationships('read', 'Accounts', place, {}, {});
  await settle();
  expect(await request.serverNews).toEqual({ part: 'not asked' });
  expect(changes).toEqual([]);
});

// The account is not on the phone when it is opened, so the view has to be noted together with the
// copy that the answer brings.
test('a record counts as viewed from its first opening on', async () => {
  const open = (id: string) =>
    ask((callbacks) => app.api.records('read', 'Accounts', { id }, { viewed: 1 }, callbacks));
  await open('a1');
  const recents = await phone.layers.storage.records.readRecents(['Accounts'], 9);
  expect(recents.map(({ id }) => id)).toEqual(['a1']);
});

test('an answer that marks a record as deleted removes its copy', async () => {
  await list();
  const { copies, records } = phone.layers.storage;
  const names = async () => (await records.list('Accounts', {})).map(({ name }) => name);
  const deleted = { id: 'a2', deleted: true };
  // One answer both changes a record and deletes another. The second entry has no values except
  // its id and the mark, and it must remove the copy instead of updating it.
  await copies.saveRecords({ module: 'Accounts', records: [{ id: 'a1', name: 'Mill' }, deleted] });
  expect(await names()).toEqual(['Mill']);
});

test('without a connection, a change meets what a colleague has entered since the user opened the record', async () => {
  const path = { id: 'a1', link: 'contacts', relatedId: 'c1' };
  await server.act('POST Accounts/a1/link/contacts', { id: 'c1', last_name: 'Lee' });
  // This is the version that the user has on the screen, without a title. The colleague's Baker
  // reaches the phone only with the list below, so the stored copy is newer than what the user has
  // seen.
  const [seen] = await ask((callbacks) => app.api.records('read', 'Contacts', { id: 'c1' }, {}, callbacks));
  await server.act('PUT Contacts/c1', { title: 'Baker' });
  await ask((callbacks) => app.api.records('read', 'Contacts', {}, {}, callbacks));
  setOnline(false);
  const change = (values: object) => {
    const [related, options] = [{ ...values, id: 'c1' }, { seen: membersOf(seen) }];
    return Promise.all([
      ask((callbacks) => app.api.records('update', 'Contacts', related, {}, callbacks, options)),
      ask((callbacks) =>
        app.api.relationships('update', 'Accounts', { ...path, related }, {}, callbacks, options),
      ),
    ]);
  };
  const refused = [409, 'end'];
  // The user saw no title, and the copy says Baker, so Chef would overwrite something unseen. Both
  // ways of saving are refused with 409, and nothing is left to be sent later.
  expect([await change({ title: 'Chef' }), await phone.readLog()]).toEqual([[refused, refused], []]);
  const kept = expect.objectContaining({ title: 'Baker', department: 'Kitchen' });
  // The colleague hasn't touched the department, so this change is accepted, and Baker stays.
  expect((await change({ department: 'Kitchen' }))[0]).toEqual([kept, 'end']);
});

test('a request that must not wait is sent before the waiting changes, or fails', async () => {
  const create = (id: string, options = {}) =>
    ask((callbacks) => app.api.records('create', 'Accounts', { id, name: id }, {}, callbacks, options));
  setOnline(false);
  await create('a3');
  expect(await create('a4', { neverWaits: true })).toEqual([0, 'end']);
  setOnline(true);
  expect(await create('a5', { neverWaits: true })).toEqual([expect.objectContaining({ id: 'a5' }), 'end']);
  // Only a3 is in the log: a4 failed without being kept, and a5 reached the server ahead of a3,
  // which still waits.
  expect((await phone.readLog()).map((row) => row._tx_bean_id)).toEqual(['a3']);
});

// The first and the last of three daily events are tried, since the user may delete the series
// from any event in the list.
test.each([0, 2])('a new series stays deleted if the answer to it was lost, event %i', async (index) => {
  const call = (method: 'create' | 'read' | 'delete', values: object, query = {}, options = {}) =>
    ask((callbacks) => app.api.records(method, 'Meetings', values, query, callbacks, options));
  const sync = async () => {
    vi.setSystemTime(Date.now() + 60_000);
    await phone.layers.syncManager.sync();
    await settle();
  };
  const readEvents = async (): Promise<{ id: string }[]> => {
    const answer = await server.act('GET Meetings', { order_by: 'date_start:asc' });
    return (answer as { records: { id: string }[] }).records;
  };
  const times = { date_start: '2030-05-06T08:00:00Z', date_end: '2030-05-06T09:00:00Z' };
  setOnline(false);
  await call('create', { id: 'm1', name: 'Tasting', ...times, repeat_type: 'Daily', repeat_count: 3 });
  setOnline(true);
  // The server creates the series, but the phone doesn't hear of it. Its creation stays in the log
  // and would be sent again.
  server.fault = { in: 0, fault: { cut: 'after' } };
  await sync();
  const events = await readEvents();
  expect(events).toHaveLength(3);
  // Brings the server's events to the phone, as if the user had opened the list, before one of
  // them is deleted.
  await call('read', {});
  await call('delete', { id: events[index]?.id }, { all_recurrences: true }, { neverWaits: true });
  // The waiting creation gets two more chances to be sent. It must neither bring the events back
  // nor stay in the log.
  for (const _attempt of [1, 2]) await sync();
  expect(await readEvents()).toEqual([]);
  expect(await phone.readLog()).toEqual([]);
});

test('a request ends once: when it is aborted, and when offline mode ends before the server answers', async () => {
  server.isHolding = true;
  const givenUp = ask((callbacks) => {
    const request = app.api.records('read', 'Accounts', { id: 'a1' }, {}, callbacks);
    // The request needs to be under way before it is aborted, but ask must get its handle at once.
    // So the abort is put off and not awaited.
    settle().then(() => app.api.abortRequest(request.uid));
    return request;
  });
  const waiting = ask((callbacks) =>
    app.api.records('update', 'Accounts', { id: 'a1', name: 'B' }, {}, callbacks),
  );
  const heard = await Promise.all([givenUp, waiting]);
  await settle();
  // Offline mode ends while the update still waits for the server. Its caller must get an error
  // now, since nobody would be left to pass on a later answer.
  phone.layers.close();
  await settle();
  // The held answers arrive only now. Both arrays would still grow if a callback ran again, so the
  // comparison covers these late answers, too.
  server.release();
  await settle();
  expect(heard).toEqual([
    [0, 'end'],
    ['offline_disabled', 'end'],
  ]);
});

test('while the app has to sync first, a change stays on the device: the server ignores fields that it no longer has', async () => {
  const { syncManager } = phone.layers;
  const rename = (name: string) =>
    ask((callbacks) => app.api.records('update', 'Accounts', { id: 'a1', name }, {}, callbacks));
  const nameThere = () => server.crm.records.get('Accounts', 'a1')?.name;
  // The app outlives the test, and a sync manager that stays in place would affect the requests of
  // later ones.
  onTestFinished(() => {
    syncManager.stop();
    app.offline = undefined;
  });
  Object.assign(app, { offline: { syncManager } });
  await read('a1');
  syncManager.hold();
  await rename('Mill');
  // There is a connection, and yet the change is only in the log. The server would accept the
  // request but could drop values, so it has to wait for the sync.
  expect([nameThere(), await phone.readLog()]).toMatchObject(['Bakery', [{ _tx_bean_id: 'a1' }]]);
  syncManager.start();
  await phone.layers.syncManager.sync();
  await rename('Quay');
  // After the sync, a change goes to the server directly again, without another call of sync().
  expect(nameThere()).toBe('Quay');
});
