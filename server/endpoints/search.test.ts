/*
 * Tests search, recently viewed records and mail recipients against a small set of accounts,
 * contacts and leads. One server serves all tests, so viewed marks and new addresses remain for
 * the tests that follow. Different users sign in where the result depends on what they may see.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

const key = { id: 't1', name: 'Key customer' };

/**
 * `quiet` has its own rule that withholds the phone number, and `bold` has markup in its name.
 * These two serve the tests of rights and of escaping.
 */
const data = {
  records: {
    Accounts: [
      { id: 'bakery', name: 'Harbour Bakery', assigned_user_id: 'user-sally', tag: [key], my_favorite: true },
      { id: 'bold', name: 'Studio <b>Bold</b>', phone_office: '+351 21 000' },
      {
        id: 'quiet',
        name: 'Quiet Mill',
        phone_office: '+351 99 777',
        _acl: { fields: { phone_office: { read: 'no' } } },
      },
    ],
    Contacts: [
      { id: 'ines', first_name: 'Inês', last_name: 'Baker', email: [{ email_address: 'ines@b.example' }] },
    ],
    Leads: [{ id: 'lead', last_name: 'Bakewell' }],
  },
  links: {},
};

let server: TestServer;
let sally: TestClient;

beforeAll(async () => {
  server = await startServer({ data });
  sally = await server.signIn('sally');
});
afterAll(() => server.close());

const search = async (client: TestClient, query: object, body: object = {}) =>
  (await client.send('POST globalsearch', { query: { ...query }, body })).body;
/**
 * Sorted by id, so the cases check what is found and not how it is ranked.
 */
const found = ({ records }: { records: { id: string }[] }) => records.map(({ id }) => id).sort();

// `baker INES` has to match across first and last name, without regard to case or accent; `Harbour
// Bakery` contains only the first word. The comma case differs from the favourite case: text
// without any word finds nothing, while empty text leaves the choice to the facets.
it.each<[name: string, query: object, facets: object, ids: string[]]>([
  ['part of a word, in every module', { q: 'bake' }, {}, ['bakery', 'ines', 'lead']],
  ['every word, in any field', { q: 'baker INES' }, {}, ['ines']],
  ['a phone number, however it is written', { q: '(+351)21-0 00' }, {}, ['bold']],
  ['nothing by a comma alone', { q: ' , ' }, {}, []],
  ['one module', { q: 'bake', module_list: 'Accounts' }, {}, ['bakery']],
  ['no text but a favourite', { q: '' }, { agg_filters: { favorite_link: true } }, ['bakery']],
  [
    'what is assigned to the user',
    {},
    { agg_filters: { assigned_user_id: true, modules: ['Accounts'] } },
    ['bakery'],
  ],
  ['a tag', {}, { tag_filters: ['t1'] }, ['bakery']],
])('a search finds %s', async (_name, query, facets, ids) => {
  expect(found(await search(sally, query, facets))).toEqual(ids);
});

it('found words are highlighted, and the entered text is escaped', async () => {
  const { records, total, next_offset } = await search(sally, { q: 'bold' });
  // The only hit is on the first page, and -1 says that no other page follows.
  expect([total, next_offset]).toEqual([1, -1]);
  // The tags stored in the name come back as text. Only the `strong` around the found word is real
  // markup.
  expect(records[0]._highlights.name).toEqual(['Studio &lt;b&gt;<strong>Bold</strong>&lt;/b&gt;']);
});

it('a search leaves out records that the user may not see', async () => {
  expect(found(await search(await server.signIn('lin'), { q: 'bake' }))).toEqual(['bakery', 'ines']);
  // The phone field is named outright, yet sally gets nothing, because naming a field does not
  // lift its read rule. That max finds the record shows that the words do match.
  const query = { q: '99 777', search_fields: 'name,phone_office' };
  expect(found(await search(sally, query))).toEqual([]);
  expect(found(await search(await server.signIn('max'), query))).toEqual(['quiet']);
});

it('recently viewed records come first', async () => {
  // `bold` is viewed twice with `ines` in between. It must move to the front and appear once, or
  // it would also take the second of the two places.
  for (const record of ['Accounts/bold', 'Contacts/ines', 'Accounts/bold']) {
    await sally.send(`GET ${record}`, { query: { viewed: 1 } });
  }
  const { body } = await sally.send('GET recent', {
    query: { module_list: 'Accounts,Contacts', max_num: 2 },
  });
  expect(body.records).toMatchObject([
    { id: 'bold', _module: 'Accounts', _last_viewed_date: expect.any(String) },
    { id: 'ines' },
  ]);
});

it('recipients are found by name or address, and a new address is only added once', async () => {
  const { body } = await sally.send('GET Mail/recipients/find', { query: { q: 'ines@', max_num: 5 } });
  expect(body.records).toMatchObject([{ id: 'ines', email: [{ email_address: 'ines@b.example' }] }]);
  const enter = async (email_address: string) =>
    (await sally.send('POST EmailAddresses', { body: { email_address } })).body.id;
  // Another spelling of a known address must return the id that the contact already uses.
  expect(await enter('INES@b.example')).toBe(body.records[0].email[0].email_address_id);
  // The calls run one after the other, so the second must find the address that the first has
  // added.
  expect(await enter('new@b.example')).toBe(await enter('new@b.example'));
});
