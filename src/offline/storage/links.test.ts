import { beforeEach, describe, expect, test } from 'vitest';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { membersOf } from '../../framework/utils/members';
import type { LogRow } from '../sql/log-row';
import type { LinkPath } from './offline-storage';
import type { PushOutcome } from './push-outcome';
import { createTestStorage, SERVER_TIME, type TestStorage } from './test-storage';

let device: TestStorage;

beforeEach(async () => {
  device = await createTestStorage();
});

const names = {
  Accounts: 'Sails',
  Contacts: 'Ann Lee',
  Calls: 'Ring',
  Documents: 'Terms',
  Opportunities: 'Deal',
  Purchases: 'Oven',
  Users: 'Max',
};
type Module = keyof typeof names;

const save = (module: string, ...records: { id: string; [field: string]: unknown }[]) =>
  device.storage.copies.saveRecords({
    module,
    records: records.map((record) => ({ date_modified: SERVER_TIME, ...record })),
  });
const related = async (path: LinkPath) =>
  (await device.storage.records.listRelated(path, {})).map(({ id }) => id);
const read = (module: string, id: string) => device.storage.records.read(module, id);

/** A kind of relationship: a link, the link in the other direction, and what the records show of each other. */
const KINDS: [
  kind: string,
  from: [Module, string],
  to: [Module, string],
  shown: [Record<string, string | null>, Record<string, string | null>],
][] = [
  [
    'pairs with a main one',
    ['Accounts', 'contacts'],
    ['Contacts', 'accounts'],
    [{}, { account_id: '1', account_name: 'Sails' }],
  ],
  ['pairs', ['Opportunities', 'contacts'], ['Contacts', 'opportunities'], [{}, {}]],
  [
    'a parent of one module',
    ['Accounts', 'opportunities'],
    ['Opportunities', 'accounts'],
    [{}, { account_id: '1', account_name: 'Sails' }],
  ],
  [
    'a parent of any module',
    ['Accounts', 'calls'],
    ['Calls', 'accounts'],
    [{}, { parent_type: 'Accounts', parent_id: '1', parent_name: 'Sails' }],
  ],
  [
    'a parent of the same module',
    ['Contacts', 'direct_reports'],
    ['Contacts', 'reports_to_link'],
    [{}, { reports_to_id: '1', reports_to_name: 'Ann Lee' }],
  ],
  [
    'pairs of a machine and its parts',
    ['Purchases', 'parts'],
    ['Purchases', 'machine'],
    [{}, { machine_id: '1', machine_name: 'Oven' }],
  ],
  [
    'pairs with a single partner',
    ['Opportunities', 'contract'],
    ['Documents', 'opportunities'],
    [
      { contract_id: '2', contract_name: 'Terms' },
      { opportunity_id: '1', opportunity_name: 'Deal' },
    ],
  ],
  [
    'pairs of a former machine and the one that replaces it',
    ['Purchases', 'successor'],
    ['Purchases', 'former'],
    [
      { successor_id: '2', successor_name: 'Oven', former_id: null },
      { former_id: '1', former_name: 'Oven', successor_id: null },
    ],
  ],
  [
    'pairs of equals',
    ['Contacts', 'deputy'],
    ['Contacts', 'deputy'],
    [
      { deputy_id: '2', deputy_name: 'Ann Lee' },
      { deputy_id: '1', deputy_name: 'Ann Lee' },
    ],
  ],
];

describe.each(KINDS)('%s', (_kind, [module, link], [otherModule, back], [shown, otherShown]) => {
  const path = { module, id: '1', link };
  const pathBack = { module: otherModule, id: '2', link: back };

  beforeEach(async () => {
    await save(module, { id: '1', name: names[module] });
    await save(otherModule, { id: '2', name: names[otherModule] });
  });

  test.each([
    ['this', path, '2'],
    ['the other', pathBack, '1'],
  ])(
    'a link made from %s side is visible from both, until it is removed or undone',
    async (_side, from, to) => {
      const { storage } = device;
      await storage.changes.link(from, to);
      expect([await related(path), await related(pathBack)]).toEqual([['2'], ['1']]);
      expect(await read(module, '1')).toMatchObject(shown);
      expect(await read(otherModule, '2')).toMatchObject(otherShown);
      expect(await storage.records.readRelated(from, to)).toMatchObject({ id: to });

      // Linking them again changes nothing.
      await storage.changes.link(from, to);
      const [{ _tx_uid: txId = '' } = {}, ...others] = await storage.log.readTransactions({ limit: 10 });
      expect(others).toEqual([]);
      await storage.log.rollbackTransaction(txId);
      expect([await related(path), await related(pathBack)]).toEqual([[], []]);

      await storage.changes.link(from, to);
      await storage.changes.unlink(from, to);
      expect([await related(path), await related(pathBack)]).toEqual([[], []]);
      const parted = await read(otherModule, '2');
      for (const field of Object.keys(otherShown)) expect(parted?.[field] || '').toBe('');
    },
  );

  test('a complete answer adds and removes links, but not those that wait to be sent', async () => {
    const { storage } = device;
    const record = { id: '2', name: names[otherModule], date_modified: SERVER_TIME };
    const answer = { module: otherModule, owner: path, isComplete: true };
    expect(await storage.copies.saveRecords({ ...answer, records: [record] })).toBe(true);
    expect(await related(path)).toEqual(['2']);
    expect(await storage.copies.saveRecords({ ...answer, records: [record] })).toBe(false);
    await storage.copies.saveRecords({ ...answer, records: [] });
    expect(await related(path)).toEqual([]);

    await storage.changes.link(path, '2');
    await storage.copies.saveRecords({ ...answer, records: [] });
    expect(await related(path)).toEqual(['2']);
    await storage.changes.unlink(path, '2');
    await storage.copies.saveRecords({ ...answer, records: [record] });
    expect(await related(path)).toEqual([]);
  });
});

describe('pairs', () => {
  const deal = { module: 'Opportunities', id: 'o1', link: 'contacts' };
  const otherDeal = { ...deal, id: 'o2' };

  /** Changes how the server describes the relationship between opportunities and contacts. */
  async function describePairs(relationship: object, field?: FieldDefinition): Promise<void> {
    const { metadata, storage } = device;
    Object.assign(metadata.relationships?.opportunities_contacts ?? {}, relationship);
    if (field) Object.assign(metadata.modules?.Contacts?.fields ?? {}, { [field.name]: field });
    await storage.setup.drop();
    await storage.setup.migrate(metadata, { serverTime: SERVER_TIME });
    await save('Opportunities', { id: 'o1', name: 'Deal' }, { id: 'o2', name: 'Other' });
    await save('Contacts', { id: 'c1', name: 'Ann' }, { id: 'c2', name: 'Bob' });
  }

  test.each([
    ['many-to-many', { o1: ['c1', 'c2'], o2: ['c1'] }],
    ['one-to-many', { o1: ['c2'], o2: ['c1'] }],
    ['one-to-one', { o1: ['c2'], o2: ['c1'] }],
  ])('of the type %s allow each record the right number of partners', async (relationship_type, expected) => {
    await describePairs({ relationship_type });
    await device.storage.changes.link(deal, 'c1');
    await device.storage.changes.link(otherDeal, 'c1');
    await device.storage.changes.link(deal, 'c2');
    const partners = { o1: (await related(deal)).sort(), o2: await related(otherDeal) };
    expect(partners).toEqual(expected);
  });

  test('store and send the extra fields of the relationship', async () => {
    await describePairs(
      {},
      {
        name: 'deal_info',
        type: 'link',
        link_type: 'relationship_info',
        link: 'opportunities',
        relationship_fields: { id: 'deal_role_id', contact_role: 'deal_role' },
      },
    );
    const { storage } = device;
    await storage.changes.link(deal, 'c1', { deal_role: 'Buyer' });
    expect(await storage.records.listRelated(deal, {})).toMatchObject([{ id: 'c1', deal_role: 'Buyer' }]);
    await storage.changes.updateRelated(deal, { id: 'c1', deal_role: 'Chef' });
    expect(await storage.records.readRelated(deal, 'c1')).toMatchObject({ deal_role: 'Chef' });
    const sent = (await storage.log.readTransactions({ limit: 10 })).map(
      (row) => membersOf(membersOf(row._tx_updated_fields).deal_role).after,
    );
    expect(sent).toEqual(['Chef', 'Buyer', undefined]);
    await storage.changes.unlink(deal, 'c1');
    await storage.changes.updateRelated(deal, { id: 'c1', deal_role: 'Cook' });
    expect(await storage.records.readRelated(deal, 'c1')).toBeUndefined();
  });

  test('within one module are found from either record, until they are removed', async () => {
    const { metadata, storage } = device;
    const pairs = {
      relationship_type: 'many-to-many',
      join_table: 'friends',
      join_key_lhs: 'a_id',
      join_key_rhs: 'b_id',
    };
    Object.assign(metadata.relationships?.contact_direct_reports ?? {}, pairs);
    await storage.setup.migrate(metadata, { serverTime: SERVER_TIME });
    await save('Contacts', { id: 'c1', name: 'Ann' }, { id: 'c2', name: 'Bob' });
    const friends = (id: string) => ({ module: 'Contacts', id, link: 'direct_reports' });
    await storage.changes.link(friends('c1'), 'c2');
    expect([await related(friends('c1')), await related(friends('c2'))]).toEqual([['c2'], ['c1']]);
    await storage.changes.unlink(friends('c2'), 'c1');
    expect([await related(friends('c1')), await related(friends('c2'))]).toEqual([[], []]);
  });

  const choose = () => device.storage.changes.update('Opportunities', { id: 'o2', contract_id: 'd1' });
  const link = () =>
    device.storage.changes.link({ module: 'Documents', id: 'd1', link: 'opportunities' }, 'o2');

  test.each<
    [what: string, outcome: PushOutcome | undefined, shown: unknown[], change?: () => Promise<unknown>]
  >([
    ['undoes the choice', undefined, ['o1', 'o2', 'd1', 'd2']],
    ['undoes the link', undefined, ['o1', 'o2', 'd1', 'd2'], link],
    [
      'prefers what a colleague has chosen',
      { kind: 'given up', record: { contract_id: 'd3' } },
      ['o1', '', 'd1', 'd3'],
    ],
    [
      'prefers what a colleague has entered',
      { kind: 'given up', record: { contract_id: 'd1' } },
      ['o2', '', '', 'd1'],
    ],
    ['learns that the record was deleted', { kind: 'gone' }, ['o1', expect.anything(), 'd1', undefined]],
    ['learns that a linked record was deleted', { kind: 'gone' }, ['o1', 'o2', 'd1', 'd2'], link],
  ])(
    'with a single partner take it away from the record that had it, until the user %s',
    async (_what, outcome, shown, change = choose) => {
      await save('Documents', { id: 'd1', name: 'Terms' }, { id: 'd2', name: 'Draft' });
      await save('Opportunities', { id: 'o1', contract_id: 'd1' }, { id: 'o2', contract_id: 'd2' });
      await change();
      const look = async () => {
        const documents = await Promise.all(['d1', 'd2'].map((id) => read('Documents', id)));
        const deals = await Promise.all(['o1', 'o2'].map((id) => read('Opportunities', id)));
        return [...documents.map((each) => each?.opportunity_id), ...deals.map((each) => each?.contract_id)];
      };
      expect(await look()).toEqual(['o2', '', '', 'd1']);
      const [row] = await device.storage.log.readTransactions({ limit: 1 });
      const { log } = device.storage;
      if (outcome) await log.resolve(row as LogRow, outcome);
      else await log.rollbackTransaction(String(row?._tx_uid));
      expect(await look()).toEqual(shown);
    },
  );

  test('with a main partner show the next one when the main partner is removed', async () => {
    const account = (id: string) => ({ module: 'Accounts', id, link: 'contacts' });
    await save('Accounts', { id: 'a1', name: 'Sails' }, { id: 'a2', name: 'Bakery' });
    await save('Contacts', { id: 'c1', account_id: 'a1', account_name: 'Sails' });
    await device.storage.changes.link(account('a2'), 'c1');
    expect(await read('Contacts', 'c1')).toMatchObject({ account_id: 'a2', account_name: 'Bakery' });
    await device.storage.changes.unlink(account('a2'), 'c1');
    expect(await read('Contacts', 'c1')).toMatchObject({ account_id: 'a1', account_name: 'Sails' });

    await device.storage.changes.update('Contacts', { id: 'c1', account_id: 'a2', account_name: 'Bakery' });
    expect([await related(account('a1')), await related(account('a2'))]).toEqual([[], ['c1']]);
  });
});

test('a call shows the module of its parent, even if the server does not say which value to store', async () => {
  const { metadata, storage } = device;
  const roles = { relationship_role_columns: [], relationship_role_column_value: null };
  Object.assign(metadata.relationships?.account_calls ?? {}, roles);
  await storage.setup.migrate(metadata, { serverTime: SERVER_TIME });
  await save('Accounts', { id: 'a1', name: 'Sails' });
  await save('Calls', { id: 'k1', name: 'Ring' });
  await storage.changes.link({ module: 'Accounts', id: 'a1', link: 'calls' }, 'k1');
  expect(await read('Calls', 'k1')).toMatchObject({ parent_type: 'Accounts', parent_name: 'Sails' });
});

test.each(['Contacts', 'Opportunities'])(
  "in %s, the name of an account that the device doesn't have is unknown, not empty",
  async (module) => {
    const place = { module, id: '2', link: 'accounts' };
    await save(module, { id: '2', account_id: '', account_name: '' });
    await device.storage.changes.link(place, 'elsewhere');
    expect(await read(module, '2')).toMatchObject({ account_id: 'elsewhere', account_name: null });
    await device.storage.changes.unlink(place, 'elsewhere');
    expect(await read(module, '2')).toMatchObject({ account_id: '', account_name: '' });
  },
);

test('a new name appears wherever the record is named', async () => {
  const { storage } = device;
  await save('Accounts', { id: 'a1', name: 'Sails' });
  await save('Contacts', { id: 'c1', account_id: 'a1', account_name: 'Sails' });
  await save('Opportunities', { id: 'o1', account_id: 'a1', account_name: 'Sails' });
  await save('EmailParticipants', { id: 'e1', parent_id: 'a1', parent_name: 'Sails' });
  await save('Meetings', { id: 'm1', parent_type: 'Contacts', parent_id: 'c1', parent_name: 'Lee' });
  await storage.changes.update('Accounts', { id: 'a1', name: 'Masts' });
  await storage.changes.update('Contacts', { id: 'c1', name: 'Hall' });
  const others = [read('Contacts', 'c1'), read('Opportunities', 'o1'), read('EmailParticipants', 'e1')];
  expect(await Promise.all([...others, read('Meetings', 'm1')])).toMatchObject([
    { account_name: 'Masts' },
    { account_name: 'Masts' },
    { parent_name: 'Masts' },
    { parent_name: 'Hall' },
  ]);
});
