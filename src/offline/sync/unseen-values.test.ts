import { pick } from 'lodash-es';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { settle, startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';

/*
 * Without a network, the user changes a record that the phone has only seen in a list. It doesn't know what else the server
 * has there.
 */

let server: TestServer;
let phone: TestPhone;

beforeAll(startServices);

const LISTED = ['id', 'name', 'email1', 'phone_office', 'date_modified'];

const account = {
  id: 'a1',
  name: 'Mill',
  description: 'theirs',
  tag: [{ name: 'theirs' }],
  team_name: [{ id: 'west', name: 'West', primary: true }],
  email: [{ email_address: 'theirs@x.example', primary_address: true }],
  phone_office: '7',
};

beforeEach(async () => {
  server = new TestServer();
  phone = await TestPhone.create(server);
  await server.act('POST Accounts', account);
  await seeInList();
});

const getAccount = () => structuredClone(server.crm.records.get('Accounts', 'a1'));

const seeInList = () =>
  phone.layers.storage.copies.saveRecords({ module: 'Accounts', records: [pick(getAccount(), LISTED)] });

const write = (values: Attributes) =>
  phone.layers.storage.changes.update('Accounts', { id: 'a1', ...values });

/** The requests of the phone for the record, without those that only update the device. */
const countRequests = () =>
  server.done.filter(({ path, isByColleague }) => path === 'Accounts/a1' && !isByColleague).length;

async function undo(): Promise<void> {
  const [row] = await phone.readLog();
  await phone.layers.storage.log.rollbackTransaction(String(row?._tx_uid));
}

async function answer(button: number): Promise<void> {
  expect(phone.questions).toHaveLength(1);
  phone.questions.pop()?.press(button);
  await settle();
}

test.each<[what: string, values: Attributes, expected: Attributes]>([
  ['a tag', { tag: [{ name: 'own' }] }, { tag: [{ name: 'own' }, { name: 'theirs' }] }],
  [
    'a team, which is the first one on the phone',
    { team_name: [{ id: 'east', name: 'East', primary: true }] },
    {
      team_name: [
        { id: 'east', primary: false },
        { id: 'west', primary: true },
      ],
    },
  ],
  [
    'an address, which is the first one on the phone',
    { email: [{ email_address: 'own@x.example', primary_address: true }], email1: 'own@x.example' },
    {
      email: [
        { email_address: 'own@x.example' },
        { email_address: 'theirs@x.example', primary_address: true },
      ],
      email1: 'theirs@x.example',
    },
  ],
  ['a website, which the server does not have', { website: 'x.example' }, { website: 'x.example' }],
])('%s is added to what the server has, also after it was undone', async (_what, values, expected) => {
  await write(values);
  await undo();
  await write(values);
  await phone.exchange();
  expect([phone.questions, await phone.readLog()]).toEqual([[], []]);
  expect(await server.act('GET Accounts/a1')).toMatchObject(expected);
  expect(await phone.layers.storage.records.read('Accounts', 'a1')).toMatchObject(expected);
});

test.each([
  ['keeps what is there', 1, 'theirs'],
  ['prefers their own', 2, 'own'],
])(
  'the user is asked about the description, and %s; the other changes are sent in any case',
  async (_what, button, description) => {
    await write({ description: 'own', website: 'x.example' });
    await write({ phone_office: '8' });
    await phone.exchange();
    await answer(0);
    await phone.start();
    await phone.exchange();
    const [question] = phone.questions;
    expect(question?.text).toBe(
      `${app.lang.get('ERR_MOBILE_OTHER_VALUES', undefined, { fields: 'Description' })}

Description
• From the server: theirs
• My entry: own`,
    );
    await answer(button);
    await phone.exchange();
    expect([phone.questions, await phone.readLog()]).toEqual([[], []]);
    const expected = { description, website: 'x.example', phone_office: '8' };
    expect(getAccount()).toMatchObject(expected);
    expect(await phone.layers.storage.records.read('Accounts', 'a1')).toMatchObject(expected);
  },
);

test.each<[what: string, prepare: () => unknown]>([
  [
    'the user may not read',
    () =>
      Object.assign(server.crm.records.get('Accounts', 'a1'), {
        _acl: { fields: { website: { read: 'no' } } },
      }),
  ],
  ['the server never returns', () => Object.assign(server, { missingField: 'website' })],
])('a change of a field that %s does not wait', async (_what, prepare) => {
  prepare();
  for (const website of ['x.example', 'y.example']) {
    await write({ website });
    await phone.exchange();
    expect([phone.questions, await phone.readLog()]).toEqual([[], []]);
    expect(getAccount()).toMatchObject({ website });
  }
});

test.each<[what: string, goOn: () => unknown]>([
  ['they send it again', () => phone.layers.storage.log.tryAgain({ module: 'Accounts', id: 'a1' })],
  [
    'the phone sends it again',
    async () => {
      server.setRights({ Accounts: { edit: 'yes' } });
      await phone.sync();
    },
  ],
  [
    'they undo it and write another one',
    async () => {
      await undo();
      expect(await phone.layers.storage.records.read('Accounts', 'a1')).toMatchObject({ description: null });
      await write({ description: 'own' });
    },
  ],
])(
  'a refused text does not replace one that the user could not read when they get the right and %s',
  async (_what, goOn) => {
    const setRights = (fields?: object) =>
      Object.assign(server.crm.records.get('Accounts', 'a1'), { _acl: fields && { fields } });
    setRights({ description: { read: 'no', write: 'no' } });
    await write({ description: 'own' });
    await phone.exchange();
    expect(await phone.readLog()).toMatchObject([{ _tx_error: '403' }]);
    setRights();
    await goOn();
    await phone.exchange();
    await answer(1);
    expect([phone.questions, await phone.readLog()]).toEqual([[], []]);
    expect(getAccount()).toMatchObject({ description: 'theirs' });
  },
);

test('a photo does not replace one that the phone has not seen without a question', async () => {
  const photo = (name: string) => ({ name, binary: new Blob([name]) });
  await server.act('POST Contacts', { id: 'c1', last_name: 'Lee', picture: 'theirs.png' });
  const { copies, files } = phone.layers.storage;
  const seen = pick(server.crm.records.get('Contacts', 'c1'), 'id', 'last_name', 'date_modified');
  await copies.saveRecords({ module: 'Contacts', records: [seen] });
  await files.save({ module: 'Contacts', id: 'c1', field: 'picture' }, photo('own.png'));
  await phone.exchange();
  await answer(1);
  expect(await phone.readLog()).toEqual([]);
  expect(server.crm.records.get('Contacts', 'c1').picture).toBe('theirs.png');
});

test('an account is unknown again after the link to another one was undone', async () => {
  await server.act('POST Accounts', { id: 'a2', name: 'Quay' });
  await server.act('POST Contacts', { id: 'c1', last_name: 'Lee', account_id: 'a1' });
  const { changes, copies, records } = phone.layers.storage;
  const seen = pick(server.crm.records.get('Contacts', 'c1'), 'id', 'last_name', 'date_modified');
  await copies.saveRecords({ module: 'Contacts', records: [seen] });
  await changes.link({ module: 'Accounts', id: 'a2', link: 'contacts' }, 'c1');
  await undo();
  expect(await records.read('Contacts', 'c1')).toMatchObject({ account_id: null, _is_whole: 0 });
  await changes.update('Contacts', { id: 'c1', account_id: 'a2' });
  await phone.exchange();
  await answer(1);
  expect(await phone.readLog()).toEqual([]);
  expect(server.crm.records.get('Contacts', 'c1').account_id).toBe('a1');
});

test('the user is asked once, also by a server that compares no versions', async () => {
  server.ignoresVersions = true;
  await write({ description: 'own' });
  await phone.exchange();
  await answer(2);
  await write({ description: 'own again' });
  await phone.exchange();
  expect([phone.questions, await phone.readLog()]).toEqual([[], []]);
  expect(getAccount()).toMatchObject({ description: 'own again' });
});

test.each<[what: string, isWhole: boolean, options: object, requests: number]>([
  ['in a list', false, {}, 4],
  ['as a whole', true, {}, 3],
  ['in a list, with values that a button sets', false, { isFixed: true }, 3],
])('three changes of a record that the phone has seen %s', async (_what, isWhole, options, requests) => {
  const { changes, copies } = phone.layers.storage;
  if (isWhole) await copies.saveRecords({ module: 'Accounts', records: [getAccount()], isWhole });
  for (const values of [{ website: 'x.example' }, { industry: 'Retail' }, { employees: 5 }])
    await changes.update('Accounts', { id: 'a1', ...values }, options);
  const before = countRequests();
  await phone.exchange();
  expect([countRequests() - before, await phone.readLog()]).toEqual([requests, []]);
});
