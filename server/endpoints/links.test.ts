/*
 * Checks that links between records look the same from both sides, however they are stored and
 * whichever request changes them. Each test starts a server with a small set of customers, deals,
 * documents, purchases and activities, changes links by path, by an id field or within a save, and
 * then reads both ends back. Further tests cover access rights, links that allow a single partner,
 * saves that are refused as a whole and collections that page through several links.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

const meeting = { name: 'Tasting', date_start: '2024-05-01T10:00:00Z', date_end: '2024-05-01T11:00:00Z' };

/**
 * The seed stores links in different ways: `account_id` in a contact or deal, `parent_type` with
 * `parent_id` in a call, and a pair of ids under `contact_meetings`. Records such as jon, mia,
 * tent and sails start without a link here, so that tests can give them one.
 */
const data = {
  records: {
    Accounts: [
      { id: 'bakery', name: 'Harbour Bakery' },
      { id: 'sails', name: 'Yellow Sail' },
    ],
    Contacts: [
      { id: 'ines', first_name: 'Inês', last_name: 'Duarte', account_id: 'bakery' },
      { id: 'jon', first_name: 'Jon', last_name: 'Bell' },
      { id: 'mia', first_name: 'Mia', last_name: 'Hall' },
    ],
    Opportunities: [
      { id: 'ovens', name: 'Ovens', account_id: 'bakery' },
      { id: 'tent', name: 'Tent' },
    ],
    Documents: [{ id: 'draft' }, { id: 'final' }],
    Purchases: [{ id: 'oven' }, { id: 'mixer' }, { id: 'tray' }, { id: 'door' }],
    Calls: [{ id: 'call', name: 'Ask back', parent_type: 'Accounts', parent_id: 'bakery' }],
    Meetings: [{ id: 'tasting', ...meeting }],
  },
  links: { contact_meetings: [['ines', 'tasting'] as [string, string]] },
};

let server: TestServer;
let sally: TestClient;

beforeEach(async () => {
  server = await startServer({ data });
  sally = await server.signIn('sally');
});
afterEach(() => server.close());

describe('linked records', () => {
  // Each case names a record, one of its links and the single id expected there. The second and
  // fourth read a link of the first and third from its other end.
  it.each([
    ['pairs', 'Accounts/bakery', 'contacts', 'ines'],
    ['pairs, from the other side', 'Contacts/ines', 'accounts', 'bakery'],
    ['an id in the related record', 'Accounts/bakery', 'opportunities', 'ovens'],
    ['an id in the record itself', 'Opportunities/ovens', 'accounts', 'bakery'],
    ['a parent of one of several modules', 'Accounts/bakery', 'calls', 'call'],
  ])('are found by %s', async (_name, record, link, id) => {
    expect(await sally.ids(`GET ${record}/link/${link}`)).toEqual([id]);
    // The count arrives as text, not as a number.
    expect((await sally.send(`GET ${record}/link/${link}/count`)).body).toEqual({ record_count: '1' });
  });

  // Links from the account and unlinks from the contact, so each change is made on one side and
  // read on the other. The account's name shown in the contact has to follow both times.
  it('are linked and unlinked in both directions', async () => {
    const { body } = await sally.send('POST Accounts/bakery/link/contacts/jon', { body: { id: 'jon' } });
    expect(body).toMatchObject({
      record: { id: 'bakery' },
      related_record: { account_name: 'Harbour Bakery' },
    });
    expect(await sally.ids('GET Contacts/jon/link/accounts')).toEqual(['bakery']);

    await sally.send('DELETE Contacts/jon/link/accounts/bakery');
    expect(await sally.ids('GET Accounts/bakery/link/contacts')).toEqual(['ines']);
    expect((await sally.send('GET Contacts/jon')).body.account_name).toBe('');
  });

  // A contact has one account here, so writing a new `account_id` must also take the contact out
  // of the former account's list.
  it('change when a contact moves to another account', async () => {
    await sally.send('PUT Contacts/ines', { body: { account_id: 'sails' } });
    expect(await sally.ids('GET Accounts/bakery/link/contacts')).toEqual([]);
    expect(await sally.ids('GET Accounts/sails/link/contacts')).toEqual(['ines']);
  });

  it('are created and changed through the link', async () => {
    const body = { name: 'Ring back', date_start: meeting.date_start, date_end: meeting.date_end };
    // The body names no parent. The server has to fill in both parent fields from the account in
    // the path.
    const made = await sally.send('POST Accounts/bakery/link/calls', { body });
    expect(made.body.related_record).toMatchObject({
      parent_type: 'Accounts',
      parent_name: 'Harbour Bakery',
    });
    const { id } = made.body.related_record;
    const changed = await sally.send(`PUT Accounts/bakery/link/calls/${id}`, { body: { name: 'Rang back' } });
    expect(changed.body.related_record.name).toBe('Rang back');
  });
});

// The deal stores the account's id, so linking them changes the deal even when the request is
// addressed to the account. Kwame is refused on three routes: the link from either end, and a save
// of the account that adds the deal. The last line makes sure that no refused attempt moved the
// deal.
it('need the right to edit the record that stores the link, from either side', async () => {
  const kwame = await server.signIn('kwame');
  for (const path of ['Accounts/sails/link/opportunities/ovens', 'Opportunities/ovens/link/accounts/sails']) {
    expect((await kwame.send(`POST ${path}`)).status).toBe(403);
  }
  const body = { opportunities: { add: ['ovens'] } };
  expect((await kwame.send('PUT Accounts/sails', { body })).status).toBe(403);
  expect(await sally.ids('GET Accounts/bakery/link/opportunities')).toEqual(['ovens']);
});

describe('a record with a single partner', () => {
  // Reads one link of several records and returns the linked ids by record id. The requests may
  // run side by side because they change nothing.
  const readLinks = async (module: string, link: string, ids: string[]) =>
    Object.fromEntries(
      await Promise.all(ids.map(async (id) => [id, await sally.ids(`GET ${module}/${id}/link/${link}`)])),
    );

  // The requests are wrapped in functions because this table is built before `beforeEach` has
  // assigned `sally`.
  it.each([
    ['by its id', () => sally.send('PUT Opportunities/tent', { body: { contract_id: 'draft' } })],
    ['through the link', () => sally.send('POST Documents/draft/link/opportunities/tent')],
  ])('leaves the former one, and so does the partner in a one-to-one link, %s', async (_how, connect) => {
    // Two separate couples come first, ovens with draft and tent with final. Joining tent to draft
    // must then break both, leaving ovens and final with no partner.
    await sally.send('PUT Opportunities/ovens', { body: { contract_id: 'draft' } });
    await sally.send('PUT Opportunities/tent', { body: { contract_id: 'final' } });
    await connect();
    expect(await readLinks('Opportunities', 'contract', ['ovens', 'tent'])).toEqual({
      ovens: [],
      tent: ['draft'],
    });
    expect(await readLinks('Documents', 'opportunities', ['draft', 'final'])).toEqual({
      draft: ['tent'],
      final: [],
    });
    expect((await sally.send('GET Opportunities/ovens')).body.contract_name).toBe('');
    expect((await sally.send('GET Documents/draft')).body.opportunity_name).toBe('Tent');
  });

  // A deputy shows the link in the very field that the other side uses, while a successor shows it
  // as `former_id`. In both cases the third record takes over the second, and the first one's
  // field must become empty.
  it.each([
    ['Contacts', 'in the same field', 'deputy_id', 'deputy_id', ['ines', 'jon', 'mia']],
    ['Purchases', 'in a field of its own', 'successor_id', 'former_id', ['oven', 'mixer', 'tray']],
  ])('of %s is shown by its partner %s', async (module, _where, field, back, [first, second, third]) => {
    const read = async (id = '') => (await sally.send(`GET ${module}/${id}`)).body;
    await sally.send(`PUT ${module}/${first}`, { body: { [field]: second } });
    expect(await read(second)).toMatchObject({ [back]: first });
    await sally.send(`PUT ${module}/${third}`, { body: { [field]: second } });
    expect(await read(second)).toMatchObject({ [back]: third });
    expect(await read(first)).toMatchObject({ [field]: '' });
  });

  // A machine has many parts but a part has one machine. When door moves to the mixer, the oven
  // loses door alone and keeps tray.
  it('keeps the other parts of its machine', async () => {
    for (const part of ['tray', 'door']) await sally.send(`POST Purchases/oven/link/parts/${part}`);
    await sally.send('POST Purchases/mixer/link/parts/door');
    const machines = ['oven', 'mixer', 'tray'];
    expect(await readLinks('Purchases', 'parts', machines)).toEqual({
      oven: ['tray'],
      mixer: ['door'],
      tray: [],
    });
    expect((await sally.send('GET Purchases/door')).body.machine_id).toBe('mixer');
  });
});

describe('a save with changes of links', () => {
  it('creates, links and unlinks related records', async () => {
    // Covers the three kinds of change in one save. An entry of `add` is an object with an id
    // here, while `delete` gets the bare id.
    const contacts = { create: [{ last_name: 'New' }], add: [{ id: 'jon' }], delete: ['ines'] };
    await sally.send('PUT Accounts/bakery', { body: { contacts } });
    // Sorting by last name gives a fixed order, Bell before New, since the id of the created
    // contact is not known beforehand.
    const { body } = await sally.send('GET Accounts/bakery/link/contacts', {
      query: { order_by: 'last_name' },
    });
    expect(body.records.map(({ name }: { name: string }) => name)).toEqual(['Jon Bell', 'New']);
  });

  it('changes nothing if one part is refused', async () => {
    // The first contact is valid and the second lacks its last name. The refusal must therefore
    // also undo or prevent the account and the first contact, which the two lists of ids confirm.
    const contacts = { create: [{ last_name: 'New' }, { last_name: '' }] };
    const { status } = await sally.send('POST Accounts', { body: { name: 'Half made', contacts } });
    expect(status).toBe(422);
    expect(await sally.ids('GET Accounts')).toEqual(['bakery', 'sails']);
    expect(await sally.ids('GET Contacts')).toEqual(['ines', 'jon', 'mia']);
  });
});

// Three people are invited: two users added here and Inês from the seeded pair. A page of two is
// filled across the links, not per link. In `next_offset` the 1 for users means that one of them
// has been delivered, and -1 that a link has no more.
it('a collection combines several links, with pages for each of them', async () => {
  await sally.send('PUT Meetings/tasting', {
    body: { users: { add: [{ id: 'user-max' }, { id: 'user-sally' }] } },
  });
  const first = await sally.send('GET Meetings/tasting/collection/invitees', { query: { max_num: 2 } });
  expect(first.body).toMatchObject({
    records: [
      { _link: 'users', name: 'Sally Brandt' },
      { _link: 'contacts', _module: 'Contacts', name: 'Inês Duarte' },
    ],
    next_offset: { contacts: -1, users: 1, leads: -1 },
  });
  // The offsets go back as they came, one per link, so the second page continues with the
  // remaining user and skips the finished links.
  const query = { max_num: 2, offset: first.body.next_offset };
  const last = await sally.send('GET Meetings/tasting/collection/invitees', { query });
  expect(last.body).toMatchObject({
    records: [{ id: 'user-max' }],
    next_offset: { users: -1, contacts: -1 },
  });
  expect((await sally.send('GET Meetings/tasting')).body.invitees.records).toHaveLength(3);
});
