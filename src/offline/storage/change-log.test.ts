import { keyBy, map, mapValues, omit, sortBy } from 'lodash-es';
import { beforeEach, describe, expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { listOf, membersOf } from '../../framework/utils/members';
import { type LogRow, SyncActions } from '../sql/log-row';
import { listNewLinks } from './log/waiting-changes';
import type { OfflineStorage } from './offline-storage';
import type { PushOutcome } from './push-outcome';
import { SqlStorage } from './sql-storage';
import { createTestStorage, keepQuotes, type TestStorage } from './test-storage';

const EARLIER = '2024-05-01T08:00:00+00:00';
const LATER = '2024-05-02T08:00:00+00:00';
const account = { id: 'a1', name: 'Sails', employees: 5, date_modified: EARLIER };
const contacts = { module: 'Accounts', id: 'a1', link: 'contacts' };

let device: TestStorage;
let storage: OfflineStorage;

beforeEach(async () => {
  device = await createTestStorage();
  ({ storage } = device);
  const records = [account, { id: 'a2', name: 'Bakery', date_modified: EARLIER }];
  await storage.copies.saveRecords({ module: 'Accounts', records });
  const people = ['c1', 'c2'].map((id) => ({ id, last_name: id, date_modified: EARLIER }));
  await storage.copies.saveRecords({ module: 'Contacts', records: people, owner: { ...contacts, id: 'a2' } });
});

const read = (module: string, id: string) => storage.records.read(module, id);
const listLinked = async () => (await storage.records.listRelated(contacts, {})).map(({ id }) => id);

/** The waiting changes, oldest first: action, record, and the status with which the server refused it. */
async function listWaiting(): Promise<string[]> {
  const rows = await storage.log.readTransactions({ limit: 100 });
  return rows.reverse().map(describeRow);
}

function describeRow({ _tx_action, _tx_bean_id, _tx_error }: LogRow): string {
  const name = Object.entries(SyncActions).find(([, code]) => code === _tx_action)?.[0];
  return [name, _tx_bean_id, _tx_error].filter(Boolean).join(' ');
}

/** Answers the oldest change as the server would. */
async function answer(outcome: PushOutcome): Promise<void> {
  const next = await storage.log.next();
  if (!next) throw new Error('Nothing waits to be sent');
  await storage.log.resolve(next.row, outcome);
}

interface Case {
  change: () => Promise<unknown>;
  outcome: PushOutcome;
  waiting?: string[];
  /** What the device shows of the record afterwards; null when the record is gone. */
  record?: object | null;
  linked?: string[];
}

const refused: PushOutcome = { kind: 'failed', status: 422 };
const newer = { ...account, date_modified: LATER };

const CASES: Record<string, Case> = {
  'an accepted create': {
    change: () => storage.changes.create('Accounts', { id: 'a1', name: 'Masts' }),
    outcome: { kind: 'accepted', record: { ...newer, name: 'Masts', employees: 7 } },
    record: { name: 'Masts', employees: 7, _client_date_modified: LATER },
  },
  'an accepted update': {
    change: () => storage.changes.update('Accounts', { id: 'a1', name: 'Masts' }),
    outcome: { kind: 'accepted', record: { ...newer, name: 'Masts' } },
    record: { name: 'Masts', date_modified: LATER, _client_date_modified: LATER },
  },
  'an accepted delete': {
    change: () => storage.changes.delete('Accounts', 'a1'),
    outcome: { kind: 'accepted' },
    record: null,
  },
  'an accepted favorite': {
    change: () => storage.changes.favorite('Accounts', 'a1', true),
    outcome: { kind: 'accepted', record: { ...newer, my_favorite: true, following: true } },
    record: { my_favorite: 1, following: 1 },
  },
  'an accepted link': {
    change: () => storage.changes.link(contacts, 'c1'),
    outcome: { kind: 'accepted', owner: newer, record: { id: 'c1', account_id: 'a1', date_modified: LATER } },
    record: { date_modified: LATER },
    linked: ['c1'],
  },
  'an update that met another field': {
    change: () => storage.changes.update('Accounts', { id: 'a1', name: 'Masts' }),
    outcome: { kind: 'conflict', record: { ...newer, employees: 9 } },
    waiting: ['UPDATE a1 409'],
    record: { name: 'Masts', employees: 9, date_modified: LATER },
  },
  'an update that the server has already': {
    change: () => storage.changes.update('Accounts', { id: 'a1', name: 'Masts' }),
    outcome: { kind: 'conflict', record: { ...newer, name: 'Masts' } },
    record: { name: 'Masts', _client_date_modified: LATER },
  },
  'a create whose first answer was lost': {
    change: () => storage.sent.changes.create('Accounts', { id: 'a3', name: 'New', employees: 3 }),
    outcome: { kind: 'conflict', record: { id: 'a3', name: 'New', employees: 4, date_modified: LATER } },
  },
  'a delete of a record that was changed': {
    change: () => storage.changes.delete('Accounts', 'a1'),
    outcome: { kind: 'conflict', record: newer },
    waiting: ['DELETE a1 409'],
    record: null,
  },
  'an update of a record that is gone': {
    change: () => storage.changes.update('Accounts', { id: 'a1', name: 'Masts' }),
    outcome: { kind: 'gone' },
    record: null,
  },
  'a link to a record that is gone': {
    change: () => storage.changes.link(contacts, 'c1'),
    outcome: { kind: 'gone' },
    record: { name: 'Sails' },
  },
  'a new record of one that is gone': {
    change: () => storage.changes.createRelated(contacts, { id: 'c3', last_name: 'Lee' }),
    outcome: { kind: 'gone' },
    waiting: ['CREATE c3 404'],
    linked: ['c3'],
  },
  'a refused update': {
    change: () => storage.changes.update('Accounts', { id: 'a1', name: 'Masts' }),
    outcome: refused,
    waiting: ['UPDATE a1 422'],
    record: { name: 'Masts' },
  },
  'a lost connection': {
    change: () => storage.changes.update('Accounts', { id: 'a1', name: 'Masts' }),
    outcome: { kind: 'later' },
    waiting: ['UPDATE a1'],
    record: { name: 'Masts' },
  },
};

test.each(Object.entries(CASES))('%s', async (_name, { change, outcome, waiting = [], record, linked }) => {
  await change();
  await answer(outcome);
  expect(await listWaiting()).toEqual(waiting);
  const shown = await read('Accounts', 'a1');
  if (record === null) expect(shown).toBeUndefined();
  else expect(shown).toMatchObject(record ?? {});
  expect(await listLinked()).toEqual(linked ?? []);
});

test('a new record is sent together with its remaining links', async () => {
  await storage.changes.create('Accounts', { id: 'a3', name: 'New', contacts: { add: ['c1', 'c2'] } });
  await storage.changes.unlink({ ...contacts, id: 'a3' }, 'c2');
  const links = listNewLinks(await storage.log.list(), 'a3');
  expect(links.map((row) => [row._tx_link, row._tx_bean_id])).toEqual([['contacts', 'c1']]);
});

test('a value that a colleague added to a list is merged into every waiting change of the list', async () => {
  const [own, later, theirs] = ['Key customer', 'Fair', 'Abroad'].map((name) => ({ name }));
  await storage.changes.update('Accounts', { id: 'a1', tag: [own] });
  await storage.changes.update('Accounts', { id: 'a1', tag: [own, later] });
  await answer({ kind: 'conflict', record: { ...newer, tag: [theirs] } });
  const changes = (await storage.log.readTransactions({ limit: 9 })).map(
    ({ _tx_updated_fields }) => _tx_updated_fields,
  );
  expect(changes).toMatchObject([
    { tag: { before: [theirs], after: [own, theirs] } },
    { tag: { before: [own, theirs], after: [own, later, theirs] } },
  ]);
  expect(await read('Accounts', 'a1')).toMatchObject({ tag: [own, later, theirs] });
});

test('the last partner that the user has chosen stays when an earlier change meets a newer record', async () => {
  await storage.changes.update('Contacts', { id: 'c1', account_id: '', account_name: '' });
  await storage.changes.link(contacts, 'c1');
  const record = { id: 'c1', title: 'Chef', account_id: 'a2', account_name: 'Bakery', date_modified: LATER };
  await answer({ kind: 'conflict', record });
  const shown = { title: 'Chef', account_id: 'a1', account_name: 'Sails' };
  expect(await read('Contacts', 'c1')).toMatchObject(shown);
});

describe('while a change waits', () => {
  beforeEach(() => storage.changes.update('Accounts', { id: 'a1', name: 'Masts' }));

  test('no answer of the server changes or removes its record', async () => {
    expect(await storage.copies.saveRecords({ module: 'Accounts', records: [newer] })).toBe(false);
    expect(await storage.copies.remove('Accounts', ['a1', 'a2'])).toEqual(['a2']);
    const modules = [{ moduleName: 'Accounts', recordsCount: 5000 }];
    await storage.space.compact({ modules, expirationDate: LATER });
    expect(await read('Accounts', 'a1')).toMatchObject({ name: 'Masts' });
  });

  test('the answer to an earlier change does not overwrite its values', async () => {
    await storage.changes.update('Accounts', { id: 'a1', name: 'Oars', employees: 6 });
    await answer({ kind: 'accepted', record: { ...newer, name: 'Masts', industry: 'Boats' } });
    expect(await read('Accounts', 'a1')).toMatchObject({
      name: 'Oars',
      employees: 6,
      industry: 'Boats',
      date_modified: LATER,
    });
    expect(await storage.marks.read('Accounts', 10)).toEqual([]);
    await answer({ kind: 'accepted', record: newer });
    expect(await storage.marks.read('Accounts', 10)).toMatchObject([{ id: 'a1', action: 'update' }]);
  });
});

test('the user decides when a colleague has changed the start of a meeting, and the user its end', async () => {
  const meeting = { id: 'm1', date_start: '2026-03-02T10:00:00Z', date_end: '2026-03-02T11:00:00Z' };
  await storage.copies.saveRecords({ module: 'Meetings', records: [meeting] });
  await storage.changes.update('Meetings', { id: 'm1', date_end: '2026-03-02T12:00:00Z' });
  const row = (await storage.log.next())?.row as LogRow;
  expect(await storage.log.findConflicts(row, { ...meeting, name: 'theirs' })).toEqual([]);
  const moved = { ...meeting, date_start: '2026-03-02T08:00:00Z' };
  expect(await storage.log.findConflicts(row, moved)).toEqual(['date_start']);
});

test('what a change is sent with is left out if the device does not know it', async () => {
  const meeting = { id: 'm1', name: 'Tasting', date_start: EARLIER, date_modified: EARLIER };
  await storage.copies.saveRecords({ module: 'Meetings', records: [meeting] });
  await storage.changes.update('Meetings', { id: 'm1', date_start: LATER });
  const next = await storage.log.next();
  expect(Object.keys(next?.row._tx_updated_fields ?? {})).toEqual(['date_start']);
});

test('a waiting link does not block the other records of the same answer', async () => {
  await storage.changes.link(contacts, 'c1');
  const people = ['c1', 'c2'].map((id) => ({ id, title: 'Chef', date_modified: LATER }));
  await storage.copies.saveRecords({ module: 'Contacts', records: people });
  expect(await read('Contacts', 'c2')).toMatchObject({ title: 'Chef' });
});

test('saving an answer while the user saves a record loses neither', async () => {
  await Promise.all([
    storage.copies.saveRecords({ module: 'Accounts', records: [{ ...newer, employees: 9 }] }),
    storage.changes.update('Accounts', { id: 'a1', name: 'Masts' }),
  ]);
  expect(await read('Accounts', 'a1')).toMatchObject({ name: 'Masts', employees: 9 });
});

test('changes of a refused new record wait for it, and so do changes of records made from it', async () => {
  await storage.changes.create('Accounts', { id: 'a3', name: 'New' });
  await storage.changes.createRelated({ ...contacts, id: 'a3' }, { id: 'c3', last_name: 'Lee' });
  await storage.changes.update('Contacts', { id: 'c3', title: 'Chef' });
  await storage.changes.create('Opportunities', { id: 'o1', name: 'Deal', account_id: 'a3' });
  await storage.changes.update('Accounts', { id: 'a1', name: 'Masts' });
  await answer(refused);
  expect(describeRow((await storage.log.next())?.row as LogRow)).toBe('UPDATE a1');
  await answer({ kind: 'accepted', record: account });
  expect(await storage.log.next()).toBeUndefined();
  expect(await storage.log.countTransactions()).toMatchObject({
    failedTransactions: 1,
    totalTransactions: 4,
  });
});

test('only changes that depend on an unsendable change wait for it', async () => {
  await storage.changes.create('Accounts', { id: 'a3', name: 'New' });
  await storage.changes.update('Accounts', { id: 'a1', name: 'Masts' });
  const left = new Set((await storage.log.readTransactions({ limit: 2 })).map(({ _tx_uid }) => _tx_uid));
  await storage.changes.createRelated({ ...contacts, id: 'a3' }, { id: 'c3', last_name: 'Lee' });
  await storage.changes.link(contacts, 'c1');
  await storage.changes.update('Accounts', { id: 'a1', name: 'Keels' });
  await storage.changes.update('Accounts', { id: 'a1', employees: 7 });
  await storage.changes.delete('Accounts', 'a1');
  const sent: string[] = [];
  for (let next = await storage.log.next(left); next; next = await storage.log.next(left)) {
    sent.push(describeRow(next.row));
    await storage.log.resolve(next.row, { kind: 'accepted' });
  }
  expect(sent).toEqual(['LINK c1', 'UPDATE a1']);
  expect(await listWaiting()).toEqual(['CREATE a3', 'UPDATE a1', 'CREATE c3', 'UPDATE a1', 'DELETE a1']);
});

test('refused values are dropped when the server accepts a later value', async () => {
  await storage.changes.update('Accounts', { id: 'a1', name: '', employees: -1 });
  await answer(refused);
  await storage.changes.update('Accounts', { id: 'a1', name: 'Masts' });
  await answer({ kind: 'accepted', record: { ...newer, name: 'Masts' } });
  const [row] = await storage.log.readTransactions({ limit: 2 });
  expect(row?._tx_updated_fields).toEqual({ employees: { before: 5, after: -1 } });
  await storage.log.rollbackTransaction(row?._tx_uid ?? '');
  expect(await read('Accounts', 'a1')).toMatchObject({ name: 'Masts', employees: 5 });
});

test('a total that the device can not calculate stays unknown while the server refuses the quantity', async () => {
  app.user.set({ acl: { RevenueLineItems: { fields: { discount_price: { read: 'no' } } } } });
  const item = { id: 'r1', name: 'Door', currency_id: '-99', quantity: 1, likely_case: 10 };
  await storage.copies.saveRecords({ module: 'RevenueLineItems', records: [item] });
  await storage.changes.update('RevenueLineItems', { id: 'r1', name: 'Oven', quantity: 3 });
  const record = { ...item, name: 'Oven', date_modified: LATER };
  await answer({ kind: 'accepted', record, refused: { fields: ['quantity'], status: 403 } });
  const unknown = { quantity: 3, likely_case: null, _awaited_fields: ['likely_case'] };
  expect(await read('RevenueLineItems', 'r1')).toMatchObject(unknown);
  await storage.log.rollbackTransaction((await storage.log.readTransactions({ limit: 1 }))[0]?._tx_uid ?? '');
  expect(await read('RevenueLineItems', 'r1')).toMatchObject({ quantity: 1, likely_case: 10 });
});

test('the total of a quote stays unknown while the server refuses a line item whose price is hidden', async () => {
  await keepQuotes(storage);
  app.user.set({ acl: { Products: { fields: { discount_price: { read: 'no' } } } } });
  const saveQuote = () =>
    storage.copies.saveRecords({ module: 'Quotes', records: [{ id: 'q1', subtotal: 50 }] });
  const item = { id: 'p1', quote_id: 'q1', bundle_id: 'g1', quantity: 1, subtotal: 50 };
  await saveQuote();
  await storage.copies.saveRecords({ module: 'ProductBundles', records: [{ id: 'g1', quote_id: 'q1' }] });
  await storage.copies.saveRecords({ module: 'Products', records: [item] });
  await storage.changes.update('Quotes', { id: 'q1', subtotal: Number.NaN });
  await storage.changes.update('Products', { id: 'p1', quantity: 2 });
  await answer({ kind: 'accepted', record: { id: 'q1', subtotal: 50 } });
  await answer(refused);
  await saveQuote();
  const [quote] = await storage.records.list('Quotes', {});
  expect(quote).toMatchObject({ subtotal: null, _awaited_fields: expect.arrayContaining(['subtotal']) });
});

test('saving a record sends again what met a fault of the server, or everything if nothing has changed', async () => {
  const deal = { id: 'o1', name: 'Oven', revenuelineitems: { create: [{ id: 'r1', name: 'Door' }] } };
  await storage.changes.create('Opportunities', deal);
  await answer({ kind: 'accepted', record: { id: 'o1', name: 'Oven' } });
  await storage.changes.update('Opportunities', { id: 'o1', name: 'Big oven' });
  await answer({ kind: 'failed', status: 403 });
  await answer({ kind: 'failed', status: 500 });
  expect(await listWaiting()).toEqual(['CREATE r1 403', 'UPDATE o1 500']);
  await storage.changes.update('Opportunities', { id: 'o1', next_step: 'Call' });
  expect(await listWaiting()).toEqual(['UPDATE o1', 'UPDATE o1', 'CREATE r1 403']);
  await storage.log.tryAgain({ module: 'Opportunities', id: 'o1' });
  expect(await listWaiting()).toEqual(['CREATE r1', 'UPDATE o1', 'UPDATE o1']);
});

test('a refused new record is sent again after a correction, and is dropped when the user deletes it', async () => {
  await storage.changes.create('Accounts', { id: 'a3', name: '' });
  await answer(refused);
  await storage.changes.update('Accounts', { id: 'a3', name: 'New', employees: 2 });
  expect((await storage.log.next())?.row).toMatchObject({
    _tx_action: SyncActions.CREATE,
    _tx_updated_fields: { name: { before: null, after: 'New' }, employees: { before: null, after: 2 } },
  });
  await answer(refused);
  await storage.changes.delete('Accounts', 'a3');
  expect([await listWaiting(), await storage.records.readRecordsByIds('Accounts', ['a3'])]).toEqual([[], []]);
});

test.each<PushOutcome>([{ kind: 'gone' }, refused])(
  'a new record that was not accepted ($kind) can be given another parent, even a newer one',
  async (outcome) => {
    await storage.changes.createRelated(contacts, { id: 'c3', last_name: 'Lee', account_id: 'a1' });
    await answer(outcome);
    await storage.changes.create('Accounts', { id: 'a3', name: 'New' });
    await storage.changes.update('Contacts', { id: 'c3', account_id: 'a3' });
    expect((await storage.log.next())?.row._tx_bean_id).toBe('a3');
    await answer({ kind: 'accepted', record: { id: 'a3', name: 'New', date_modified: LATER } });
    expect((await storage.log.next())?.row).toMatchObject({
      _tx_action: SyncActions.CREATE,
      _tx_related_id: null,
      _tx_updated_fields: { last_name: { after: 'Lee' }, account_id: { after: 'a3' } },
    });
  },
);

test('of two new records that name each other, the first one is sent first', async () => {
  await storage.changes.create('Contacts', { id: 'c3', last_name: 'Lee' });
  await answer(refused);
  await storage.changes.create('Accounts', { id: 'a3', name: 'New', description: 'c3' });
  await storage.changes.update('Contacts', { id: 'c3', account_id: 'a3' });
  for (const id of ['c3', 'a3']) {
    expect((await storage.log.next())?.row._tx_bean_id).toBe(id);
    await answer({ kind: 'accepted', record: { id, date_modified: LATER } });
  }
});

test('changes are sent in the order they were made, even when the clock is wrong', async () => {
  await storage.changes.create('Accounts', { id: 'a3', name: 'New' });
  await device.database.transaction([{ sql: `UPDATE _tx_log SET _tx_ts = '2099-01-01'` }]);
  await storage.changes.update('Accounts', { id: 'a3', name: 'Newer' });
  expect(await listWaiting()).toEqual(['CREATE a3', 'UPDATE a3']);
  expect((await storage.log.next())?.row._tx_action).toBe(SyncActions.CREATE);
});

test('a change without the id of its record is refused', async () => {
  const noId = undefined as unknown as string;
  await expect(storage.changes.favorite('Accounts', noId, true)).rejects.toThrow('id');
});

describe('undoing a change', () => {
  const undo = async (index: number) => {
    const rows = (await storage.log.readTransactions({ limit: 10 })).reverse();
    await storage.log.rollbackTransaction(rows[index]?._tx_uid ?? '');
  };

  test('restores the previous value of each field, including 0 and false', async () => {
    await storage.changes.update('Accounts', { id: 'a2', employees: 0, on_credit_hold: false });
    await answer({ kind: 'accepted', record: { id: 'a2', employees: 0, on_credit_hold: false } });
    await storage.changes.update('Accounts', { id: 'a2', employees: 8, on_credit_hold: true });
    await undo(0);
    expect(await read('Accounts', 'a2')).toMatchObject({ employees: 0, on_credit_hold: false });
    expect(await listWaiting()).toEqual([]);
  });

  test('keeps values that were changed again later', async () => {
    await storage.changes.update('Accounts', { id: 'a1', name: 'Masts', employees: 6 });
    await storage.changes.update('Accounts', { id: 'a1', name: 'Oars' });
    await undo(0);
    expect(await read('Accounts', 'a1')).toMatchObject({ name: 'Oars', employees: 5 });
    await undo(0);
    expect(await read('Accounts', 'a1')).toMatchObject({ name: 'Sails' });
  });

  test('of a currency keeps it for the amounts that were entered later', async () => {
    const deal = { id: 'o1', currency_id: '-99', amount: 100, best_case: 200, worst_case: 50 };
    await storage.copies.saveRecords({ module: 'Opportunities', records: [deal] });
    const inPounds = { currency_id: 'gbp', best_case: 172, worst_case: 43 };
    await storage.changes.update('Opportunities', { id: 'o1', ...inPounds, next_step: 'Call' });
    await storage.changes.update('Opportunities', { id: 'o1', best_case: 180, worst_case: null });
    await undo(0);
    const shown = { currency_id: 'gbp', amount: 86, best_case: 180, worst_case: '', next_step: '' };
    expect(await read('Opportunities', 'o1')).toMatchObject(shown);
    const [row] = await storage.log.readTransactions({ limit: 9 });
    expect(row?._tx_updated_fields).toMatchObject({
      currency_id: { before: '-99', after: 'gbp' },
      best_case: { before: 200, after: 180 },
      worst_case: { before: 50, after: null },
    });
    await undo(0);
    expect(await read('Opportunities', 'o1')).toMatchObject(deal);
  });

  test.each([
    ['Opportunities', { amount: 100, best_case: 200 }, { amount: 100, best_case: 172 }],
    ['Products', { quantity: 3, discount_price: 10, subtotal: 30 }, { discount_price: 10 }],
  ])(
    'of a currency in which an amount of %s was entered again with the same number',
    async (module, values, entered) => {
      if (module === 'Products') await keepQuotes(storage);
      const record = { id: 'r1', currency_id: '-99', ...values };
      await storage.copies.saveRecords({ module, records: [record] });
      const inPounds = { id: 'r1', currency_id: 'gbp', ...entered };
      await storage.changes.update(module, inPounds);
      expect(await read(module, 'r1')).toMatchObject({ ...record, ...inPounds });
      await undo(0);
      expect(await read(module, 'r1')).toMatchObject(record);
    },
  );

  describe('of a quote in another currency', () => {
    const parts: [string, Attributes & { id: string }][] = [
      ['Quotes', { id: 'q1', currency_id: '-99', shipping: 10, total: 110 }],
      ['ProductBundles', { id: 'g1', currency_id: '-99', subtotal: 100, quote_id: 'q1' }],
      ['Products', { id: 'p1', currency_id: '-99', discount_price: 50, quote_id: 'q1', bundle_id: 'g1' }],
    ];
    const readAll = () => Promise.all(parts.map(([module, { id }]) => read(module, id)));

    beforeEach(async () => {
      await keepQuotes(storage);
      for (const [module, record] of parts) await storage.copies.saveRecords({ module, records: [record] });
      const item = { id: 'p1', currency_id: 'gbp', discount_price: 43, quantity: 2 };
      await storage.changes.update('Quotes', { id: 'q1', currency_id: 'gbp', shipping: 8.6 });
      await storage.changes.update('ProductBundles', { id: 'g1', currency_id: 'gbp' });
      await storage.changes.update('Products', item);
    });

    test.each([0, 1, 2])('includes all of its parts, whichever is undone (%i)', async (index) => {
      await undo(index);
      expect(await readAll()).toMatchObject(parts.map(([, record]) => record));
      const rows = await storage.log.readTransactions({ limit: 9 });
      const left = index === 2 ? [] : [{ quantity: { before: null, after: 2 } }];
      expect(rows.map((row) => row._tx_updated_fields)).toEqual(left);
    });

    test('calculates the results of other changes in the former currency', async () => {
      const place = { currency_id: '-99', quote_id: 'q1', bundle_id: 'g1' };
      const prices = { discount_price: 10, discount_amount: 10, discount_select: true };
      const results = { subtotal: 30, total_amount: 27, deal_calc: 3 };
      const records = [{ id: 'p2', ...place, ...prices, quantity: 3, ...results }];
      await storage.copies.saveRecords({ module: 'Products', records });
      const inPounds = { discount_price: 8.6, subtotal: 77.4, total_amount: 69.66, deal_calc: 7.74 };
      await storage.changes.update('Products', { id: 'p2', currency_id: 'gbp', quantity: 9, ...inPounds });
      await undo(0);
      const expected = { discount_price: 10, subtotal: 90, total_amount: 81, deal_calc: 9 };
      expect(await read('Products', 'p2')).toMatchObject(expected);
    });

    test('leaves no change of an amount that was entered again with the same number', async () => {
      const item = { id: 'p2', currency_id: '-99', quote_id: 'q1', bundle_id: 'g1', discount_amount: 10 };
      await storage.copies.saveRecords({ module: 'Products', records: [item] });
      await storage.changes.update('Products', { id: 'p2', currency_id: 'gbp', discount_amount: 10 });
      await undo(1);
      expect(await listWaiting()).toEqual(['UPDATE p1']);
      expect(await read('Products', 'p2')).toMatchObject(item);
    });

    test('includes its parts also when their totals have changed since', async () => {
      await storage.changes.update('Quotes', { id: 'q1', total: 266.6 });
      await storage.changes.update('ProductBundles', { id: 'g1', subtotal: 258 });
      await storage.changes.update('Products', { id: 'p1', quantity: 6, subtotal: 258 });
      await undo(0);
      expect(await readAll()).toMatchObject([
        { currency_id: '-99', shipping: 10, total: 310 },
        { currency_id: '-99', subtotal: 300 },
        { currency_id: '-99', discount_price: 50, quantity: 6, subtotal: 300 },
      ]);
      const sent = { _tx_updated_fields: { currency_id: { after: '-99' } } };
      expect(await storage.log.readTransactions({ limit: 3 })).toMatchObject([sent, sent, sent]);
    });

    test('leaves the other parts alone when the server has that quote already', async () => {
      await answer({ kind: 'accepted', record: { id: 'q1', currency_id: 'gbp' } });
      await undo(1);
      expect((await readAll()).map((record) => record?.currency_id)).toEqual(['gbp', 'gbp', '-99']);
    });
  });

  test('removes a new record with all of its changes, and restores a deleted one', async () => {
    const told: string[] = [];
    app.events.on('offline:tx:delete', ({ txOptions }) => told.push(txOptions.txId));
    await storage.changes.createRelated(contacts, { id: 'c3', last_name: 'Lee' });
    await storage.changes.update('Contacts', { id: 'c3', title: 'Chef' });
    await undo(0);
    expect([await listWaiting(), await listLinked(), told.length]).toEqual([[], [], 2]);

    await storage.changes.delete('Accounts', 'a1');
    expect(await read('Accounts', 'a1')).toBeUndefined();
    await undo(0);
    expect(await read('Accounts', 'a1')).toMatchObject({ name: 'Sails' });
  });

  const sell = (quantity: number, others: Attributes = {}) =>
    storage.changes.update('RevenueLineItems', { id: 'r1', quantity, ...others });

  test.each([
    ['a new total of a line item', { price: 10 }, () => sell(6, { likely_case: 60 }), [50, 90, 50]],
    ['a deleted line item', {}, () => storage.changes.delete('RevenueLineItems', 'r1'), [50, 30, 50]],
    ['a line item whose price is hidden', {}, () => sell(6), [50, null, 50]],
    ['others on the server', { price: 10 }, () => sell(6, { likely_case: 60 }), [80, 120, 80]],
    ['others on the server, which stay the same', {}, () => sell(2, { name: 'Oven' }), [80, 80, 80]],
  ])(
    'adds up a deal with %s',
    async (_what, { price }: { price?: number }, change, [before, changed, undone]) => {
      const hidden = { discount_price: { read: 'no' } };
      if (!price) app.user.set({ acl: { RevenueLineItems: { fields: hidden } } });
      const ofDeal = { opportunity_id: 'o1', currency_id: '-99', ...(price && { discount_price: price }) };
      const items = [
        { ...ofDeal, id: 'r1', quantity: 2, likely_case: 20 },
        { ...ofDeal, id: 'r2', quantity: 3, likely_case: 30 },
      ];
      await storage.copies.saveRecords({ module: 'RevenueLineItems', records: items });
      const deal = { id: 'o1', currency_id: '-99', amount: before };
      await storage.copies.saveRecords({ module: 'Opportunities', records: [deal] });
      const readAmount = async () => (await read('Opportunities', 'o1'))?.amount;
      await change();
      expect(await readAmount()).toBe(changed);
      await undo(0);
      expect([await readAmount(), await listWaiting()]).toEqual([undone, []]);
      // The pull reads the deal again, because the device may not know its total.
      expect(await storage.marks.read('Opportunities', 9)).toMatchObject([{ id: 'o1' }]);
    },
  );

  test('of an entered total returns to the one that the device does not know', async () => {
    app.user.set({ acl: { RevenueLineItems: { fields: { discount_price: { read: 'no' } } } } });
    const item = { id: 'r1', currency_id: '-99', quantity: 2, likely_case: 20 };
    await storage.copies.saveRecords({ module: 'RevenueLineItems', records: [item] });
    await sell(6);
    await sell(6, { likely_case: 70 });
    await undo(1);
    expect(await read('RevenueLineItems', 'r1')).toMatchObject({ quantity: 6, likely_case: null });
  });

  test('of another product returns the price that the user may not enter, and the total', async () => {
    app.user.set({ acl: { RevenueLineItems: { fields: { discount_price: { write: 'no' } } } } });
    const amounts = { discount_price: 10, likely_case: 20 };
    const item = { id: 'r1', date_modified: EARLIER, product_template_id: 'p1', quantity: 2, ...amounts };
    await storage.copies.saveRecords({ module: 'RevenueLineItems', records: [item], isWhole: true });
    await storage.changes.update('RevenueLineItems', { id: 'r1', product_template_id: 'p2' });
    await sell(6);
    const unknown = { discount_price: null, likely_case: null };
    expect(await read('RevenueLineItems', 'r1')).toMatchObject(unknown);
    await undo(1);
    expect(await read('RevenueLineItems', 'r1')).toMatchObject({ ...unknown, quantity: 2 });
    await undo(0);
    expect([await read('RevenueLineItems', 'r1'), await listWaiting()]).toMatchObject([item, []]);
  });

  test('adds up a quote without the line items whose change is undone', async () => {
    await keepQuotes(storage);
    const ofItem = (id: string, subtotal: number) => ({ id, quantity: subtotal / 10, subtotal });
    const ofQuote = { currency_id: '-99', quote_id: 'q1' };
    const prices = { ...ofQuote, bundle_id: 'g1', discount_price: 10 };
    const items = [ofItem('p1', 30), ofItem('p2', 20)].map((item) => ({ ...prices, ...item }));
    await storage.copies.saveRecords({ module: 'Products', records: items });
    const saveAll = async (subtotal: number, item: Attributes & { id: string }) => {
      await storage.changes.update('Quotes', { id: 'q1', subtotal });
      await storage.changes.update('ProductBundles', { id: 'g1', subtotal });
      await storage.changes.update('Products', item);
    };
    const group = { id: 'g1', ...ofQuote, subtotal: 50 };
    await storage.copies.saveRecords({ module: 'ProductBundles', records: [group] });
    await storage.copies.saveRecords({ module: 'Quotes', records: [{ ...group, id: 'q1' }] });
    await saveAll(110, ofItem('p1', 90));
    await saveAll(130, ofItem('p1', 110));
    await saveAll(180, ofItem('p2', 70));

    const listTotals = async () =>
      [await read('Quotes', 'q1'), await read('ProductBundles', 'g1')].map((record) => record?.subtotal);
    const undoFirst = async (id: string) => undo((await listWaiting()).indexOf(`UPDATE ${id}`));
    await undoFirst('p1');
    expect(await listTotals()).toEqual([180, 180]);
    await undoFirst('p1');
    expect(await listTotals()).toEqual([100, 100]);
    const rows = await storage.log.readTransactions({ limit: 9 });
    expect(rows).toMatchObject(
      [
        { before: 20, after: 70 },
        { before: 50, after: 100 },
        { before: 50, after: 100 },
      ].map((subtotal) => ({ _tx_updated_fields: { subtotal } })),
    );
    await undoFirst('p2');
    expect([await listTotals(), await listWaiting()]).toEqual([[50, 50], []]);

    await storage.changes.delete('Products', 'p2');
    expect(await listTotals()).toEqual([30, 30]);
    await undo(0);
    expect([await listTotals(), await listWaiting()]).toEqual([[50, 50], []]);

    await saveAll(110, ofItem('p1', 90));
    const inPounds = { currency_id: 'gbp' };
    await storage.changes.update('Quotes', { id: 'q1', ...inPounds });
    await storage.changes.update('ProductBundles', { id: 'g1', ...inPounds });
    for (const id of ['p1', 'p2']) {
      await storage.changes.update('Products', { id, ...inPounds, discount_price: 8.6 });
    }
    await undoFirst('p1');
    expect(await listTotals()).toEqual([43, 43]);
    await undoFirst('q1');
    expect([await listTotals(), await listWaiting()]).toEqual([[50, 50], []]);
    expect(await read('ProductBundles', 'g1')).toMatchObject({ currency_id: '-99' });
  });

  test.each([
    { hidden: ['discount_price'], isSeen: true },
    { hidden: ['discount_price', 'subtotal'], isSeen: false },
  ])('returns the totals of a quote to a user who may not see $hidden', async ({ hidden, isSeen }) => {
    await keepQuotes(storage);
    app.user.set({ acl: { Products: { fields: mapValues(keyBy(hidden), () => ({ read: 'no' })) } } });
    const ofQuote = { currency_id: '-99', quote_id: 'q1', subtotal: 50 };
    const items = ['p1', 'p2'].map((id) => {
      const item = { ...ofQuote, id, bundle_id: 'g1', quantity: 1, subtotal: 25 };
      return isSeen ? item : omit(item, 'subtotal');
    });
    await storage.copies.saveRecords({
      module: 'Quotes',
      records: [{ ...ofQuote, id: 'q1', name: 'Ovens' }],
    });
    await storage.copies.saveRecords({ module: 'ProductBundles', records: [{ ...ofQuote, id: 'g1' }] });
    await storage.copies.saveRecords({ module: 'Products', records: items });
    const unknown = { subtotal: Number.NaN };
    await storage.changes.update('Quotes', { id: 'q1', name: 'Two ovens', ...unknown });
    await storage.changes.update('ProductBundles', { id: 'g1', ...unknown });
    for (const id of ['p1', 'p2']) {
      await storage.changes.update('Products', { id, quantity: 2, ...(isSeen && unknown) });
    }
    const readTotals = async () =>
      [await read('Quotes', 'q1'), await read('ProductBundles', 'g1')].map((record) => record?.subtotal);
    await undo((await listWaiting()).indexOf('UPDATE p1'));
    expect([await readTotals(), await listWaiting()]).toEqual([
      [null, null],
      ['UPDATE q1', 'UPDATE g1', 'UPDATE p2'],
    ]);
    await undo(2);
    expect([await readTotals(), await listWaiting()]).toEqual([[50, 50], ['UPDATE q1']]);
    expect(await read('Quotes', 'q1')).toMatchObject({ name: 'Two ovens' });
  });

  test('of a line item with hidden prices returns the total from before several changes of its group', async () => {
    await keepQuotes(storage);
    const fields = { discount_price: { read: 'no' }, subtotal: { read: 'no' } };
    app.user.set({ acl: { Products: { fields } } });
    const group = { id: 'g1', quote_id: 'q1', subtotal: 50 };
    const item = { id: 'p1', quote_id: 'q1', bundle_id: 'g1', quantity: 1 };
    await storage.copies.saveRecords({ module: 'Quotes', records: [{ id: 'q1', subtotal: 50 }] });
    await storage.copies.saveRecords({ module: 'ProductBundles', records: [group] });
    await storage.copies.saveRecords({ module: 'Products', records: [item] });
    for (const name of ['Oven', 'Ovens'])
      await storage.changes.update('ProductBundles', { id: 'g1', name, subtotal: Number.NaN });
    await storage.changes.update('Products', { id: 'p1', quantity: 2 });
    await undo(2);
    expect(await read('ProductBundles', 'g1')).toMatchObject({ name: 'Ovens', subtotal: 50 });
  });

  test.each(['DELETE g2', 'LINK p2'])(
    'counts a moved line item once, with %s undone first',
    async (first) => {
      await keepQuotes(storage);
      const ofQuote = { currency_id: '-99', quote_id: 'q1' };
      const groups = [10, 30].map((subtotal, index) => ({ id: `g${index + 1}`, ...ofQuote, subtotal }));
      const items = [10, 30].map((discount_price, index) => {
        const prices = { discount_price, quantity: 1, subtotal: discount_price };
        return { id: `p${index + 1}`, ...ofQuote, bundle_id: `g${index + 1}`, ...prices };
      });
      await storage.copies.saveRecords({
        module: 'Quotes',
        records: [{ id: 'q1', ...ofQuote, subtotal: 40 }],
      });
      await storage.copies.saveRecords({ module: 'ProductBundles', records: groups });
      await storage.copies.saveRecords({ module: 'Products', records: items });
      // The form moves the line items of a deleted group to the first one.
      await storage.changes.delete('ProductBundles', 'g2');
      await storage.changes.update('ProductBundles', { id: 'g1', subtotal: 40 });
      await storage.changes.link({ module: 'ProductBundles', id: 'g1', link: 'products' }, 'p2');

      const listTotals = async () => {
        const records = [read('Quotes', 'q1'), read('ProductBundles', 'g1'), read('ProductBundles', 'g2')];
        return (await Promise.all(records)).map((record) => record?.subtotal);
      };
      await undo((await listWaiting()).indexOf(first));
      expect(await listTotals()).toEqual(first === 'DELETE g2' ? [40, 40, 0] : [10, 10, undefined]);
      const second = (await listWaiting()).findIndex((row) => !row.startsWith('UPDATE'));
      await undo(second);
      expect([await listTotals(), await listWaiting()]).toEqual([[40, 10, 30], []]);
    },
  );

  test('removes a new group of a quote with its new line items and comments', async () => {
    await keepQuotes(storage);
    await storage.copies.saveRecords({ module: 'Quotes', records: [{ id: 'q1', name: 'Ovens' }] });
    await storage.changes.createRelated(
      { module: 'Quotes', id: 'q1', link: 'product_bundles' },
      { id: 'g1' },
    );
    for (const link of ['products', 'product_bundle_notes']) {
      await storage.changes.createRelated({ module: 'ProductBundles', id: 'g1', link }, { id: link });
    }
    const rows = await storage.log.readTransactions({ limit: 10 });
    expect(rows).toHaveLength(3);
    await storage.log.rollbackTransaction(rows.at(-1)?._tx_uid ?? '');
    expect(await storage.log.readTransactions({ limit: 10 })).toEqual([]);
    expect(await storage.records.readRecordsByIds('Products', ['products'])).toEqual([]);
  });

  test('takes a tag out of a later change, which has all tags', async () => {
    const [one, two] = ['one', 'two'].map((name) => ({ name }));
    await storage.copies.saveRecords({
      module: 'Accounts',
      records: [{ ...account, tag: [] }],
      isWhole: true,
    });
    await storage.changes.update('Accounts', { id: 'a1', tag: [one] });
    await storage.changes.update('Accounts', { id: 'a1', tag: [one, two] });
    await undo(0);
    expect(await storage.log.next()).toMatchObject({
      row: { _tx_updated_fields: { tag: { before: [], after: [two] } } },
      record: { tag: [two] },
    });
  });

  test('keeps what was made or changed with a new record, and sends it without that record', async () => {
    const former = { account_id: 'a2', account_name: 'Bakery' };
    await storage.copies.saveRecords({ module: 'Contacts', records: [{ id: 'c2', ...former }] });
    await storage.changes.create('Accounts', { id: 'a3', name: 'New' });
    const shown = { account_id: 'a3', account_name: 'New' };
    const people = { ...contacts, id: 'a3' };
    await storage.changes.createRelated(people, { id: 'c3', last_name: 'Lee', ...shown });
    await storage.changes.create('Opportunities', { id: 'o1', name: 'Deal', ...shown });
    const call = { id: 'k1', name: 'Ring', parent_type: 'Accounts', parent_id: 'a3', parent_name: 'New' };
    await storage.changes.createRelated({ ...people, link: 'calls' }, call);
    await storage.changes.link(people, 'c1');
    await storage.changes.update('Contacts', { id: 'c2', title: 'Chef', ...shown });
    await undo(0);

    const rows = (await storage.log.readTransactions({ limit: 10 })).reverse();
    const sent = rows.map((row) => [describeRow(row), row._tx_related_id, row._tx_updated_fields]);
    expect(sent).toEqual([
      ['CREATE c3', null, { last_name: { before: null, after: 'Lee' } }],
      ['CREATE o1', null, { name: { before: null, after: 'Deal' } }],
      ['CREATE k1', null, { name: { before: null, after: 'Ring' } }],
      ['UPDATE c2', null, { title: { before: null, after: 'Chef', isUnknown: true } }],
    ]);
    expect([await read('Contacts', 'c1'), await read('Contacts', 'c2')]).toMatchObject([former, former]);
    const made = [await read('Contacts', 'c3'), await read('Opportunities', 'o1'), await read('Calls', 'k1')];
    expect(made.map((record) => record?.account_id || record?.parent_id || '')).toEqual(['', '', '']);
  });

  test('creates a new record with the partner that it was given since, and names the first one no more', async () => {
    const place = { ...contacts, id: 'a3' };
    await storage.changes.create('Accounts', { id: 'a3', name: 'New' });
    await storage.changes.createRelated(place, { id: 'c3', last_name: 'Lee', account_id: 'a3' });
    await storage.changes.updateRelated(place, { id: 'c3', title: 'Chef', account_id: 'a1' });
    await undo(0);
    const rows = (await storage.log.readTransactions({ limit: 10 })).reverse();
    expect(rows.map((row) => mapValues(row._tx_updated_fields, 'after'))).toEqual([
      { last_name: 'Lee', account_id: 'a1' },
      { title: 'Chef' },
    ]);
    expect(JSON.stringify(rows)).not.toContain('"a3"');
  });

  test('returns a record to its previous parent', async () => {
    await storage.changes.create('Calls', {
      id: 'k1',
      name: 'Ring',
      parent_type: 'Contacts',
      parent_id: 'c1',
    });
    await storage.changes.link({ module: 'Accounts', id: 'a1', link: 'calls' }, 'k1');
    expect(await read('Calls', 'k1')).toMatchObject({ parent_type: 'Accounts', parent_name: 'Sails' });
    await undo(1);
    expect(await read('Calls', 'k1')).toMatchObject({ parent_type: 'Contacts', parent_id: 'c1' });

    await storage.changes.link({ module: 'Accounts', id: 'a1', link: 'calls' }, 'k1');
    await storage.changes.link({ module: 'Accounts', id: 'a2', link: 'calls' }, 'k1');
    await undo(1);
    expect(await read('Calls', 'k1')).toMatchObject({ parent_type: 'Accounts', parent_id: 'a2' });
  });

  test.each([
    ['Contacts', 'contacts'],
    ['Opportunities', 'opportunities'],
  ])('of a link names the previous account of %s, which the device does not have', async (module, link) => {
    const former = { account_id: 'far', account_name: 'Far away' };
    await storage.copies.saveRecords({ module, records: [{ id: 'r1', last_name: 'Lee', ...former }] });
    await storage.changes.link({ ...contacts, link }, 'r1');
    expect(await read(module, 'r1')).toMatchObject({ account_name: 'Sails' });
    await undo(0);
    expect(await read(module, 'r1')).toMatchObject(former);

    // The older of two links is undone first.
    await storage.changes.link({ ...contacts, link }, 'r1');
    await storage.changes.link({ ...contacts, id: 'a2', link }, 'r1');
    await undo(0);
    expect(await read(module, 'r1')).toMatchObject({ account_name: 'Bakery' });
    await undo(0);
    expect(await read(module, 'r1')).toMatchObject(former);
  });

  const asAccount = (id: string, name: string) => ({ account_id: id, account_name: name });
  const asParent = (parent_id: string, parent_name: string, parent_type = 'Accounts') => ({
    parent_type,
    parent_id,
    parent_name,
  });
  test.each([
    ['Contacts', 'contacts', asAccount, asAccount('far', 'Far away')],
    ['Calls', 'calls', asParent, asParent('c9', 'Ann', 'Contacts')],
  ])('of the older of two changes first returns one of the %s to its first parent', async (...kind) => {
    const [module, link, show, former] = kind;
    await storage.copies.saveRecords({ module, records: [{ id: 'r1', ...former }] });
    const fill = (id: string, name: string) =>
      storage.changes.update(module, { id: 'r1', ...show(id, name) });
    const connect = (id: string) => storage.changes.link({ module: 'Accounts', id, link }, 'r1');
    for (const [first, second] of [
      [fill, fill],
      [fill, connect],
      [connect, fill],
    ] as const) {
      await first('a1', 'Sails');
      await second('a2', 'Bakery');
      await undo(0);
      expect(await read(module, 'r1')).toMatchObject(show('a2', 'Bakery'));
      await undo(0);
      expect(await read(module, 'r1')).toMatchObject(former);
    }
  });

  test('of a removed link first keeps the account that has followed it', async () => {
    await storage.changes.unlink({ ...contacts, id: 'a2' }, 'c1');
    await storage.changes.link(contacts, 'c1');
    await undo(0);
    expect(await read('Contacts', 'c1')).toMatchObject({ account_id: 'a1', account_name: 'Sails' });
    await undo(0);
    expect(await read('Contacts', 'c1')).toMatchObject({ account_id: 'a2', account_name: 'Bakery' });
  });

  test('a parent of another module is sent with its module when the change before it is undone', async () => {
    const former = asParent('c9', 'Ann', 'Contacts');
    await storage.copies.saveRecords({ module: 'Calls', records: [{ id: 'r1', ...former }] });
    await storage.changes.update('Calls', { id: 'r1', ...asParent('a1', 'Sails') });
    await storage.changes.update('Calls', { id: 'r1', ...asParent('a2', 'Bakery') });
    await undo(0);
    const [row] = await storage.log.readTransactions({ limit: 9 });
    expect(row?._tx_updated_fields).toMatchObject({
      parent_type: { before: 'Contacts', after: 'Accounts' },
      parent_id: { before: 'c9', after: 'a2' },
    });
  });

  test('of a new account leaves no trace in the link that has replaced it', async () => {
    await storage.changes.create('Accounts', { id: 'new', name: 'New' });
    await storage.changes.link({ ...contacts, id: 'new' }, 'c1');
    await storage.changes.link(contacts, 'c1');
    await undo(0);
    expect(JSON.stringify(await storage.log.readTransactions({ limit: 9 }))).not.toContain('new');
    await undo(0);
    expect((await read('Contacts', 'c1'))?.account_id).not.toBe('new');
  });
});

test('a change that comes without the results of formulas gets them, and so replaces a refused one as a whole', async () => {
  await keepQuotes(storage);
  const total = { currency_id: '-99', quote_id: 'q1', subtotal: 20 };
  const item = { ...total, id: 'p1', bundle_id: 'g1', discount_price: 10, quantity: 2 };
  await storage.copies.saveRecords({ module: 'Products', records: [item] });
  await storage.copies.saveRecords({ module: 'ProductBundles', records: [{ ...total, id: 'g1' }] });
  await storage.copies.saveRecords({ module: 'Quotes', records: [{ ...total, id: 'q1' }] });
  await storage.changes.update('Products', { id: 'p1', quantity: 3, subtotal: 30 });
  await answer(refused);
  await storage.changes.update('Products', { id: 'p1', quantity: 4 });
  expect(await read('Products', 'p1')).toMatchObject({ quantity: 4, subtotal: 40 });
  expect(await read('Quotes', 'q1')).toMatchObject({ subtotal: 40 });
  await answer({ kind: 'accepted', record: { ...item, quantity: 4, subtotal: 40 } });
  expect(await listWaiting()).toEqual([]);
});

test('a deal adds refused changes of its line items to the total of the server, until the server has them', async () => {
  const ofDeal = { opportunity_id: 'o1', currency_id: '-99', quantity: 1 };
  const items = { r1: 20, r2: 30, r3: 40 };
  const records = Object.entries(items).map(([id, likely_case]) => ({ ...ofDeal, id, likely_case }));
  await storage.copies.saveRecords({ module: 'RevenueLineItems', records });
  // The device doesn't know all of its line items.
  const deal = { id: 'o1', currency_id: '-99', amount: 100, total_revenue_line_items: 4 };
  const readTotals = async (server: Attributes, id = 'o1') => {
    await storage.copies.saveRecords({ module: 'Opportunities', records: [{ ...deal, ...server, id }] });
    const shown = await read('Opportunities', id);
    return [shown?.amount, shown?.total_revenue_line_items];
  };
  const path = { module: 'Opportunities', id: 'o1', link: 'revenuelineitems' };
  await storage.changes.createRelated(path, { ...ofDeal, id: 'r4', likely_case: 5 });
  await answer(refused);
  expect(await readTotals({})).toEqual([105, 5]);
  await storage.changes.update('RevenueLineItems', { id: 'r1', likely_case: 21.5 });
  await storage.changes.delete('RevenueLineItems', 'r2');
  await storage.changes.update('RevenueLineItems', { id: 'r3', opportunity_id: 'o2' });
  for (let count = 0; count < 3; count += 1) await answer(refused);
  expect(await readTotals({ amount: 200 })).toEqual([136.5, 3]);

  // Without line items on the server, the deal will be worth as much as this one.
  expect(await readTotals({ amount: 900, total_revenue_line_items: 0 }, 'o2')).toEqual([40, 1]);
  expect(await readTotals({ amount: '', total_revenue_line_items: 0 }, 'o2')).toEqual([40, 1]);

  await storage.log.tryAgain({ module: 'RevenueLineItems', id: 'r4' });
  const owner = { ...deal, amount: 205, total_revenue_line_items: 5, date_modified: LATER };
  await answer({ kind: 'accepted', record: { ...ofDeal, id: 'r4', likely_case: 5 }, owner });
  expect(await read('Opportunities', 'o1')).toMatchObject({ amount: 136.5, total_revenue_line_items: 3 });
});

test('a purchase adds up what was bought, also while changes of that wait', async () => {
  const item = { purchase_id: 'b1', currency_id: '-99', quantity: 2, total_amount: 20 };
  await storage.copies.saveRecords({ module: 'PurchasedLineItems', records: [{ ...item, id: 'i1' }] });
  // The device doesn't know all of its line items.
  const purchase = { id: 'b1', currency_id: '-99', total_quantity: 5, total_revenue: 50 };
  await storage.copies.saveRecords({ module: 'Purchases', records: [purchase] });
  const path = { module: 'Purchases', id: 'b1', link: 'purchasedlineitems' };
  await storage.changes.createRelated(path, { ...item, id: 'i2' });
  expect(await read('Purchases', 'b1')).toMatchObject({ total_quantity: 7, total_revenue: 70 });
  await storage.changes.delete('PurchasedLineItems', 'i1');
  expect(await read('Purchases', 'b1')).toMatchObject({ total_quantity: 5, total_revenue: 50 });
  const totals = { total_quantity: 7, total_revenue: 70, date_modified: LATER };
  await answer({ kind: 'accepted', record: { ...item, id: 'i2' }, owner: { ...purchase, ...totals } });
  expect(await read('Purchases', 'b1')).toMatchObject({ total_quantity: 5, total_revenue: 50 });
  const [row] = await storage.log.list();
  await storage.log.rollbackTransaction(row?._tx_uid ?? '');
  expect(await read('Purchases', 'b1')).toMatchObject({ total_quantity: 7, total_revenue: 70 });
});

test('an answer from before a line item was sent does not bring back the former amount of its deal', async () => {
  const item = { id: 'r1', opportunity_id: 'o1', currency_id: '-99', likely_case: 100 };
  const deal = { id: 'o1', currency_id: '-99', amount: 100, date_modified: EARLIER };
  const { copies } = storage;
  const receive = (record: Attributes, askedAt: number) =>
    copies.saveRecords({ module: 'Opportunities', records: [record], isWhole: true, askedAt });
  await copies.saveRecords({ module: 'RevenueLineItems', records: [item] });
  await receive(deal, copies.changeCount);
  await storage.changes.update('RevenueLineItems', { id: 'r1', likely_case: 130 });
  const early = copies.changeCount;
  await answer({ kind: 'accepted', record: { ...item, likely_case: 130 } });
  // A colleague has added another line item.
  await receive({ ...deal, amount: 150, date_modified: LATER }, copies.changeCount);
  await receive(deal, early);
  expect(await read('Opportunities', 'o1')).toMatchObject({ amount: 150, date_modified: LATER });
});

test.each([true, false])(
  'the total of a deal stays right while a conflict of a line item is undecided: %s',
  async (isWhole) => {
    const item = { opportunity_id: 'o1', currency_id: '-99', date_modified: EARLIER };
    const [first, second] = [
      { ...item, id: 'r1', likely_case: 100 },
      { ...item, id: 'r2', likely_case: 20 },
    ];
    const ofItems = { amount: 120, total_revenue_line_items: 2 };
    const deal = { id: 'o1', currency_id: '-99', date_modified: EARLIER, ...ofItems };
    await storage.copies.saveRecords({ module: 'RevenueLineItems', records: [first, second] });
    await storage.copies.saveRecords({ module: 'Opportunities', records: [deal] });
    await storage.changes.update('RevenueLineItems', { id: 'r1', likely_case: 130 });
    await answer({ kind: 'contested', record: { ...first, likely_case: 200, date_modified: LATER } });
    const records = [{ ...deal, amount: 220, date_modified: LATER }];
    await storage.copies.saveRecords({ module: 'Opportunities', records, isWhole });
    await storage.changes.update('RevenueLineItems', { id: 'r1', likely_case: 140 });
    expect(await read('Opportunities', 'o1')).toMatchObject({ amount: 160 });

    storage = new SqlStorage({ ...device, cache: app.cache });
    await storage.setup.check(device.metadata);
    await storage.changes.update('RevenueLineItems', { id: 'r2', likely_case: 30 });
    expect(await read('Opportunities', 'o1')).toMatchObject({ amount: 170 });
  },
);

test('a deal forgets what only all of its line items tell, such as their last date, until the change is undone', async () => {
  const { fields = {} } = device.metadata.modules?.Opportunities ?? {};
  const ofItems = {
    type: 'date',
    calculated: true,
    formula: 'maxRelatedDate($revenuelineitems, "date_closed")',
  };
  Object.assign(fields, { last_close: { name: 'last_close', ...ofItems } });
  await storage.setup.migrate(device.metadata, { serverTime: EARLIER });
  const totals = { last_close: '2027-03-01', total_revenue_line_items: 2 };
  const item = { id: 'r1', opportunity_id: 'o1', date_closed: '2027-01-01', date_modified: EARLIER };
  await storage.copies.saveRecords({ module: 'Opportunities', records: [{ id: 'o1', ...totals }] });
  await storage.copies.saveRecords({ module: 'RevenueLineItems', records: [item] });
  await storage.changes.update('RevenueLineItems', { id: 'r1', date_closed: '2027-02-01' });
  expect(await read('Opportunities', 'o1')).toMatchObject({ ...totals, last_close: null });
  const [row] = await storage.log.readTransactions({ limit: 1 });
  await storage.log.rollbackTransaction(row?._tx_uid ?? '');
  expect(await read('Opportunities', 'o1')).toMatchObject(totals);
});

describe('undoing a change of a deal', () => {
  const readDeal = async () => {
    const deal = await read('Opportunities', 'o1');
    return [deal?.amount, deal?.currency_id];
  };
  const undoOldest = async (module: string) => {
    const rows = await storage.log.readTransactions({ limit: 9 });
    const row = rows.findLast(({ _tx_bean_module }) => _tx_bean_module === module);
    await storage.log.rollbackTransaction(row?._tx_uid ?? '');
  };
  const save = (module: string, values: Attributes) =>
    storage.copies.saveRecords({ module, records: [{ currency_id: '-99', ...values }] });

  test('returns to the present total of its line items in the former currency', async () => {
    await save('Opportunities', { id: 'o1', amount: 100, total_revenue_line_items: 1 });
    await save('RevenueLineItems', { id: 'r1', opportunity_id: 'o1', likely_case: 100 });
    await storage.changes.update('RevenueLineItems', { id: 'r1', likely_case: 20 });
    await storage.changes.update('Opportunities', { id: 'o1', currency_id: 'gbp' });
    await undoOldest('RevenueLineItems');
    await undoOldest('Opportunities');
    expect(await readDeal()).toEqual([100, '-99']);
  });

  test('leaves no trace of an amount that was entered before the first line item', async () => {
    await save('Opportunities', { id: 'o1', amount: 500, total_revenue_line_items: 0 });
    await storage.changes.update('Opportunities', { id: 'o1', amount: 700 });
    const path = { module: 'Opportunities', id: 'o1', link: 'revenuelineitems' };
    await storage.changes.createRelated(path, { id: 'r1', currency_id: '-99', likely_case: 300 });
    await storage.changes.update('Opportunities', { id: 'o1', currency_id: 'gbp' });
    await undoOldest('Opportunities');
    expect(await readDeal()).toEqual([258, 'gbp']);
    await undoOldest('RevenueLineItems');
    expect(await readDeal()).toEqual([430, 'gbp']);
    await undoOldest('Opportunities');
    expect(await readDeal()).toEqual([500, '-99']);
  });
});

test('an amount that the user has entered keeps its worth when only the currency of the deal changes', async () => {
  const deal = { id: 'o1', amount: 500, total_revenue_line_items: 0, currency_id: '-99' };
  await storage.copies.saveRecords({ module: 'Opportunities', records: [deal] });
  await storage.changes.update('Opportunities', { id: 'o1', amount: 700 });
  await storage.changes.update('Opportunities', { id: 'o1', currency_id: 'gbp' });
  expect(await read('Opportunities', 'o1')).toMatchObject({ amount: 602, currency_id: 'gbp' });
});

test('the total of a deal is unknown while a change of line items waits whose totals the user may not see', async () => {
  const records = ['r1', 'r2'].map((id) => ({ id, opportunity_id: 'o1', quantity: 1, currency_id: '-99' }));
  const deal = { id: 'o1', amount: 120, total_revenue_line_items: 2, currency_id: '-99' };
  await storage.copies.saveRecords({ module: 'Opportunities', records: [deal] });
  await storage.copies.saveRecords({ module: 'RevenueLineItems', records });
  const readAmount = async () => (await read('Opportunities', 'o1'))?.amount;
  await storage.changes.update('RevenueLineItems', { id: 'r1', name: 'Oven' });
  expect(await readAmount()).toBe(120);
  for (const change of [
    () => storage.changes.update('RevenueLineItems', { id: 'r1', quantity: 2 }),
    () => storage.changes.delete('RevenueLineItems', 'r2'),
  ]) {
    await change();
    expect(await readAmount()).toBe(null);
    const [row] = await storage.log.readTransactions({ limit: 1 });
    await storage.log.rollbackTransaction(row?._tx_uid ?? '');
    expect(await readAmount()).toBe(120);
  }
});

test('what a company calculates from an unknown total is unknown, too, in a line item and in its deal', async () => {
  const add = (module: string, source: string, more = {}) => {
    const formula = `multiply($${source}, $probability)`;
    const field = { name: 'weighted', type: 'currency', calculated: true, formula, ...more };
    Object.assign(device.metadata.modules?.[module]?.fields ?? {}, { weighted: field });
  };
  add('RevenueLineItems', 'likely_case');
  add('Opportunities', 'amount', { enforced: true });
  await storage.setup.migrate(device.metadata, { serverTime: EARLIER });
  const common = { currency_id: '-99', probability: 2, weighted: 200, date_modified: EARLIER };
  const item = {
    ...common,
    id: 'r1',
    opportunity_id: 'o1',
    likely_case: 100,
    quantity: 1,
    discount_price: 100,
  };
  const deal = { ...common, id: 'o1', amount: 100, total_revenue_line_items: 1 };
  await storage.copies.saveRecords({ module: 'Opportunities', records: [deal], isWhole: true });
  await storage.copies.saveRecords({ module: 'RevenueLineItems', records: [item], isWhole: true });
  app.user.set({ acl: { RevenueLineItems: { fields: { discount_price: { read: 'no' } } } } });
  await storage.changes.update('RevenueLineItems', { id: 'r1', quantity: 2, probability: 3 });
  expect(await read('RevenueLineItems', 'r1')).toMatchObject({ likely_case: null, weighted: null });
  expect(await read('Opportunities', 'o1')).toMatchObject({ amount: null, weighted: null });
  await storage.log.rollbackTransaction((await storage.log.readTransactions({ limit: 1 }))[0]?._tx_uid ?? '');
  expect(await read('RevenueLineItems', 'r1')).toMatchObject(item);
  expect(await read('Opportunities', 'o1')).toMatchObject(deal);
});

test('a total that the user has entered is sent again when the server has an older version of the new record', async () => {
  const item = { id: 'r1', name: 'Oven', currency_id: '-99' };
  await storage.changes.create('RevenueLineItems', { ...item, likely_case: 70 });
  await answer({ kind: 'conflict', record: { ...item, likely_case: 60, date_modified: LATER } });
  const [row] = await storage.log.readTransactions({ limit: 1 });
  expect(row?._tx_updated_fields).toMatchObject({ likely_case: { after: 70 } });
});

test('nobody can enter the amount of a deal with line items, also while the server lacks them', async () => {
  // The screen stays open.
  const shown = app.data.createBean('Opportunities');
  const mayEnter = async () => {
    shown.set({ ...(await read('Opportunities', 'o1')) });
    return ['amount', 'name'].map((name) => app.acl.hasAccessToModel('edit', shown, name));
  };
  const deal = { id: 'o1', name: 'Oven', amount: 20, currency_id: '-99' };
  const item = { id: 'r1', name: 'Door', likely_case: 20, currency_id: '-99' };
  await storage.changes.create('Opportunities', { ...deal, revenuelineitems: { create: [item] } });
  expect(await mayEnter()).toEqual([false, true]);
  await answer({ kind: 'accepted', record: { ...deal, date_modified: LATER, _acl: { fields: {} } } });
  expect(await mayEnter()).toEqual([false, true]);
  await storage.changes.delete('RevenueLineItems', 'r1');
  expect(await mayEnter()).toEqual([true, true]);
  // Other servers may not lock it.
  const known = { ...item, id: 'r2', opportunity_id: 'o1', date_modified: LATER };
  await storage.copies.saveRecords({ module: 'RevenueLineItems', records: [known] });
  expect(await mayEnter()).toEqual([true, true]);
});

test.each([333, 332.999999])(
  'a quote in another currency loses the amount of a deleted line item and gets it back, also if the server says %s',
  async (sum) => {
    await keepQuotes(storage);
    const ofQuote = { currency_id: 'sek', quote_id: 'q1' };
    const items = { p1: 100, p2: 233 };
    const products = map(items, (subtotal, id) => ({ ...ofQuote, id, bundle_id: 'g1', subtotal }));
    await storage.copies.saveRecords({ module: 'Products', records: products });
    const totals = { ...ofQuote, subtotal: sum };
    await storage.copies.saveRecords({ module: 'ProductBundles', records: [{ ...totals, id: 'g1' }] });
    await storage.copies.saveRecords({ module: 'Quotes', records: [{ ...totals, id: 'q1' }] });
    const readTotals = async () =>
      [await read('Quotes', 'q1'), await read('ProductBundles', 'g1')].map((record) => record?.subtotal);
    await storage.changes.delete('Products', 'p2');
    expect(await readTotals()).toEqual([100, 100]);
    const [row] = await storage.log.readTransactions({ limit: 1 });
    await storage.log.rollbackTransaction(row?._tx_uid ?? '');
    expect([await readTotals(), await listWaiting()]).toEqual([[333, 333], []]);
  },
);

test('a quote adds up a line item with the rate at which it was saved, until it gets another currency', async () => {
  await keepQuotes(storage);
  const date_modified = '2026-12-31T10:00:00Z';
  const old = {
    id: 'p1',
    date_modified,
    currency_id: 'gbp',
    base_rate: 0.5,
    quote_id: 'q1',
    bundle_id: 'g1',
  };
  const totals = { date_modified, currency_id: '-99', base_rate: 1, subtotal: 200, quote_id: 'q1' };
  await storage.copies.saveRecords({
    module: 'Products',
    records: [{ ...old, discount_price: 100, quantity: 1, subtotal: 100 }],
  });
  await storage.copies.saveRecords({ module: 'ProductBundles', records: [{ ...totals, id: 'g1' }] });
  await storage.copies.saveRecords({ module: 'Quotes', records: [{ ...totals, id: 'q1' }] });
  const readTotal = async () => (await read('Quotes', 'q1'))?.subtotal;
  await storage.changes.update('Products', { id: 'p1', quantity: 2 });
  expect(await readTotal()).toBe(400);
  await storage.changes.update('Products', { id: 'p1', currency_id: 'usd', discount_price: 108 });
  expect(await readTotal()).toBe(200);
  const [row] = await storage.log.readTransactions({ limit: 1 });
  await storage.log.rollbackTransaction(row?._tx_uid ?? '');
  expect(await readTotal()).toBe(400);
});

const forQuote = { currency_id: '-99', quote_id: 'q1' };
const newItem = { ...forQuote, id: 'p2', discount_price: 10, quantity: 2 };

test.each<[what: string, save: () => Promise<unknown>, totals: number[]]>([
  ['a new line item', () => addTo('ProductBundles', 'g1', 'products', newItem), [50, 50]],
  [
    'a new line item that its form has added up',
    async () => {
      await storage.changes.update('Quotes', { id: 'q1', subtotal: 50 });
      await storage.changes.update('ProductBundles', { id: 'g1', subtotal: 50 });
      await addTo('ProductBundles', 'g1', 'products', { ...newItem, subtotal: 20 });
    },
    [50, 50],
  ],
  [
    'a new group',
    async () => {
      await addTo('Quotes', 'q1', 'product_bundles', { ...forQuote, id: 'g2' });
      await addTo('ProductBundles', 'g2', 'products', newItem);
    },
    [50, 30, 20],
  ],
  [
    'everything in a new quote',
    async () => {
      await storage.copies.remove('Quotes', ['q1']);
      const group = {
        ...forQuote,
        id: 'g2',
        subtotal: 20,
        products: { create: [{ ...newItem, subtotal: 20 }] },
      };
      await storage.changes.create('Quotes', { id: 'q1', product_bundles: { create: [group] } });
    },
    [20, 20],
  ],
])('a quote includes %s at once, also if the totals are left to the server', async (_what, save, totals) => {
  await keepQuotes(storage);
  const item = { ...forQuote, id: 'p1', bundle_id: 'g1', discount_price: 30, quantity: 1, subtotal: 30 };
  await storage.copies.saveRecords({ module: 'Products', records: [item] });
  for (const [module, id] of Object.entries({ ProductBundles: 'g1', Quotes: 'q1' }))
    await storage.copies.saveRecords({ module, records: [{ ...forQuote, id, subtotal: 30 }], isWhole: true });
  await save();
  const quote = await read('Quotes', 'q1');
  const groups = sortBy(listOf(quote?.bundles).map(membersOf), 'id');
  expect([quote, ...groups].map((record) => record?.subtotal)).toEqual(totals);
});

function addTo(module: string, id: string, link: string, values: Attributes): Promise<unknown> {
  return storage.changes.createRelated({ module, id, link }, values);
}

test('a quote shows the total of its line items while the server still lacks a change of one', async () => {
  await keepQuotes(storage);
  const ofQuote = { currency_id: '-99', quote_id: 'q1' };
  const items = { p1: 30, p2: 20 };
  const products = Object.entries(items).map(([id, subtotal]) => ({
    ...ofQuote,
    ...{ id, bundle_id: 'g1', discount_price: 10, quantity: subtotal / 10, subtotal },
  }));
  const [quote, group] = ['q1', 'g1'].map((id) => ({ ...ofQuote, id, subtotal: 50, date_modified: EARLIER }));
  const saveQuote = async () => {
    await storage.copies.saveRecords({ module: 'Quotes', records: [{ ...quote }] });
    await storage.copies.saveRecords({ module: 'ProductBundles', records: [{ ...group }] });
  };
  await storage.copies.saveRecords({ module: 'Products', records: products });
  await saveQuote();
  await storage.changes.update('Quotes', { id: 'q1', name: 'Ovens', subtotal: 110 });
  await storage.changes.update('ProductBundles', { id: 'g1', name: 'Extras', subtotal: 110 });
  await storage.changes.update('Products', { id: 'p1', quantity: 9, subtotal: 90 });
  const readTotals = async () =>
    [await read('Quotes', 'q1'), await read('ProductBundles', 'g1')].map((record) => record?.subtotal);

  await answer({ kind: 'accepted', record: { ...quote, name: 'Ovens' } });
  await answer({ kind: 'accepted', record: { ...group, name: 'Extras' } });
  expect(await readTotals()).toEqual([110, 110]);
  await answer(refused);
  await saveQuote();
  expect([await readTotals(), await listWaiting()]).toEqual([[110, 110], ['UPDATE p1 422']]);
});

test.each([
  [
    'that had waited',
    async (item: Attributes & { id: string }) => {
      await storage.changes.update('Products', { id: item.id, quantity: 3 });
      await answer({ kind: 'accepted', record: item });
    },
  ],
  [
    'that did not wait',
    (item: Attributes) => storage.copies.saveRecords({ module: 'Products', records: [item], isChange: true }),
  ],
])(
  'an answer from before the server got a line item %s does not bring back the former total of its quote',
  async (_how, send) => {
    await keepQuotes(storage);
    const { copies } = storage;
    const ofQuote = { currency_id: '-99', quote_id: 'q1', subtotal: 20 };
    const item = { ...ofQuote, id: 'p1', bundle_id: 'g1', discount_price: 10, quantity: 2 };
    const receive = async (subtotal: number, askedAt: number) => {
      const [quote, group] = ['q1', 'g1'].map((id) => ({ ...ofQuote, id, subtotal, date_modified: EARLIER }));
      await copies.saveRecords({ module: 'Quotes', records: [{ ...quote }], askedAt });
      await copies.saveRecords({ module: 'ProductBundles', records: [{ ...group }], askedAt });
    };
    await copies.saveRecords({ module: 'Products', records: [item] });
    await receive(20, copies.changeCount);
    const early = copies.changeCount;
    await send({ ...item, quantity: 3, subtotal: 30 });
    await receive(30, copies.changeCount);
    await receive(20, early);
    expect(await read('Quotes', 'q1')).toMatchObject({ subtotal: 30 });
    expect(await read('ProductBundles', 'g1')).toMatchObject({ subtotal: 30 });
    await receive(50, copies.changeCount);
    expect(await read('Quotes', 'q1')).toMatchObject({ subtotal: 50 });
  },
);

test('yes or no stays what it is in a change when the device calculates it again', async () => {
  const asks = (name: string, formula: string) => ({
    [name]: { name, type: 'bool', calculated: true, formula },
  });
  Object.assign(device.metadata.modules?.Opportunities?.fields ?? {}, {
    ...asks('is_likely', 'greaterThan($probability, 50)'),
    ...asks('is_wide', 'greaterThan(count($revenuelineitems), 1)'),
  });
  await storage.setup.migrate(device.metadata, { serverTime: EARLIER });
  const items = ['r1', 'r2'].map((id) => ({ id, name: id }));
  const deal = { id: 'o1', name: 'Oven', is_wide: true, revenuelineitems: { create: items } };
  await storage.changes.create('Opportunities', deal);
  await storage.changes.delete('RevenueLineItems', 'r1');
  const created = (await storage.log.next())?.row._tx_updated_fields;
  expect(created).toMatchObject({ is_wide: { after: false } });

  const server = { id: 'o2', probability: 20, is_likely: false, date_modified: EARLIER };
  await storage.copies.saveRecords({ module: 'Opportunities', records: [server] });
  await storage.changes.update('Opportunities', { id: 'o2', probability: 80, is_likely: true });
  const [row] = await storage.log.readTransactions({ limit: 1 });
  const record = { ...server, name: 'Ovens', date_modified: LATER };
  await storage.log.resolve(row as LogRow, { kind: 'conflict', record });
  const [renewed] = await storage.log.readTransactions({ limit: 1 });
  expect(renewed?._tx_updated_fields).toMatchObject({ is_likely: { before: false, after: true } });
});

describe('a new stage of a deal with its line items', () => {
  const inDeal = { opportunity_id: 'o1', sales_stage: 'Prospecting', probability: 10 };
  const won = { sales_stage: 'Closed Won', probability: 100 };
  const deal = { id: 'o1', date_modified: EARLIER, sales_stage: 'Prospecting', probability: 10 };
  const counts = { total_revenue_line_items: 3, closed_revenue_line_items: 1 };
  /** The form never shows what it has passed on to the line items. */
  const setStage = async (stage: string) => {
    const seen = { ...(await read('Opportunities', 'o1')), sales_stage_cascade: '' };
    const values = { id: 'o1', sales_stage: stage, sales_stage_cascade: stage };
    await storage.changes.update('Opportunities', values, { seen });
  };
  const listItems = async () =>
    (await storage.records.list('RevenueLineItems', { order_by: 'id:asc' })).map((item) => item.sales_stage);
  const countClosed = async () => (await read('Opportunities', 'o1'))?.closed_revenue_line_items;
  const undo = async (index: number) => {
    const rows = (await storage.log.readTransactions({ limit: 9 })).reverse();
    await storage.log.rollbackTransaction(rows[index]?._tx_uid ?? '');
  };
  const items = [
    { ...inDeal, id: 'r1', name: 'Door' },
    { ...inDeal, id: 'r2', name: 'Oven' },
    { ...inDeal, id: 'r3', sales_stage: 'Closed Lost' },
    { ...inDeal, id: 'r4', opportunity_id: 'o2' },
  ];
  const saveItems = (askedAt?: number) =>
    storage.copies.saveRecords({ module: 'RevenueLineItems', records: items, askedAt });

  beforeEach(async () => {
    await saveItems();
    await storage.copies.saveRecords({ module: 'Opportunities', records: [{ ...deal, ...counts }] });
  });

  test('is shown in those that are open, and sent once', async () => {
    await setStage('Closed Won');
    await saveItems();
    expect(await listItems()).toEqual(['Closed Won', 'Closed Won', 'Closed Lost', 'Prospecting']);
    expect(await read('RevenueLineItems', 'r1')).toMatchObject(won);
    expect([await countClosed(), await listWaiting()]).toEqual([3, ['UPDATE o1']]);
    const record = { ...deal, ...won, ...counts, closed_revenue_line_items: 3, date_modified: LATER };
    const { askedAt } = storage.log.watchOwn();
    await answer({ kind: 'accepted', record });
    // The answer to an earlier request.
    await saveItems(askedAt);
    expect(await listItems()).toEqual(['Closed Won', 'Closed Won', 'Closed Lost', 'Prospecting']);
    expect([await countClosed(), await listWaiting()]).toEqual([3, []]);
    // The server may have changed more in them.
    expect(await storage.marks.read('RevenueLineItems', 9)).toMatchObject([{ id: 'r1' }, { id: 'r2' }]);
  });

  test('goes on from the last one, and is undone in any order', async () => {
    await storage.changes.update('RevenueLineItems', { id: 'r1', sales_stage: 'Proposal', probability: 60 });
    await setStage('Qualification');
    await setStage('Closed Won');
    await undo(1);
    expect(await listItems()).toEqual(['Closed Won', 'Closed Won', 'Closed Lost', 'Prospecting']);
    await undo(0);
    await undo(0);
    expect(await listItems()).toEqual(['Prospecting', 'Prospecting', 'Closed Lost', 'Prospecting']);
    expect([await read('RevenueLineItems', 'r1'), await countClosed()]).toMatchObject([
      { probability: 10 },
      1,
    ]);
  });

  test('is sent before a later change of a line item, also after a conflict', async () => {
    await setStage('Closed Won');
    await storage.changes.update('RevenueLineItems', { id: 'r1', sales_stage: 'Proposal', probability: 60 });
    await answer({
      kind: 'conflict',
      record: { ...deal, ...counts, next_step: 'Call', date_modified: LATER },
    });
    const next = await storage.log.next();
    // With an older date, the server would report the same conflict again.
    expect(next).toMatchObject({ row: { _tx_bean_id: 'o1' }, record: { date_modified: LATER } });
    expect(await storage.log.next(new Set([next?.row._tx_uid ?? '']))).toBeUndefined();
  });

  test('is shown while it waits, also when the server has got the one before, and in lists from the server', async () => {
    await setStage('Qualification');
    await setStage('Closed Won');
    const record = { ...deal, ...counts, sales_stage: 'Qualification', date_modified: LATER };
    await answer({ kind: 'accepted', record });
    expect(await listItems()).toEqual(['Closed Won', 'Closed Won', 'Closed Lost', 'Prospecting']);
    const unsent = await storage.log.findUnsent(['r1', 'r3']);
    expect([...unsent].map(([id, names]) => [id, names.has('sales_stage')])).toEqual([['r1', true]]);
    await undo(0);
    expect(await listItems()).toEqual(['Qualification', 'Qualification', 'Closed Lost', 'Prospecting']);
    expect((await storage.log.findUnsent(['r1'])).size).toBe(0);
  });

  test('is shown in line items that the device gets to know, or that colleagues add to the deal, while it waits', async () => {
    await setStage('Closed Won');
    const records = [
      { ...inDeal, id: 'r4' },
      { ...inDeal, id: 'r5' },
      { ...inDeal, id: 'r6', sales_stage: 'Closed Lost' },
    ];
    for (const _time of ['first', 'again'])
      await storage.copies.saveRecords({ module: 'RevenueLineItems', records });
    const shown = await listItems();
    expect(shown).toEqual([
      ...Array(2).fill('Closed Won'),
      'Closed Lost',
      'Closed Won',
      'Closed Won',
      'Closed Lost',
    ]);
    expect([await countClosed(), await listWaiting()]).toEqual([5, ['UPDATE o1']]);
    await undo(0);
    expect((await listItems()).slice(3)).toEqual(['Prospecting', 'Prospecting', 'Closed Lost']);
    expect(await countClosed()).toBe(1);
    // The user has entered the last one since.
    await setStage('Closed Won');
    await storage.copies.saveRecords({
      module: 'RevenueLineItems',
      records: [{ ...inDeal, id: 'r7' }],
      isChange: true,
    });
    expect((await listItems()).at(-1)).toBe('Prospecting');
  });

  test.each([
    ['closed', { sales_stage: 'Closed Lost' }],
    ['moved to another deal', { opportunity_id: 'o2' }],
  ])('is shown in a line item that was %s before, once that is undone', async (_what, values) => {
    await storage.changes.update('RevenueLineItems', { id: 'r1', ...values });
    await setStage('Closed Won');
    await undo(0);
    expect(await listItems()).toEqual(['Closed Won', 'Closed Won', 'Closed Lost', 'Prospecting']);
    await undo(0);
    expect(await listItems()).toEqual(['Prospecting', 'Prospecting', 'Closed Lost', 'Prospecting']);
  });

  test('no longer counts for a line item that has changed since the server refused it', async () => {
    await setStage('Closed Won');
    await answer(refused);
    // So the line item's change is sent by way of the log.
    expect(await storage.log.isInWayOf({ id: 'r1' })).toBe(true);
    await storage.changes.update('RevenueLineItems', { id: 'r1', sales_stage: 'Proposal' });
    const record = { ...inDeal, id: 'r1', sales_stage: 'Proposal', date_modified: LATER };
    await answer({ kind: 'accepted', record });
    expect(await listItems()).toEqual(['Proposal', 'Closed Won', 'Closed Lost', 'Prospecting']);
    await storage.changes.update('RevenueLineItems', { id: 'r1', name: 'Gate' });
    await undo(1);
    await undo(0);
    expect(await listItems()).toEqual(['Proposal', 'Prospecting', 'Closed Lost', 'Prospecting']);
  });

  test('is also that of a new line item that the server has refused before', async () => {
    const path = { module: 'Opportunities', id: 'o1', link: 'revenuelineitems' };
    await storage.changes.createRelated(path, { id: 'r5', sales_stage: 'Prospecting' });
    await answer(refused);
    await setStage('Closed Won');
    await answer({ kind: 'accepted', record: { ...deal, ...won, ...counts, date_modified: LATER } });
    const [creation, ...others] = await storage.log.list();
    expect([creation?._tx_updated_fields, others]).toMatchObject([
      { sales_stage: { after: 'Closed Won' }, probability: { after: 100 } },
      [],
    ]);
  });

  test('is shown at once if the server has it, except where the user has chosen another one', async () => {
    await storage.changes.update('RevenueLineItems', { id: 'r1', sales_stage: 'Proposal' });
    await storage.copies.passOn('Opportunities', { id: 'o1', sales_stage_cascade: 'Closed Won' });
    expect(await listItems()).toEqual(['Proposal', 'Closed Won', 'Closed Lost', 'Prospecting']);
  });

  test('is taken back if the user chooses that of a colleague', async () => {
    await setStage('Closed Won');
    const record = { ...deal, ...counts, sales_stage: 'Proposal', date_modified: LATER };
    await answer({ kind: 'given up', record, fields: ['sales_stage'] });
    expect(await listItems()).toEqual(['Prospecting', 'Prospecting', 'Closed Lost', 'Prospecting']);
    expect([await countClosed(), await listWaiting()]).toEqual([1, []]);
  });
});
