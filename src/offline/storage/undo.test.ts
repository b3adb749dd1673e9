/*
 * Takes random series of user steps on a device's storage, rolls some of them back in random
 * order, and compares what is visible with a second storage that only took the steps that were
 * kept. Both storages open from the same snapshot, filled once before the test. A step is a
 * function of a storage, found by its name, and first looks at what that storage shows, so it does
 * nothing if its record isn't there. The test ties a step to the log rows that appear while it
 * runs, and these rows are what it rolls back later.
 */
import fc from 'fast-check';
import { mapValues, omitBy, pick, sortBy } from 'lodash-es';
import { beforeAll, expect, test } from 'vitest';
import { type MemoryDatabase, openMemoryDatabase } from '../../../phone/memory-database';
import { app } from '../../framework/app';
import type { Metadata } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import type { OfflineStorage, StoredRecord } from './offline-storage';
import { SqlStorage } from './sql-storage';
import { createFileStore, createTestStorage, SERVER_TIME } from './test-storage';

/**
 * Also stretches the timeout at the end: 100 histories get 110 seconds, 1000 get 560.
 */
const HISTORIES = Number(process.env.HISTORIES ?? 100);
/**
 * With the same seed and the same steps, a failing run can be repeated; another seed tries other
 * histories.
 */
const SEED = Number(process.env.SEED ?? 1);

/**
 * A new kind of record needs a letter of its own here, because steps and comparisons derive the
 * module from the id alone.
 */
const MODULES = {
  a: 'Accounts',
  c: 'Contacts',
  o: 'Opportunities',
  k: 'Calls',
  m: 'Meetings',
  r: 'RevenueLineItems',
  d: 'Documents',
  p: 'Purchases',
};

/** The first letter of an id says the module. */
const moduleOf = (id: string) => MODULES[id[0] as keyof typeof MODULES];

/**
 * The numbers have to agree with each other from the start: r1 has 1 × 100 − 10 = 90 as its likely
 * case, which is what `sell` would calculate. The names of partners repeat the names of the
 * records they point to, so that a rename has copies to reach.
 */
const RECORDS = [
  { id: 'a1', name: 'Sails' },
  { id: 'a2', name: 'Bakery' },
  { id: 'c1', name: 'Lee', account_id: 'a1', account_name: 'Sails' },
  { id: 'c3', name: 'Hall', deputy_id: 'c4', deputy_name: 'Weber' },
  { id: 'c4', name: 'Weber', deputy_id: 'c3', deputy_name: 'Hall' },
  {
    ...{ id: 'o1', name: 'Deal', currency_id: '-99', amount: 100, best_case: 200, worst_case: 50 },
    total_revenue_line_items: 0,
  },
  // The device only knows one of its line items.
  { id: 'o2', name: 'Other deal', currency_id: '-99', amount: 390, total_revenue_line_items: 2 },
  { id: 'k1', name: 'Ring', parent_type: 'Contacts', parent_id: 'c1', parent_name: 'Lee' },
  {
    id: 'r1',
    name: 'Oven',
    opportunity_id: 'o2',
    opportunity_name: 'Other deal',
    currency_id: '-99',
    quantity: 1,
    discount_price: 100,
    discount_amount: 10,
    discount_select: 0,
    likely_case: 90,
  },
  { id: 'd1', name: 'Terms', opportunity_id: 'o1', opportunity_name: 'Deal' },
  { id: 'd2', name: 'Draft' },
  { id: 'p1', name: 'Oven' },
  { id: 'p2', name: 'Door', machine_id: 'p1', machine_name: 'Oven' },
  { id: 'p3', name: 'Handle' },
  { id: 'm1', name: 'Fair', date_start: '2026-03-02T10:00:00Z', date_end: '2026-03-02T11:00:00Z' },
];

/**
 * Limits the comparison: a step that changes a field outside this list needs the field added, or a
 * wrong value after undoing it goes unnoticed.
 */
const FIELDS = [
  ...['name', 'my_favorite', 'account_id', 'account_name', 'parent_type', 'parent_id', 'parent_name'],
  ...['currency_id', 'amount', 'best_case', 'worst_case', 'date_start', 'date_end'],
  'repeat_type',
  ...['contract_id', 'contract_name', 'opportunity_id', 'opportunity_name', 'machine_id', 'machine_name'],
  ...['successor_id', 'successor_name', 'former_id', 'former_name', 'deputy_id', 'deputy_name'],
  ...[
    'quantity',
    'discount_price',
    'discount_amount',
    'discount_select',
    'likely_case',
    'total_revenue_line_items',
  ],
];

/**
 * The links whose related ids are compared as well. Modules without an entry are compared by their
 * fields alone.
 */
const LINKS: Record<string, string[]> = {
  Accounts: ['contacts', 'opportunities', 'calls'],
  Contacts: ['accounts', 'opportunities'],
  Opportunities: ['contacts'],
  Purchases: ['parts'],
};

/**
 * Gets the storage as an argument and keeps nothing between calls, because the same step may run
 * on two storages that differ by then.
 */
type Step = (storage: OfflineStorage) => Promise<unknown>;

/**
 * Callers take an empty result as a record that the user doesn't see, and skip their step.
 */
const read = ({ records }: OfflineStorage, id: string) => records.read(moduleOf(id), id);

/** Users only change what they see. */
const change =
  (id: string, values: Attributes | ((record: StoredRecord) => Attributes)): Step =>
  async (storage) => {
    const record = await read(storage, id);
    if (!record) return;
    // A function gets the record as this storage shows it now, so amounts are derived from its
    // present state and not from the one at the start.
    const entered = typeof values === 'function' ? values(record) : values;
    // The id comes last, so entered values can't redirect the change to another record. Each
    // change of m1 is made for the series, also one that only moves its start.
    await storage.changes.update(moduleOf(id), { ...entered, id }, { isForSeries: id === 'm1' });
  };

/** Enters a partner in the form of a record. */
const choose =
  (id: string, partnerId: string): Step =>
  async (storage) => {
    // Read at the time of the step, because the form enters the partner's present name: after a1
    // was renamed to "Masts", choosing it enters "Masts".
    const partner = await read(storage, partnerId);
    // The log can't tell whether a contact had its new main account before, as another one.
    const path = { module: moduleOf(id), id, link: 'accounts' };
    // Only c1 is asked for its links; for the others the path stays unused.
    if (!partner || (id === 'c1' && (await storage.records.readRelated(path, partnerId)))) return;
    const { name } = partner;
    const asParent = { parent_type: moduleOf(partnerId), parent_id: partnerId, parent_name: name };
    // A call refers to its partner by type, id and name of a parent, the other records by the
    // fields of an account.
    await change(id, id === 'k1' ? asParent : { account_id: partnerId, account_name: name })(storage);
  };

/**
 * Both ends have to be visible. An existing link isn't checked, so linking twice reaches the
 * storage twice.
 */
const link =
  (id: string, name: string, relatedId: string): Step =>
  async (storage) => {
    const path = { module: moduleOf(id), id, link: name };
    if ((await read(storage, id)) && (await read(storage, relatedId)))
      await storage.changes.link(path, relatedId);
  };

const unlink =
  (id: string, name: string, relatedId: string): Step =>
  async (storage) => {
    const path = { module: moduleOf(id), id, link: name };
    // Without this check, the step would remove links that the user can't see in the list.
    if (await storage.records.readRelated(path, relatedId)) await storage.changes.unlink(path, relatedId);
  };

/**
 * The id is fixed and not generated, so that both storages give the new record the same one and
 * can be compared.
 */
const create =
  (id: string, path?: { id: string; link: string }, partner?: Attributes): Step =>
  async ({ changes, records }) => {
    const module = moduleOf(id);
    const values = { id, name: 'New', ...partner };
    // Several steps share an id, such as "create a3" and "create a3 for c1". The later one is
    // skipped while the record is found.
    if ((await records.readRecordsByIds(module, [id])).length) return;
    if (!path) await changes.create(module, values);
    else if (await records.read(moduleOf(path.id), path.id))
      await changes.createRelated({ ...path, module: moduleOf(path.id) }, values);
  };

/** Renames a record that was opened from another one. */
const renameThrough =
  (path: { id: string; link: string }, id: string, name: string): Step =>
  async ({ changes, records }) => {
    const full = { ...path, module: moduleOf(path.id) };
    if (await records.readRelated(full, id)) await changes.updateRelated(full, { id, name });
  };

const remove =
  (id: string): Step =>
  async (storage) =>
    (await read(storage, id)) && storage.changes.delete(moduleOf(id), id);

const star =
  (id: string, flag: boolean): Step =>
  async (storage) =>
    (await read(storage, id)) && storage.changes.favorite(moduleOf(id), id, flag);

/** Enters amounts in a currency. The app converts the others if the deal had another one. */
const price = (currency_id: string, entered: Attributes = {}): Step =>
  change('o1', (deal) => {
    // The currency before this step; the amounts that aren't entered are converted from it.
    const former = String(deal.currency_id);
    const convert = (amount: unknown) =>
      former === currency_id ? amount : app.currency.convertAmount(amount, former, currency_id);
    // Entered amounts come last and replace converted ones: for 180 pounds, the best case is 180
    // and the worst case is the former one converted to pounds. The `amount` isn't passed on at
    // all.
    return { ...mapValues(pick(deal, 'best_case', 'worst_case'), convert), currency_id, ...entered };
  });

/** Enters values of a line item. The form calculates its total. */
const sell = (entered: Attributes): Step =>
  change('r1', (item) => {
    // Entered values win over stored ones, so this is the currency and the kind of discount after
    // the change.
    const { currency_id, quantity, discount_select } = { ...item, ...entered };
    // An entered number already is in the new currency and is taken as it is, even 0, which `??`
    // keeps. A stored one is converted from the item's currency.
    const enter = (name: string) =>
      Number(
        entered[name] ??
          app.currency.convertAmount(item[name], String(item.currency_id), String(currency_id)),
      );
    const price = Number(quantity) * enter('discount_price');
    // A percentage has no currency and mustn't be converted; a discount that is an amount must be.
    const discount = discount_select
      ? Number(entered.discount_amount ?? item.discount_amount)
      : enter('discount_amount');
    // At the start, selling 20 gives 20 × 100 − 10 = 1990. With 10 percent, a tenth of the price
    // is taken off instead. An entered `likely_case` replaces this total below, as in "a total of
    // 50 dollars for r1".
    const total = price - (discount_select ? (price * discount) / 100 : discount);
    return {
      discount_price: enter('discount_price'),
      discount_amount: discount,
      likely_case: Number(total.toFixed(2)),
      ...entered,
    };
  });

const SALE = { currency_id: '-99', likely_case: 30 };

/**
 * Histories draw from the keys, so adding or moving a step changes what a seed produces. The
 * examples refer to keys as plain strings, and a name without a step is passed over silently;
 * rename both together.
 */
const STEPS: Record<string, Step> = {
  'rename r1': change('r1', { name: 'Stove' }),
  'rename a1': change('a1', { name: 'Masts' }),
  'rename a1 again': change('a1', { name: 'Oars' }),
  'create d3 for o1': create('d3', { id: 'o1', link: 'contract' }, { opportunity_id: 'o1' }),
  'create o3 for d1': create('o3', { id: 'd1', link: 'opportunities' }, { contract_id: 'd1' }),
  'rename c1 of a1': renameThrough({ id: 'a1', link: 'contacts' }, 'c1', 'Hall'),
  'rename a1 of c1': renameThrough({ id: 'c1', link: 'accounts' }, 'a1', 'Hulls'),
  'create a3': create('a3'),
  'create a3 for c1': create('a3', { id: 'c1', link: 'accounts' }),
  'create c2 for a2': create('c2', { id: 'a2', link: 'contacts' }),
  'delete a2': remove('a2'),
  'delete c1': remove('c1'),
  'star c1': star('c1', true),
  'unstar c1': star('c1', false),
  'clear the account of c1': change('c1', { account_id: '', account_name: '' }),
  'link o1 to c1': link('o1', 'contacts', 'c1'),
  'link c1 to o1': link('c1', 'opportunities', 'o1'),
  'unlink o1 from c1': unlink('o1', 'contacts', 'c1'),
  'o1 in pounds': price('gbp'),
  'o1 in dollars': price('-99'),
  'o1 for 180 pounds': price('gbp', { best_case: 180 }),
  'o1 for 70 dollars': price('-99', { worst_case: 70 }),
  'sell 20 of r1': sell({ quantity: 20 }),
  'r1 without discount': sell({ discount_amount: 0 }),
  'r1 for 10 % less in pounds': sell({ discount_amount: 10, discount_select: true, currency_id: 'gbp' }),
  'r1 for 30 dollars less': sell({ discount_amount: 30, discount_select: false, currency_id: '-99' }),
  'r1 for 70 dollars': sell({ discount_price: 70, currency_id: '-99' }),
  'r1 in pounds': sell({ currency_id: 'gbp' }),
  'a total of 50 dollars for r1': sell({ likely_case: 50, currency_id: '-99' }),
  'o1 for 700 in total': change('o1', ({ total_revenue_line_items, currency_id }) =>
    total_revenue_line_items ? {} : { amount: 700, currency_id },
  ),
  'o2 in pounds': change('o2', { currency_id: 'gbp' }),
  'o2 in dollars': change('o2', { currency_id: '-99' }),
  'r1 for o1': change('r1', { opportunity_id: 'o1', opportunity_name: 'Deal' }),
  'delete r1': remove('r1'),
  'create r2 for o1': create('r2', { id: 'o1', link: 'revenuelineitems' }, SALE),
  'create r2 for o2': create('r2', { id: 'o2', link: 'revenuelineitems' }, SALE),
  'start m1 earlier': change('m1', { date_start: '2026-03-02T08:00:00Z' }),
  'repeat m1 weekly': change('m1', { repeat_type: 'Weekly' }),
  'repeat m1 daily': change('m1', { repeat_type: 'Daily' }),
  'end m1 later': change('m1', { date_end: '2026-03-02T12:00:00Z' }),
};
// Reaches the same partners in two ways, through the form of the record and through the list of
// the account. Steps with a3 do nothing until another step has created it.
for (const account of ['a1', 'a2', 'a3']) {
  for (const [id, name] of Object.entries({ c1: 'contacts', o1: 'opportunities', k1: 'calls' })) {
    STEPS[`choose ${account} in ${id}`] = choose(id, account);
    STEPS[`link ${account} to ${id}`] = link(account, name, id);
    STEPS[`unlink ${account} from ${id}`] = unlink(account, name, id);
  }
}

/** Chooses the only partner of a record in its form. */
const pair =
  (id: string, field: string, partnerId: string): Step =>
  async (storage) => {
    // An empty id clears the field together with its name, without reading a record.
    const partner = partnerId ? await read(storage, partnerId) : { name: '' };
    if (!partner) return;
    await change(id, { [`${field}_id`]: partnerId, [`${field}_name`]: partner.name })(storage);
  };

// Relations are entered from both ends, such as the contract of a deal and the opportunity of a
// document, because a choice at one end can change what the other shows.
for (const [field, ids, partners] of [
  ['contract', ['o1', 'o2'], ['d1', 'd2', '']],
  ['opportunity', ['d1', 'd2'], ['o1', 'o2', '']],
  ['successor', ['p1', 'p2'], ['p2', 'p3', '']],
  ['former', ['p2', 'p3'], ['p1', 'p2', '']],
  ['deputy', ['c1', 'c3', 'c4'], ['c1', 'c3', 'c4', '']],
] as const) {
  for (const id of ids) {
    // The empty partner clears the field; its key ends with a space, as in "o1 with the contract
    // ". No record is paired with itself.
    for (const partner of partners)
      if (partner !== id) STEPS[`${id} with the ${field} ${partner}`] = pair(id, field, partner);
  }
}
for (const [id, name, partner] of [
  ['d1', 'opportunities', 'o1'],
  ['d1', 'opportunities', 'o2'],
  ['d2', 'opportunities', 'o1'],
  ['o2', 'contract', 'd1'],
  ['p2', 'successor', 'p3'],
  ['p1', 'successor', 'p3'],
  ['c1', 'deputy', 'c3'],
  ['c4', 'deputy', 'c1'],
  ['c3', 'deputy', 'c4'],
] as const) {
  // The path starts at `id`, the partner is the related record, although the key names the partner
  // first.
  STEPS[`link ${partner} to the ${name} of ${id}`] = link(id, name, partner);
  STEPS[`unlink ${partner} from the ${name} of ${id}`] = unlink(id, name, partner);
}
// Lists p2 and p3 in both directions, so a history can turn a machine and its part around.
for (const [machine, part] of [
  ['p1', 'p2'],
  ['p1', 'p3'],
  ['p2', 'p3'],
  ['p3', 'p2'],
] as const) {
  STEPS[`choose ${machine} in ${part}`] = pair(part, 'machine', machine);
  STEPS[`link ${part} to ${machine}`] = link(machine, 'parts', part);
  STEPS[`unlink ${part} from ${machine}`] = unlink(machine, 'parts', part);
}

/**
 * Set once before the test and only read afterwards; histories never write to this snapshot but to
 * databases opened from it.
 */
let metadata: Metadata;
let content: Uint8Array<ArrayBuffer>;

beforeAll(async () => {
  const device = await createTestStorage();
  for (const record of RECORDS) {
    const records = [{ ...record, date_modified: SERVER_TIME }];
    await device.storage.copies.saveRecords({ module: moduleOf(record.id), records });
  }
  ({ metadata } = device);
  // Copied last, when all records are saved, since later changes to the device wouldn't be part of
  // it.
  content = await device.database.copy();
});

/**
 * Gives each storage a database and a file store of its own, while the cache is the one of the
 * app. The caller closes the database.
 */
async function open(): Promise<{ storage: OfflineStorage; database: MemoryDatabase }> {
  const database = await openMemoryDatabase(content);
  const storage = new SqlStorage({ database, cache: app.cache, files: createFileStore() });
  await storage.setup.check(metadata);
  return { storage, database };
}

/** What the user sees of all records. */
async function look(storage: OfflineStorage): Promise<Attributes> {
  const seen: Attributes = {};
  // Adds the ids that `create` steps can make. A step that creates another id needs it here, or
  // its record is never compared.
  for (const id of [...RECORDS.map((record) => record.id), 'a3', 'c2', 'd3', 'o3', 'r2']) {
    const module = moduleOf(id);
    const record = await read(storage, id);
    // A record that isn't visible gets no key, so the comparison also fails if it exists on one
    // side only.
    if (!record) continue;
    // Treats empty text, null, 0, false and absent fields as the same: a total of 0 line items
    // equals no total.
    seen[id] = omitBy(pick(record, FIELDS), (value) => !value);
    for (const name of LINKS[module] ?? []) {
      const related = await storage.records.listRelated({ module, id, link: name }, {});
      // Sorted, because the order in which related records are listed isn't part of the
      // comparison.
      seen[`${name} of ${id}`] = sortBy(related.map((other) => other.id));
    }
  }
  return seen;
}

/** A step that the user takes, and when it is undone; 0 for never. */
const history = fc.array(
  fc.record({ name: fc.constantFrom(...Object.keys(STEPS)), undone: fc.nat({ max: 4 }) }),
  { minLength: 1, maxLength: 5 },
);

/** The same field of two records, one of which was opened from the other. */
const RELATED = [
  { name: 'rename a1', undone: 1 },
  { name: 'rename c1 of a1', undone: 0 },
];

/** Each choice parts a deal and a contract that belonged to others. */
const PAIRED = [
  { name: 'd2 with the opportunity o1', undone: 1 },
  { name: 'o1 with the contract d1', undone: 2 },
  { name: 'd1 with the opportunity o2', undone: 0 },
];

/** Each link parts a deal and a contract that belonged to others. */
const LINKED = [
  { name: 'link o2 to the opportunities of d1', undone: 1 },
  { name: 'link o1 to the opportunities of d2', undone: 0 },
];

/** The second change names the type of the rule, because it is for the whole series. */
const REPEATED = [
  { name: 'repeat m1 weekly', undone: 1 },
  { name: 'end m1 later', undone: 0 },
];

/** The device doesn't know which partner the record shows after a link was removed that it didn't show. */
const UNLINKED = [
  { name: 'p3 with the former p2', undone: 1 },
  { name: 'unlink p3 from the successor of p2', undone: 1 },
];

/** A record can have partners at both ends of a link within its module. */
const DIRECTED = [
  { name: 'link p3 to the successor of p1', undone: 0 },
  { name: 'unlink p3 from the successor of p1', undone: 1 },
  { name: 'rename a1', undone: 0 },
];

/** The number of the discount stays, but it becomes a percentage. */
const DISCOUNTED = [
  { name: 'rename r1', undone: 1 },
  { name: 'r1 for 10 % less in pounds', undone: 0 },
];

/**
 * The property takes one argument, the list of steps, so each example is wrapped in a list of
 * arguments. They run before the random histories.
 */
const examples = [RELATED, PAIRED, LINKED, REPEATED, UNLINKED, DIRECTED, DISCOUNTED].map(
  (steps): [typeof steps] => [steps],
);

test(
  'after undoing changes in any order, the device shows what it would show without them',
  async () => {
    await fc.assert(
      fc.asyncProperty(history, async (steps) => {
        // The first storage takes all steps and the undoing, the other one only the steps that
        // stay.
        const [{ storage, database }, other] = [await open(), await open()];
        // The limit has to exceed the rows of a whole history, at most five steps, because new
        // rows are found by comparing complete lists.
        const listRows = async () =>
          (await storage.log.readTransactions({ limit: 99 })).map((row) => row._tx_uid);
        const made: { name: string; undone: number; rows: string[] }[] = [];
        for (const { name, undone } of steps) {
          const known = await listRows();
          await STEPS[name]?.(storage);
          const rows = (await listRows()).filter((row) => !known.includes(row));
          // A step without rows did nothing and mustn't be repeated on the other storage, where it
          // could work. After "delete a2", "create c2 for a2" is skipped; if the deletion is
          // undone, the other storage still has a2 and would create c2.
          if (rows.length) made.push({ name, undone, rows });
        }
        // Undoing starts when all steps are taken, from the lowest number up, so a later step can
        // be undone before an earlier one. Equal numbers keep the order of the steps, because the
        // sorting is stable.
        for (const { undone, rows } of sortBy(made, 'undone')) {
          for (const row of undone ? rows : []) await storage.log.rollbackTransaction(row);
        }
        // Runs in the original order, as `sortBy` has left `made` untouched.
        for (const { name, undone } of made) if (!undone) await STEPS[name]?.(other.storage);
        const [seen, expected] = [await look(storage), await look(other.storage)];
        // Closed before the comparison, which throws on a difference and would leave both
        // databases open while fast-check tries shorter histories.
        for (const each of [database, other.database]) each.close();
        expect(seen).toEqual(expected);
      }),
      { numRuns: HISTORIES, seed: SEED, examples },
    );
  },
  60_000 + HISTORIES * 500,
);
