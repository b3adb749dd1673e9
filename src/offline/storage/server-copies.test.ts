/*
 * Exercises the device's copies of server records against a fresh test storage: what a save
 * reports, what reading gives back, and which of two conflicting versions wins. Many tests save a
 * first state, note `copies.changeCount`, make a change and then save an answer with the noted
 * count as `askedAt`, as if it had been requested before the change. Such a late answer must not
 * undo the change, while the same answer with the present count replaces it. Others cover lists
 * that arrive in part, hidden values, order, and the rows that a form's changes leave in the log.
 */
import { range } from 'lodash-es';
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { listOf, membersOf } from '../../framework/utils/members';
import type { OfflineStorage } from './offline-storage';
import { createTestStorage, keepQuotes, SERVER_TIME, type TestStorage } from './test-storage';

let device: TestStorage;
/**
 * The `test.each` tables are built before `beforeEach` has run, so their entries use this variable
 * inside functions only. Reading it directly in a table would give undefined.
 */
let storage: OfflineStorage;

beforeEach(async () => {
  device = await createTestStorage();
  ({ storage } = device);
});

const date_modified = SERVER_TIME;
/**
 * Holds one value of many kinds, as each can go wrong in its own way: decimal text, a boolean, a
 * leap day, lists, rights. The tag's name has both a single and a double quote, which careless
 * quoting would break.
 */
const account = {
  id: 'a1',
  name: 'Sails',
  date_modified,
  employees: 5,
  annual_revenue: '150.00',
  on_credit_hold: false,
  customer_since: '2020-02-29',
  interests: ['Rope', 'Sails'],
  email: [{ email_address: 'a@sails.example', primary_address: true }],
  tag: [{ id: 't1', name: 'O\'Neill "4"' }],
  _acl: { fields: { name: { write: 'no' } } },
  _erased_fields: ['website'],
  locked_fields: ['name'],
};

test('a record is read as the server sent it', async () => {
  expect(await storage.copies.saveRecords({ module: 'Accounts', records: [account] })).toBe(true);
  // The amount comes as the text '150.00' and is read as the number 150, hence the one exception
  // to the comparison.
  expect(await storage.records.read('Accounts', 'a1')).toMatchObject({ ...account, annual_revenue: 150 });
  // Only single records have booleans.
  expect(await storage.records.list('Accounts', {})).toMatchObject([{ id: 'a1', on_credit_hold: 0 }]);
});

// The same account is saved twice, and the answer to the second save tells whether anything
// differs. The date is equal in all cases, so it can't serve as a shortcut: 6 employees instead of
// 5 must be noticed, but '5' instead of 5 must not.
test.each([
  ['nothing', {}, false],
  ['an equal number as text', { employees: '5' }, false],
  ['another value with the same date', { employees: 6 }, true],
  ['another list of the same length', { interests: ['Rope', 'Masts'] }, true],
  ['other rights', { _acl: { fields: {} } }, true],
  ['a favorite', { my_favorite: true }, true],
])('%s is a change: %s', async (_name, change, isDifferent) => {
  await storage.copies.saveRecords({ module: 'Accounts', records: [account] });
  expect(await storage.copies.saveRecords({ module: 'Accounts', records: [{ ...account, ...change }] })).toBe(
    isDifferent,
  );
});

test.each([
  ['module', { Accounts: { fields: { annual_revenue: { read: 'no' } } } }, {}],
  ['record', {}, { annual_revenue: { read: 'no' } }],
])(
  'a value that the rights of the %s hide is not taken for that of a newer version',
  async (_of, acl, fields) => {
    // Takes the amount out of the newer version, as the server leaves out what the user may not
    // see. The rights come either with the record here or from the user's module rights below.
    const { annual_revenue, ...newer } = {
      ...account,
      date_modified: '2024-05-02T08:00:00Z',
      _acl: { fields },
    };
    // The amount has to be stored while it is still visible. Otherwise the null at the end would
    // not show that the device forgot it.
    await storage.copies.saveRecords({ module: 'Accounts', records: [account] });
    app.user.set({ acl });
    await storage.copies.saveRecords({ module: 'Accounts', records: [newer] });
    expect(await storage.records.read('Accounts', 'a1')).toMatchObject({
      annual_revenue: null,
      employees: 5,
    });
  },
);

test('the guests of a meeting are stored with it in their order, and removed with it', async () => {
  const guest = (id: string, _link: string) => ({ id, name: id, last_name: id, date_modified, _link });
  // Only the offset of the contacts varies. With -1 a link has no further page, so a guest of that
  // link who is missing from the records is no longer invited.
  const meeting = (records: object[], next = -1) => ({
    id: 'm1',
    name: 'Plan',
    date_modified,
    invitees: { records, next_offset: { users: -1, contacts: next, leads: -1 } },
  });
  const save = (records: object[], next?: number) =>
    storage.copies.saveRecords({ module: 'Meetings', records: [meeting(records, next)] });
  const listGuests = async () => {
    const meeting = await storage.records.read('Meetings', 'm1');
    return [meeting?.invitees ?? []]
      .flat()
      .map((guest) => `${membersOf(guest)._link}/${membersOf(guest).id}`);
  };
  await save([guest('zoe', 'users'), guest('ann', 'contacts'), guest('bob', 'contacts')]);
  // Zoe was sent first but is read last, so the order is not that of the answer.
  expect(await listGuests()).toEqual(['contacts/ann', 'contacts/bob', 'users/zoe']);
  // There are more contacts on the next page, so the present ones stay.
  await save([guest('zoe', 'users')], 1);
  expect(await listGuests()).toHaveLength(3);
  // Now all offsets are -1, so the answer is the whole list: Bob and Zoe aren't in it and go.
  await save([guest('ann', 'contacts')]);
  expect(await listGuests()).toEqual(['contacts/ann']);
});

test('comments from the same second stay in the order in which they were written', async () => {
  // All comments get the same date, so it can't decide their order. Their ids don't either: c9,
  // c5, c7, c1 is neither ascending nor descending.
  const write = (...ids: string[]) =>
    ids.map((id) => ({ _link: 'commentlog_link', id, entry: id, date_entered: SERVER_TIME }));
  const deal = { id: 'o1', name: 'Oven', commentlog: { records: write('c9', 'c5'), next_offset: -1 } };
  await storage.copies.saveRecords({ module: 'Opportunities', records: [deal], isWhole: true });
  // The first two comments come from the server, these two from the device. They are awaited one
  // by one, since the order of writing is what counts.
  for (const comment of write('c7', 'c1')) {
    await storage.changes.update('Opportunities', { id: 'o1', commentlog_link: { create: [comment] } });
  }
  const stored = await storage.records.read('Opportunities', 'o1');
  expect(listOf(stored?.commentlog).map((comment) => membersOf(comment).entry)).toEqual([
    'c9',
    'c5',
    'c7',
    'c1',
  ]);
});

test.each<[why: string, next: object, change: () => unknown, isKnown: boolean]>([
  ['the server has sent all', {}, () => {}, true],
  ['there are more to come', { contacts: 1 }, () => {}, false],
  [
    'the user may see more since then',
    {},
    () => {
      // The rights are replaced before the check, so that it runs with the new ones.
      app.user.set({ acl: { Contacts: {} } });
      return storage.setup.check(device.metadata);
    },
    false,
  ],
  [
    'they were removed to make room',
    {},
    async () => {
      // With a limit of 0, compacting has to remove contacts. Ann is stored and linked first, so
      // the meeting really has a guest that the device then loses, and an empty list would be
      // wrong.
      app.config.offline.dbLimits = { default: 0, modules: {} };
      const modules = [{ moduleName: 'Contacts', recordsCount: 1 }];
      await storage.copies.saveRecords({ module: 'Contacts', records: [{ id: 'ann', date_modified }] });
      await storage.copies.link({ module: 'Meetings', id: 'm1', link: 'contacts' }, 'ann');
      await storage.space.compact({ modules, expirationDate: SERVER_TIME });
    },
    false,
  ],
])('whether a meeting without guests is known to have none, if %s', async (_why, next, change, isKnown) => {
  // `next` is spread last, so that its offset for contacts replaces the -1.
  const invitees = { records: [], next_offset: { users: -1, contacts: -1, leads: -1, ...next } };
  await storage.copies.saveRecords({ module: 'Meetings', records: [{ id: 'm1', date_modified, invitees }] });
  await change();
  const meeting = await storage.records.read('Meetings', 'm1');
  // An empty list states that there are no guests, undefined that the device can't tell. The list
  // has a single offset, although the server sent one for each link.
  expect(meeting?.invitees).toEqual(isKnown ? { records: [], next_offset: -1 } : undefined);
});

test('a quote shows all of its line items in their order', async () => {
  await keepQuotes(storage);
  // Positions run from 0 to 24. Sorted by their ids as text, p10 would come before p2, so only
  // sorting by position as a number passes.
  const items = range(25).map((position) => ({ id: `p${position}`, _link: 'products', position }));
  const group = { id: 'g1', _link: 'product_bundles', product_bundle_items: { records: items } };
  await storage.copies.saveRecords({
    module: 'Quotes',
    records: [{ id: 'q1', bundles: { records: [group] } }],
  });
  const quote = await storage.records.read('Quotes', 'q1');
  const [stored] = listOf(quote?.bundles);
  expect(listOf(stored?.product_bundle_items).map(({ position }) => position)).toEqual(range(25));
});

const contacts = { module: 'Accounts', id: 'a1', link: 'contacts' };
const ann = { id: 'ann', name: 'Ann', last_name: 'Ann', date_modified };

// `before` is what the server answered without the change, and `after` the ids that must remain
// when that answer arrives late.
test.each<[change: string, before: Attributes[], make: () => Promise<unknown>, after: string[]]>([
  ['a new link', [], () => storage.copies.link(contacts, 'ann'), ['ann']],
  ['a removed link', [ann], () => storage.copies.unlink(contacts, 'ann'), []],
  [
    'a record that was created through a link',
    [],
    () => storage.copies.saveRecords({ module: 'Contacts', records: [ann], owner: contacts, isChange: true }),
    ['ann'],
  ],
  [
    'a link that had waited on the device',
    [],
    async () => {
      // Once accepted, the change no longer waits to be sent, yet the older answer still lacks the
      // link. So waiting changes alone can't protect it.
      await storage.changes.link(contacts, 'ann');
      const { row } = (await storage.log.next()) ?? {};
      if (row) await storage.log.resolve(row, { kind: 'accepted' });
    },
    ['ann'],
  ],
])('an answer from before %s does not undo it', async (_change, before, make, after) => {
  await storage.copies.saveRecords({ module: 'Accounts', records: [account] });
  await storage.copies.saveRecords({ module: 'Contacts', records: [ann] });
  const answer = { module: 'Contacts', records: before, owner: contacts, isComplete: true };
  await storage.copies.saveRecords(answer);
  // Must be read before `make()`, or the answer would count as one that knows the change.
  const askedAt = storage.copies.changeCount;
  await make();
  await storage.copies.saveRecords({ ...answer, askedAt });
  const listContacts = async () => (await storage.records.listRelated(contacts, {})).map(({ id }) => id);
  expect(await listContacts()).toEqual(after);
  // A later answer knows the change, and what colleagues have done since.
  await storage.copies.saveRecords({ ...answer, askedAt: storage.copies.changeCount });
  // The same content now wins: a new link disappears again, and a removed one returns.
  expect(await listContacts()).toEqual(before.length ? ['ann'] : []);
});

test.each([
  ['opportunities', 'Opportunities', 'account_id'],
  ['calls', 'Calls', 'parent_id'],
])('an answer from before one of the %s was moved does not move it back', async (link, module, field) => {
  const { copies, records } = storage;
  // Both accounts have a list for the same link, but a record names one parent in its column, so
  // it can be in only one of them.
  const owners = ['a1', 'a2'].map((id) => ({ module: 'Accounts', id, link }));
  await copies.saveRecords({ module: 'Accounts', records: owners.map(({ id }) => ({ ...account, id })) });
  const childOf = (id: string) => ({ id: 'r1', date_modified, parent_type: 'Accounts', [field]: id });
  const listEach = async () => {
    const lists = await Promise.all(owners.map((owner) => records.listRelated(owner, {})));
    // Shows the parent that each found record names, grouped by the account that lists it. [[],
    // ['a2']] means that both the list and the column agree on the move.
    return lists.map((found) => found.map((record) => record[field]));
  };
  // Says that the first account has the record and the second has none, both as complete lists.
  // When late, the first must not fetch the record back, and the second must not drop it.
  const saveLists = async (askedAt: number) => {
    for (const [index, owner] of owners.entries()) {
      const found = index ? [] : [childOf('a1')];
      await copies.saveRecords({ module, records: found, owner, isComplete: true, askedAt });
    }
  };
  await saveLists(copies.changeCount);
  const askedAt = copies.changeCount;
  await copies.saveRecords({ module, records: [childOf('a2')], isChange: true });
  await saveLists(askedAt);
  expect(await listEach()).toEqual([[], ['a2']]);
  // Then a colleague moves it back.
  await saveLists(copies.changeCount);
  expect(await listEach()).toEqual([['a1'], []]);
});

const revenue = { module: 'Opportunities', id: 'o1', link: 'revenuelineitems' };
const ofDeal = { opportunity_id: 'o1', currency_id: '-99' };

// The deal starts with 100 + 20 = 120. Changing r1 to 130 gives 150, losing r1 leaves 20, and
// linking r3 gives 123.
test.each<[change: string, make: () => Promise<unknown>, amount: number]>([
  [
    'changed',
    () =>
      storage.copies.saveRecords({
        module: 'RevenueLineItems',
        records: [{ ...ofDeal, id: 'r1', likely_case: 130 }],
        isChange: true,
      }),
    150,
  ],
  ['deleted', () => storage.copies.remove('RevenueLineItems', ['r1'], { isChange: true }), 20],
  ['linked', () => storage.copies.link(revenue, 'r3'), 123],
  ['unlinked', () => storage.copies.unlink(revenue, 'r1', { isChange: true }), 20],
])(
  'an answer from before a line item was %s does not bring back the former amount of its deal',
  async (_change, make, amount) => {
    const { copies, records } = storage;
    const items = { r1: 100, r2: 20, r3: 3 };
    const deal = { id: 'o1', currency_id: '-99', amount: 120, total_revenue_line_items: 2, date_modified };
    // The default is evaluated at each call, so without a second argument the answer counts as a
    // present one.
    const receive = (record: Attributes, askedAt = copies.changeCount) =>
      copies.saveRecords({ module: 'Opportunities', records: [record], isWhole: true, askedAt });
    // r3 starts without a deal, so that the case that links it has something to add.
    await copies.saveRecords({
      module: 'RevenueLineItems',
      records: Object.entries(items).map(([id, likely_case]) => ({
        ...{ ...ofDeal, id, likely_case },
        ...(id === 'r3' && { opportunity_id: '' }),
      })),
    });
    await receive(deal);
    const askedAt = copies.changeCount;
    await make();
    await receive(deal, askedAt);
    expect(await records.read('Opportunities', 'o1')).toMatchObject({ amount });
    // A later answer knows the change, and what colleagues have done since.
    await receive({ ...deal, amount: 500 });
    expect(await records.read('Opportunities', 'o1')).toMatchObject({ amount: 500 });
  },
);

test('a deleted record does not return with an answer from before', async () => {
  const list = { module: 'Accounts', records: [account] };
  await storage.copies.saveRecords(list);
  const askedAt = storage.copies.changeCount;
  await storage.copies.remove('Accounts', ['a1']);
  await storage.copies.saveRecords({ ...list, askedAt });
  expect(await storage.records.read('Accounts', 'a1')).toBeUndefined();
  // The user may see it again later.
  await storage.copies.saveRecords({ ...list, askedAt: storage.copies.changeCount });
  expect(await storage.records.read('Accounts', 'a1')).toMatchObject({ name: 'Sails' });
});

test('guests that a form adds, removes and creates are shown at once, and each is sent', async () => {
  const people = ['ann', 'bob'].map((id) => ({ id, name: id, last_name: id, date_modified }));
  await storage.copies.saveRecords({ module: 'Contacts', records: people });
  // `add` takes objects with an id as well as bare ids, as the update below shows.
  await storage.changes.create('Meetings', { id: 'm1', name: 'Plan', contacts: { add: [{ id: 'ann' }] } });
  await storage.changes.update('Meetings', {
    id: 'm1',
    contacts: { add: ['bob'], delete: ['ann'], create: [{ id: 'cid', last_name: 'cid' }] },
  });
  const guests = await storage.records.listCollection('Meetings', 'm1', 'invitees');
  expect(guests.map(({ id }) => id)).toEqual(['bob', 'cid']);
  // The log is read with the latest row first, so it is reversed to compare the rows in the order
  // of the changes.
  const rows = (await storage.log.readTransactions({ limit: 10 })).reverse();
  // Ann keeps two rows, 4 for adding and 5 for removing her. The new contact needs only one, as
  // its creation (1) already names the link.
  expect(rows.map((row) => [row._tx_action, row._tx_bean_id, row._tx_link])).toEqual([
    [1, 'm1', null],
    [4, 'ann', 'contacts'],
    [4, 'bob', 'contacts'],
    [5, 'ann', 'contacts'],
    [1, 'cid', 'contacts'],
  ]);
});

test.each([
  ['deleting a series removes all of its records', undefined, ['m9']],
  [
    'the first record of a series stays when the others are created again',
    { keepsFirst: true },
    ['m1', 'm9'],
  ],
])('%s', async (_what, options, left) => {
  // m1 is the first record and has no parent, while m2 and m3 name m1. The added m9 belongs to no
  // series and must survive in both cases.
  const series = ['', 'm1', 'm1'].map((repeat_parent_id, index) => ({
    id: `m${index + 1}`,
    repeat_parent_id,
  }));
  const records = [...series, { id: 'm9' }].map((meeting) => ({ ...meeting, name: 'Plan', date_modified }));
  await storage.copies.saveRecords({ module: 'Meetings', records });
  // Starts from m2, not from the first record, so the rest of the series has to be found through
  // the parent that it names.
  await storage.copies.deleteRecurrenceRecords('Meetings', 'm2', options);
  const ids = (await storage.records.list('Meetings', {})).map(({ id }) => id);
  expect(ids.sort()).toEqual(left);
});
