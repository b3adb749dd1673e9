import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { settle, startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';
import { SyncActions } from '../sql/log-row';

let server: TestServer;
let phone: TestPhone;

beforeAll(startServices);

beforeEach(async () => {
  server = new TestServer();
  phone = await TestPhone.create(server);
  await server.act('POST Accounts', { id: 'a1', name: 'Bakery' });
  await saveCopy({ isWhole: true });
});

/** The device gets the server's present version, or only some of its values. */
const saveCopy = (options?: { isWhole: boolean }) => {
  const { description, ...listed } = server.crm.records.get('Accounts', 'a1');
  const record = structuredClone(options?.isWhole ? { ...listed, description } : listed);
  return phone.layers.storage.copies.saveRecords({ module: 'Accounts', records: [record], ...options });
};

const write = (values: Attributes) =>
  phone.layers.storage.changes.update('Accounts', { id: 'a1', ...values });

async function letColleagueWrite(values: Attributes): Promise<void> {
  vi.setSystemTime(Date.now() + 60_000);
  await server.act('PUT Accounts/a1', values);
}

const sync = () => phone.exchange();

/** The user renames the record without a network, and a colleague does the same. */
async function meetConflict(): Promise<void> {
  await write({ name: 'own' });
  await letColleagueWrite({ name: 'theirs' });
  await sync();
}

/** Presses a button of the open question, or closes it with 0. */
async function answer(button: number): Promise<void> {
  expect(phone.questions).toHaveLength(1);
  phone.questions.pop()?.press(button);
  await settle();
}

test.each([
  ['drops their own value', 1, 'theirs'],
  ['keeps their own value', 2, 'own'],
])('the user is asked once and %s, although the colleague goes on meanwhile', async (_what, button, name) => {
  await meetConflict();
  await letColleagueWrite({ phone_office: '7' });
  await sync();
  const onChange = vi.fn();
  app.events.on('offline:data:updated', onChange);
  await answer(button);
  expect(phone.questions).toEqual([]);
  expect(await phone.readLog()).toEqual([]);
  const expected = { name, phone_office: '7' };
  expect(server.crm.records.get('Accounts', 'a1')).toMatchObject(expected);
  expect(await phone.layers.storage.records.read('Accounts', 'a1')).toMatchObject(expected);
  // The screens read the record again.
  expect(onChange).toHaveBeenCalled();
  // The answer doesn't count for the next change.
  await write({ name: 'own again' });
  await letColleagueWrite({ name: 'theirs again' });
  await sync();
  expect(phone.questions).toHaveLength(1);
});

test('no answer replaces what a colleague has written since the question opened, nor do keys for the screen', async () => {
  await meetConflict();
  expect(phone.questions[0]?.safeButton).toBe(0);
  await letColleagueWrite({ name: 'newest' });
  await answer(2);
  expect(server.crm.records.get('Accounts', 'a1').name).toBe('newest');
  expect(phone.questions[0]?.text).toContain('newest');
  await answer(2);
  expect([phone.questions, await phone.readLog()]).toEqual([[], []]);
  expect(server.crm.records.get('Accounts', 'a1').name).toBe('own');
});

test('the question names all that the user would lose, with what the server has instead', async () => {
  await write({ website: 'own.example' });
  await write({ website: 'bakery.example', name: 'Bakery' });
  await meetConflict();
  expect(phone.questions[0]?.text.split('\n\n').slice(1)).toEqual([
    'Website\n• From the server: –\n• My entry: bakery.example',
    'Name\n• From the server: theirs\n• My entry: own',
  ]);
});

test('a question waits until the user has closed their form, but links do not', async () => {
  Object.assign(app, { drafts: { isWriting: true } });
  onTestFinished(() => void Object.assign(app, { drafts: undefined }));
  const pass = async (time: number) => {
    vi.advanceTimersByTime(time);
    await settle();
  };
  await meetConflict();
  await pass(60_000);
  expect(phone.questions).toEqual([]);
  const onLink = vi.fn();
  app.interruptions.admit(onLink);
  expect(onLink).toHaveBeenCalled();
  await letColleagueWrite({ name: 'newest' });
  app.drafts = undefined;
  await pass(1000);
  expect(phone.questions[0]?.text).toContain('newest');
  await answer(2);
  expect(server.crm.records.get('Accounts', 'a1').name).toBe('own');
});

test('what a colleague has changed in other fields is taken over without a question', async () => {
  const onChange = vi.fn();
  app.events.on('offline:data:updated', onChange);
  await write({ name: 'own' });
  await letColleagueWrite({ phone_office: '7' });
  await sync();
  expect(phone.questions).toEqual([]);
  expect(await phone.readLog()).toEqual([]);
  expect(server.crm.records.get('Accounts', 'a1')).toMatchObject({ name: 'own', phone_office: '7' });
  expect(onChange).toHaveBeenCalled();
});

test.each<[when: string, happen: () => unknown]>([
  ['comes back after a long time', () => phone.layers.push.questions.askAgain()],
  ['opens the change', () => phone.layers.push.questions.askAgain('a1')],
  ['starts the app again', () => phone.start()],
  [
    'changes the record again',
    () => app.api.records('update', 'Accounts', { id: 'a1', name: 'own again' }, {}, {}),
  ],
  ['saves its form again', () => phone.layers.storage.log.tryAgain({ module: 'Accounts', id: 'a1' })],
])('a change whose question was closed waits as a conflict until the user %s', async (_when, happen) => {
  await meetConflict();
  await answer(0);
  await sync();
  const [row] = await phone.readLog();
  expect(row).toMatchObject({ _tx_error: '409', _tx_error_count: 1 });
  expect(await phone.layers.storage.log.isInWayOf({ id: 'a2' })).toBe(false);
  await happen();
  await sync();
  await answer(2);
  expect(await phone.readLog()).toEqual([]);
  expect(server.crm.records.get('Accounts', 'a1').name).toMatch('own');
});

test('a later change of the same record waits for the same decision, and one of another record does not', async () => {
  await write({ name: 'earlier' });
  await meetConflict();
  await answer(0);
  const { log, changes } = phone.layers.storage;
  expect(await log.countTransactions()).toMatchObject({ totalTransactions: 2, areAllContested: true });
  await changes.create('Accounts', { id: 'a2', name: 'Mill' });
  expect(await log.countTransactions()).toMatchObject({ totalTransactions: 3, areAllContested: false });
});

test('the user is asked once if they have undone the first of two changes while the question waited', async () => {
  const release = app.interruptions.hold();
  await write({ name: 'earlier' });
  await meetConflict();
  const [first] = await phone.readLog();
  await phone.layers.storage.log.rollbackTransaction(String(first?._tx_uid));
  release();
  vi.advanceTimersByTime(10);
  await settle();
  await sync();
  await answer(2);
  expect(phone.questions).toEqual([]);
  expect(await phone.readLog()).toEqual([]);
  expect(server.crm.records.get('Accounts', 'a1').name).toBe('own');
});

test('a change waits for the next sync if a colleague is faster each time', async () => {
  let changes = 0;
  const change = () => letColleagueWrite({ phone_office: String(++changes) });
  await write({ name: 'own' });
  await change();
  app.events.on('offline:tx:error', change);
  await sync();
  expect(await phone.readLog()).toHaveLength(1);
  app.events.off('offline:tx:error', change);
  await sync();
  expect(await phone.readLog()).toEqual([]);
  expect(server.crm.records.get('Accounts', 'a1')).toMatchObject({ name: 'own', phone_office: '3' });
});

test.each([undefined, 0, 1, 2, 3, 4])(
  'nobody is asked about only partners that the user has chosen from both sides; lost answer: %s',
  async (lost) => {
    const ids = ['c1', 'c2', 'c3'];
    for (const id of ids) await server.act('POST Contacts', { id, last_name: id });
    const { changes, copies, records: stored } = phone.layers.storage;
    const records = ids.map((id) => structuredClone(server.crm.records.get('Contacts', id)));
    await copies.saveRecords({ module: 'Contacts', records, isWhole: true });
    for (const [id, deputy_id] of ['c1 c2', 'c3 c1', 'c1 ', 'c3 c1', 'c1 c2'].map((pair) =>
      pair.split(' '),
    )) {
      await changes.update('Contacts', { id: String(id), deputy_id });
    }
    if (lost !== undefined) server.fault = { in: lost, fault: { cut: 'after' } };
    for (let count = 0; count < 3; count += 1) await sync();
    expect([phone.questions, await phone.readLog()]).toEqual([[], []]);
    const readAll = async () =>
      Promise.all(ids.map(async (id) => (await stored.read('Contacts', id))?.deputy_id));
    expect(await readAll()).toEqual(['c2', 'c1', '']);
    expect(ids.map((id) => server.crm.records.get('Contacts', id).deputy_id)).toEqual(['c2', 'c1', '']);
  },
);

test('a question about another record only opens after the answer to the first one', async () => {
  await server.act('POST Accounts', { id: 'a2', name: 'Mill' });
  const { changes, copies } = phone.layers.storage;
  const records = [structuredClone(server.crm.records.get('Accounts', 'a2'))];
  await copies.saveRecords({ module: 'Accounts', records, isWhole: true });
  await changes.update('Accounts', { id: 'a2', name: 'own' });
  vi.setSystemTime(Date.now() + 60_000);
  await server.act('PUT Accounts/a2', { name: 'theirs' });
  await meetConflict();
  await answer(2);
  await answer(2);
  expect([phone.questions, await phone.readLog()]).toEqual([[], []]);
});

test('nobody is asked about the values of a record that the user has deleted since', async () => {
  await meetConflict();
  await answer(0);
  await phone.layers.storage.changes.delete('Accounts', 'a1');
  await sync();
  expect(phone.questions).toEqual([]);
  // The server refuses the deletion, so the colleague's work matters.
  expect(await phone.readLog()).toMatchObject([{ _tx_action: SyncActions.DELETE, _tx_error: '403' }]);
  expect(server.crm.records.get('Accounts', 'a1').name).toBe('theirs');
});

test.each<[when: string, happen: () => unknown]>([
  [
    'the user has undone the change',
    async () => phone.layers.storage.log.rollbackTransaction(String((await phone.readLog())[0]?._tx_uid)),
  ],
  ['the user has signed out', () => phone.layers.close()],
])('a question that had to wait is not asked after %s', async (_when, happen) => {
  const release = app.interruptions.hold();
  await meetConflict();
  await happen();
  release();
  vi.advanceTimersByTime(10);
  await settle();
  expect(phone.questions).toEqual([]);
});

test.each<[when: string, happen: () => Promise<unknown>]>([
  ['a list has shown its other values', () => saveCopy()],
  ['the user has made it a favorite', () => phone.layers.storage.changes.favorite('Accounts', 'a1', true)],
])(
  "a colleague's value that the device lacks is not replaced without a question after %s",
  async (_when, happen) => {
    await letColleagueWrite({ description: 'theirs' });
    await happen();
    await write({ description: 'own' });
    await sync();
    expect(phone.questions).toHaveLength(1);
  },
);
