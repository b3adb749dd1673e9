/*
 * Covers the general endpoints for records: lists, single records, access rights, changes to many
 * records, field options and duplicates. Each test gets a server of its own with the same data, so
 * it can change or delete the seeded records without regard to the others. Most tests act as
 * sally; others sign in too where rights, language or name format differ. A change is usually
 * checked by a second request that reads the record again.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

/**
 * Everyone has the same first name, so the order and the search for duplicates depend on the last
 * name.
 */
const person = (id: string, last_name: string, more = {}) => ({ id, first_name: 'Jon', last_name, ...more });

/**
 * The last names include an umlaut and a small initial to test the sorting. The account sails
 * carries restrictions of its own: it can't be edited, and its website can't be read.
 */
const data = {
  records: {
    Accounts: [
      { id: 'bakery', name: 'Harbour Bakery', date_modified: '2024-05-01T10:00:00+02:00' },
      {
        id: 'sails',
        name: 'Yellow Sail',
        _acl: { edit: 'no', fields: { website: { read: 'no' } } },
        website: 'https://hidden.example',
      },
    ],
    Contacts: [
      person('c1', 'Zander', { account_id: 'sails' }),
      person('c2', 'Ähtäri', { account_id: 'bakery' }),
      person('c3', 'Bell', { account_id: 'bakery' }),
      person('c4', 'Cole', { birthdate: '1990-01-01' }),
      person('c5', 'cairns'),
    ],
    Meetings: [{ id: 'first' }, { id: 'second', repeat_parent_id: 'first' }, { id: 'other' }],
    Opportunities: [{ id: 'deal', name: 'Ovens' }],
    Notes: [{ id: 'note', name: 'Visit', parent_type: 'Accounts', parent_id: 'bakery' }],
  },
  links: {},
};

let server: TestServer;
let sally: TestClient;

beforeEach(async () => {
  server = await startServer({ data });
  sally = await server.signIn('sally');
});
afterEach(() => server.close());

describe('lists', () => {
  it('have pages, in alphabetical order', async () => {
    // Sorting has to ignore case and treat Ä like A. By character codes, cairns would come after
    // Zander, and Ähtäri last.
    const query = { order_by: 'last_name:asc', max_num: 3 };
    const first = await sally.send('GET Contacts', { query });
    expect(first.body.records.map(({ last_name }: { last_name: string }) => last_name)).toEqual([
      'Ähtäri',
      'Bell',
      'cairns',
    ]);
    // The offset counts records, so the next page starts at 3. It holds the remaining two of five,
    // and -1 says that nothing follows.
    expect(first.body.next_offset).toBe(3);
    const last = await sally.send('GET Contacts', { query: { ...query, offset: 3 } });
    expect(last.body).toMatchObject({ next_offset: -1, records: [{ id: 'c4' }, { id: 'c1' }] });
  });

  it('use the name format of the user', async () => {
    const lin = await server.signIn('lin');
    // The name is put together for the user who asks, so one stored contact gives two different
    // names.
    const names = [await sally.send('GET Contacts/c3'), await lin.send('GET Contacts/c3')];
    expect(names.map(({ body }) => body.name)).toEqual(['Jon Bell', 'Bell, Jon']);
  });

  // In the first row, Yellow Sail (c1) comes before Harbour Bakery (c2, c3). Contacts without an
  // account come last, with cairns (c5) before Cole (c4). A max_num of -1 lifts the limit.
  it.each([
    ['a related name, then another field', { order_by: 'account_name:desc,last_name:asc' }, 'c1 c2 c3 c5 c4'],
    ['all at once', { max_num: -1 }, 'c1 c2 c3 c4 c5'],
    ['nothing behind the end', { offset: 1e15 }, ''],
  ])('answer %s', async (_name, query, ids) => {
    expect((await sally.ids('GET Contacts', query)).join(' ')).toBe(ids);
  });

  it('contain the requested fields and the data needed to show them', async () => {
    // Only the account's name is requested, but the answer adds its id and a small account object,
    // which a client needs to link to it.
    const { body } = await sally.send('GET Contacts/c2', { query: { fields: 'account_name' } });
    expect(body).toMatchObject({ _module: 'Contacts', name: 'Jon Ähtäri', account_name: 'Harbour Bakery' });
    expect(body).toMatchObject({ account_id: 'bakery', accounts: { id: 'bakery', name: 'Harbour Bakery' } });
    expect(body).not.toHaveProperty('title');
    // A view adds its own fields to those requested by name, which is why the title appears now.
    const ofView = await sally.send('GET Contacts/c2', { query: { fields: 'account_name', view: 'list' } });
    expect(ofView.body).toHaveProperty('title');
    // The parent of a note can be of different modules, so the answer has to give its type as well
    // as its id.
    expect((await sally.send('GET Notes/note')).body).toMatchObject({
      parent_name: 'Harbour Bakery',
      parent: { id: 'bakery', type: 'Accounts' },
    });
  });

  it('are counted', async () => {
    const query = { filter: [{ account_id: 'bakery' }] };
    // The count is sent as text, not as a number.
    expect((await sally.send('GET Contacts/count', { query })).body).toEqual({ record_count: '2' });
  });
});

describe('a record', () => {
  it('is created, changed and deleted, and every read shows the change', async () => {
    // The client may choose the id. A field that the module doesn't know, such as shoe_size, is
    // dropped without an error.
    const body = { id: 'given-id', name: 'Upland Print', email1: 'hello@print.example', shoe_size: 42 };
    const made = await sally.send('POST Accounts', { body });
    // None of these values except the id were sent: the creator, the assigned user and the team
    // are filled in from the user who creates the record.
    expect(made.body).toMatchObject({
      id: 'given-id',
      created_by_name: 'Sally Brandt',
      assigned_user_id: 'user-sally',
      team_name: [{ name: 'Global' }],
    });
    // The single address in email1 becomes the first entry of the email list, and its primary one.
    expect(made.body.email).toMatchObject([{ email_address: 'hello@print.example', primary_address: true }]);
    expect(made.body).not.toHaveProperty('shoe_size');

    // Fields that are left out keep their values, as email1 shows below. A tag can be given as an
    // object or just as its name.
    await sally.send('PUT Accounts/given-id', {
      body: { name: 'Upland Press', tag: [{ name: 'New' }, 'Regular'] },
    });
    expect((await sally.send('GET Accounts/given-id')).body).toMatchObject({
      name: 'Upland Press',
      email1: 'hello@print.example',
      tag: [{ name: 'New' }, { name: 'Regular' }],
    });
    // Naming a tag that didn't exist has created a record for it, and exactly one.
    expect(
      (await sally.send('GET Tags', { query: { filter: [{ name_lower: 'new' }] } })).body.records,
    ).toHaveLength(1);

    // Another user has to delete the account, because sally lacks the right to delete accounts.
    const max = await server.signIn('max');
    expect((await max.send('DELETE Accounts/given-id')).body).toEqual({ id: 'given-id' });
    expect((await sally.send('GET Accounts/given-id')).status).toBe(404);
    // A deleted record is gone when read by its id, but a list that asks for deleted ones still
    // has it.
    const deleted = { deleted: true, fields: 'id', filter: [{ id: 'given-id' }] };
    expect((await sally.send('GET Accounts', { query: deleted })).body.records).toMatchObject([
      { deleted: true },
    ]);
  });

  it('is only created once when the client repeats the request after a lost answer', async () => {
    const body = { id: 'bakery', name: 'Harbour Bakery' };
    const { status, body: answer } = await sally.send('POST Accounts', { body });
    // The conflict comes with the existing record, so a client that missed the first answer can
    // carry on with it.
    expect([status, answer.record.id]).toEqual([409, 'bakery']);
  });

  it('is returned instead of overwritten if it has changed in the meantime', async () => {
    // The header tells the server which version the client has seen.
    const save = (name: string, known: string) =>
      sally.send('PUT Accounts/bakery', { body: { name }, headers: { 'X-TIMESTAMP': known } });
    // This is the same moment as the seeded 10:00 at +02:00. An equal time counts as up to date,
    // so the save goes through.
    const mine = await save('Mine', '2024-05-01T08:00:00Z');
    expect(mine.status).toBe(200);
    // The first save has moved date_modified on, so the same time is now too old.
    const theirs = await save('Theirs', '2024-05-01T08:00:00Z');
    expect(theirs).toMatchObject({ status: 409, body: { error: 'edit_conflict', record: { name: 'Mine' } } });
    // With the date from the conflict's answer, the client has seen the latest version and may
    // overwrite it.
    expect((await save('Theirs', theirs.body.record.date_modified)).status).toBe(200);
  });

  // Each row has a request line, a body with one fault and the message that has to name it.
  it.each([
    ['a missing required field', 'POST Contacts', { first_name: 'Ann' }, 'Missing value for last_name'],
    ['an emptied required field', 'PUT Accounts/bakery', { name: '' }, 'Missing value for name'],
    ['a broken address', 'PUT Accounts/bakery', { email1: 'nobody' }, 'Invalid email address: nobody'],
    ['a word for a number', 'PUT Accounts/bakery', { employees: 'some' }, 'Invalid value for employees'],
    ['no date', 'PUT Accounts/bakery', { customer_since: '2024-13-01' }, 'Invalid value for customer_since'],
    ['an object for a text', 'PUT Accounts/bakery', { phone_office: {} }, 'Invalid value for phone_office'],
    [
      'a choice that the list lacks',
      'PUT Accounts/bakery',
      { service_level: 'Gold' },
      'Invalid value for service_level',
    ],
    ['null for a text', 'PUT Accounts/bakery', { name: null }, 'Invalid value for name'],
    [
      'a number for a flag',
      'POST Contacts',
      { last_name: 'Lee', do_not_call: 1 },
      'Invalid value for do_not_call',
    ],
  ])('is refused with %s and stays as it was', async (_name, line, body, text) => {
    // Comparing whole answers also catches a changed date_modified, not just a changed value.
    const before = (await sally.send('GET Accounts/bakery')).body;
    expect(await sally.send(line, { body })).toMatchObject({ status: 422, body: { error_message: text } });
    expect((await sally.send('GET Accounts/bakery')).body).toEqual(before);
  });

  // The last day is included: a month from 15 January would reach 15 February, so the service ends
  // on the 14th.
  it.each([
    ['month', '2024-02-14'],
    ['year', '2025-01-14'],
  ])('of a service that runs for a %s ends on %s', async (service_duration_unit, end) => {
    const item = { name: 'Support', opportunity_id: 'deal', likely_case: 9, date_closed: '2024-01-01' };
    const service = { service: true, service_start_date: '2024-01-15', service_duration_value: 1 };
    const values = { ...item, ...service, sales_stage: 'Proposal', service_duration_unit };
    const { body } = await sally.send('POST RevenueLineItems', { body: values });
    expect(body.service_end_date).toBe(end);
  });

  it('is a favourite of one user, and followed by them, but not by others', async () => {
    const marked = await sally.send('PUT Accounts/bakery/favorite', {
      query: { fields: 'my_favorite,following' },
    });
    // The two marks are independent: a favourite isn't followed until the user subscribes.
    expect(marked.body).toMatchObject({ my_favorite: true, following: false });
    await sally.send('POST Accounts/bakery/subscribe');
    expect(await sally.ids('GET Accounts', { favorites: 1 })).toEqual(['bakery']);
    // The mark belongs to sally, so the same filter finds nothing for max.
    expect(await (await server.signIn('max')).ids('GET Accounts', { favorites: 1 })).toEqual([]);
    await sally.send('PUT Accounts/bakery/unfavorite');
    await sally.send('DELETE Accounts/bakery/unsubscribe');
    expect((await sally.send('GET Accounts/bakery')).body).toMatchObject({
      my_favorite: false,
      following: false,
    });
  });
});

describe('access rights', () => {
  // The filter row matters because the number of hits alone would reveal a birthdate that sally
  // may not read. Filtering by such a field is therefore refused, not just left out of the answer.
  it.each([
    ['a module', 'lin', 'GET Leads', undefined],
    ['an action of a module', 'sally', 'DELETE Accounts/bakery', undefined],
    ['a record', 'sally', 'PUT Accounts/sails', { name: 'Mine now' }],
    ['a field', 'sally', 'PUT Accounts/bakery', { on_credit_hold: true }],
    ['a hidden field by guessing', 'sally', 'GET Contacts?filter[0][birthdate]=1990-01-01&', undefined],
    ['other users', 'sally', 'PUT Users/user-max', { title: 'Trainee' }],
  ])('keep people from %s', async (_name, user, line, body) => {
    const answer = await (await server.signIn(user)).send(line, { body });
    expect(answer).toMatchObject({ status: 403, body: { error: 'not_authorized' } });
  });

  it('hide fields, and the record lists its other restrictions', async () => {
    // This contact was seeded with a birthdate, so its absence can only come from the access
    // rights.
    expect((await sally.send('GET Contacts/c4')).body).not.toHaveProperty('birthdate');
    const { body } = await sally.send('GET Accounts/sails');
    expect(body._acl).toMatchObject({ edit: 'no' });
    expect(body).not.toHaveProperty('website');
  });

  it('let some users edit only their own records, until they hand them over', async () => {
    // This user may edit an account only while it is assigned to them, and _acl tells the client
    // so before it tries.
    const anouk = await server.signIn('anouk');
    const give = (id: string) => ({ body: { assigned_user_id: id } });
    expect((await anouk.send('PUT Accounts/bakery', { body: { name: 'Mine' } })).status).toBe(403);
    expect((await anouk.send('GET Accounts/bakery')).body._acl).toMatchObject({ edit: 'no' });
    await sally.send('PUT Accounts/bakery', give('user-anouk'));
    expect((await anouk.send('GET Accounts/bakery')).body._acl).not.toHaveProperty('edit');
    // Handing over is allowed because the account is still theirs when the request arrives. The
    // answer already shows the state after it, without the right to edit.
    expect((await anouk.send('PUT Accounts/bakery', give('user-sally'))).body._acl.edit).toBe('no');
  });

  it('let all users see and edit their own profile', async () => {
    // The same change to another user's profile is refused above.
    const { body } = await sally.send('PUT Users/user-sally', { body: { title: 'Head of sales' } });
    expect(body).toMatchObject({ title: 'Head of sales', _acl: { edit: 'yes' } });
  });
});

describe('many records', () => {
  it('of a series are deleted together if the client asks for it', async () => {
    // The request names the second appointment, yet the first one goes too, as the series is found
    // from any of its members. The unrelated meeting stays.
    await sally.send('DELETE Meetings/second', { query: { all_recurrences: true } });
    expect(await sally.ids('GET Meetings')).toEqual(['other']);
  });

  it('are changed at once, and the refused ones are counted', async () => {
    // Only bakery can be changed: sails forbids editing and gone doesn't exist, which makes 2
    // failures. Neither stops the others from being saved.
    const change = { massupdate_params: { uid: ['bakery', 'sails', 'gone'], industry: 'Food' } };
    expect((await sally.send('PUT Accounts/MassUpdate', { body: change })).body).toEqual({
      status: 'done',
      failed: 2,
    });
    expect(await sally.ids('GET Accounts', { filter: [{ industry: 'Food' }] })).toEqual(['bakery']);
    await sally.send('DELETE Contacts/MassUpdate', { body: { massupdate_params: { uid: ['c1', 'c2'] } } });
    expect(await sally.ids('GET Contacts')).toEqual(['c3', 'c4', 'c5']);
  });

  it('are exported as a table', async () => {
    // The selection is stored first and gets an id, which the export then takes in its path.
    const { body } = await sally.send('POST Accounts/record_list', {
      body: { records: ['bakery', 'sails'] },
    });
    const table = await sally.send(`GET ${body.module_name}/export/${body.id}`);
    expect(table.headers.get('content-type')).toContain('text/csv');
    expect(table.body).toContain('"Harbour Bakery"');
    expect(table.body).toContain('"Yellow Sail"');
    // The website that sally can't read on screen must not reach her through the export either.
    expect(table.body).not.toContain('"https://hidden.example"');
  });
});

it("the options of a field are in the user's language", async () => {
  const lin = await server.signIn('lin');
  // The key Customer is the same in both languages, and just its label changes.
  expect((await sally.send('GET Accounts/enum/account_type')).body.Customer).toBe('Customer');
  expect((await lin.send('GET Accounts/enum/account_type')).body.Customer).toBe('Kunde');
  // A name is free text and has no options, so there is nothing to find.
  expect((await lin.send('GET Accounts/enum/name')).status).toBe(404);
});

it('possible duplicates are found by name and by address', async () => {
  const find = async (module: string, body: unknown) =>
    (await sally.send(`POST ${module}/duplicateCheck`, { body })).body.records.map(
      ({ id }: { id: string }) => id,
    );
  // Part of the name is enough, in small or capital letters.
  expect(await find('Accounts', { name: 'harbour' })).toEqual(['bakery']);
  expect(await find('Contacts', { first_name: 'Jon', last_name: 'Bell' })).toEqual(['c3']);
  // With its own id in the request, a saved record isn't reported as a duplicate of itself.
  expect(await find('Contacts', { id: 'c3', first_name: 'Jon', last_name: 'Bell' })).toEqual([]);
});
