/*
 * Runs the device's SQL filters and the server's own filter code in one process, over the same 60
 * accounts, and expects the same records from both. `beforeAll` fills the two sides: the server
 * gets the raw records, the device gets the server's answers for them. Random filters, filters by
 * day in several time zones and sort orders are then compared. The tests share `scope` and
 * `device`, and the last one migrates `device` to the app's metadata, so a test placed after it
 * would meet that schema.
 */
import fc from 'fast-check';
import { pickBy } from 'lodash-es';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { Crm } from '../../../server/crm/crm';
import { compileFilter } from '../../../server/crm/filter';
import { presenterOf } from '../../../server/crm/record-answer';
import { sortRecords } from '../../../server/crm/record-order';
import type { Scope } from '../../../server/crm/scope';
import { ApiError } from '../../../server/http/api-error';
import type { SampleRecord } from '../../../server/module-definition';
import { app } from '../../framework/app';
import { createTestStorage, type TestStorage } from '../storage/test-storage';

/**
 * `FILTERS` sets how many random filters are tried. The test needs more than 200 supported ones,
 * so a value of 200 or less makes it fail. The timeout grows along: 300 runs give 66 seconds.
 */
const RUNS = Number(process.env.FILTERS ?? 300);
const SEED = Number(process.env.SEED ?? 1);

/**
 * The last day of a long month: one month back is clamped to April 30. In Auckland, 12 hours
 * ahead, it is already midnight of June 1, so `today` is another day there.
 */
const NOW = new Date('2024-05-31T12:00:00Z');

/** The first and last second of days, months and years around now, and times between them. */
const MOMENTS = [
  '2022-12-31T23:59:59Z',
  '2023-01-01T00:00:00Z',
  '2023-12-31T23:59:59Z',
  '2024-01-01T00:00:00Z',
  '2024-04-30T23:59:59Z',
  '2024-05-01T00:00:00Z',
  '2024-05-24T23:59:59Z',
  '2024-05-25T00:00:00Z',
  '2024-05-30T00:00:00Z',
  '2024-05-31T00:00:00Z',
  '2024-05-31T12:00:00Z',
  '2024-05-31T23:59:59Z',
  '2024-06-01T00:00:00Z',
  '2024-06-30T23:59:59Z',
  '2025-01-01T00:00:00Z',
];

const TEXTS = [
  '',
  undefined,
  '0',
  'Sails',
  'sails',
  'SAILS and more',
  `O'Neill "4"`,
  '\\',
  'a"b',
  ' ',
  'null',
  '12',
];
/**
 * `employees` only takes the whole numbers and `undefined`. The empty text drops out there, since
 * `Number.isInteger('')` is false.
 */
const NUMBERS = [undefined, '', 0, -1, 1, 12, 1.5, 1_000_000];
const TAGS = [
  [],
  [{ id: 't1', name: 'Red' }],
  [
    { id: 't1', name: 'Red' },
    { id: 't2', name: 'a"b' },
  ],
];

/** Fields of accounts, one of each type, with the values that the test records have. */
const FIELDS: Record<string, unknown[]> = {
  name: TEXTS.filter(Boolean),
  description: TEXTS,
  industry: ['', undefined, 'Boats', 'Food'],
  website: TEXTS,
  phone_office: TEXTS,
  employees: NUMBERS.filter((value) => Number.isInteger(value ?? 0)),
  annual_revenue: NUMBERS,
  on_credit_hold: [undefined, true, false],
  customer_since: [undefined, '', ...MOMENTS.map((moment) => moment.slice(0, 10))],
  date_entered: MOMENTS,
  date_modified: MOMENTS,
  head_office_id: ['', 'a1', 'a2'],
  assigned_user_id: ['', 'user-sally', 'user-max'],
  tag: TAGS,
};

const records = Array.from({ length: 60 }, (_, index): SampleRecord => {
  // Each field cycles through its values at a different speed.
  const pick = (values: unknown[], step: number) => values[(index * (step + 1) + step) % values.length];
  // `step` is the position of the field. For `industry`, step 2 with 4 values, record 1 gets value
  // (1 * 3 + 2) % 4 = 1, which is `undefined`, and record 2 gets value 0, the empty text.
  const values = Object.entries(FIELDS).map(([name, some], step) => [name, pick(some, step)]);
  return {
    ...Object.fromEntries(values),
    id: `a${index}`,
    my_favorite: index % 3 === 0,
    following: index % 4 === 0,
  };
});

let scope: Scope;
let device: TestStorage;
/**
 * Every account is linked to this contact, so `listRelated` must find the same ids as `list`.
 */
const owner = { module: 'Contacts', id: 'c1', link: 'accounts' };

beforeAll(async () => {
  // Only `Date` is faked. Real timers keep running, so asynchronous work that waits for them can
  // finish.
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  const links = { accounts_contacts: records.map(({ id }): [string, string] => [id, 'c1']) };
  const data = { records: { Accounts: records, Contacts: [{ id: 'c1', last_name: 'Lee' }] }, links };
  const crm = new Crm({ data, accessTokenLife: 60, refreshTokenLife: 60 });
  const user = crm.users.find('user-sally');
  if (!user) throw new Error('Sally is not there');
  scope = { crm, user, module: 'Accounts' };
  device = await createTestStorage();
  const { employees } = device.metadata.modules?.Accounts?.fields ?? {};
  // `kindOf` chooses the comparison by this type, so it has to be set before `migrate` receives
  // the metadata.
  Object.assign(employees ?? {}, { type: 'long' });
  await device.storage.setup.migrate(device.metadata, { serverTime: '' });
  app.user.set('id', user.id);
  const all = [...crm.records.all('Accounts')].map(presenterOf(scope));
  // Records created on the device lack the fields that the user left empty.
  const answers = all.map((answer, index) => (index % 2 ? answer : pickBy(answer, (value) => value !== '')));
  await device.storage.copies.saveRecords({ module: 'Accounts', records: answers, owner });
});

// Without this, the time zone of one test would stay in force for the next.
afterEach(() => void vi.unstubAllEnvs());
afterAll(() => void vi.useRealTimers());

/**
 * The operators are grouped by the argument they take: a text, a list, a pair, a single value or
 * nothing.
 */
const TEXT_OPERATORS = ['$starts', '$ends', '$contains', '$not_contains'];
const LIST_OPERATORS = ['$in', '$not_in'];
const PAIR_OPERATORS = ['$between', '$dateBetween'];
const VALUE_OPERATORS = ['$equals', '$not_equals', '$lt', '$lte', '$gt', '$gte'];
const OTHER_OPERATORS = ['$empty', '$not_empty', '$is_null', '$not_null'];
/**
 * `last_decade` isn't in `DATE_RANGES`, so the device has to report it as unsupported. It must
 * stay last, because the time zone test cuts it off with `slice(0, -1)`.
 */
const RANGES = [
  ...['yesterday', 'today', 'tomorrow', 'last_7_days', 'next_7_days', 'last_30_days', 'next_30_days'],
  ...['last_month', 'this_month', 'next_month', 'last_year', 'this_year', 'next_year', 'last_decade'],
];

/** A condition on one field, with values of the same field or of any other. */
const condition = fc.constantFrom(...Object.keys(FIELDS)).chain((field) => {
  const own = (FIELDS[field] ?? []).flatMap((value) =>
    Array.isArray(value) ? value.map(({ name }) => name) : value,
  );
  // Nine of ten values come from the field itself, so that many conditions find something. The
  // others have types that don't fit.
  const value = fc.oneof(
    { weight: 9, arbitrary: fc.constantFrom(...own.map((one) => one ?? '')) },
    { weight: 1, arbitrary: fc.constantFrom<unknown>('', null, 0, 'x', '2024-05-31', true, {}, []) },
  );
  const operators = fc.oneof(
    fc.tuple(fc.constantFrom(...VALUE_OPERATORS, ...TEXT_OPERATORS), value),
    fc.tuple(
      fc.constantFrom(...LIST_OPERATORS),
      fc.oneof(
        { weight: 1, arbitrary: fc.constant('') },
        { weight: 9, arbitrary: fc.array(value, { maxLength: 3 }) },
      ),
    ),
    fc.tuple(fc.constantFrom(...PAIR_OPERATORS), fc.tuple(value, value)),
    fc.tuple(fc.constantFrom(...OTHER_OPERATORS), fc.constant('')),
    fc.tuple(fc.constant('$dateRange'), fc.constantFrom(...RANGES)),
  );
  // If both tuples have the same operator, the later one wins and a single condition remains.
  const several = fc.array(operators, { minLength: 1, maxLength: 2 }).map((some) => Object.fromEntries(some));
  return fc.oneof(value, several).map((argument) => ({ [field]: argument }));
});

const shortcut = fc.constantFrom<object>(
  { $owner: '' },
  { $favorite: '_this' },
  { $following: '' },
  { $creator: '' },
);

/**
 * `condition` comes first because `oneof` prefers its first choice as the nesting gets deeper, and
 * it doesn't nest any further.
 */
const { filter } = fc.letrec<{ filter: object[]; clause: object }>((tie) => ({
  filter: fc.array(tie('clause'), { maxLength: 3 }),
  clause: fc.oneof(
    { depthSize: 'small' },
    condition,
    shortcut,
    fc.tuple(fc.constantFrom('$and', '$or'), tie('filter')).map(([group, clauses]) => ({ [group]: clauses })),
  ),
}));

/** The ids of the records that the server finds; undefined if it refuses the filter. */
function askServer(definition: object[]): string[] | undefined {
  try {
    const test = compileFilter(scope, definition);
    return [...scope.crm.records.all('Accounts')].filter(test).map(({ id }) => id);
  } catch (error) {
    if (error instanceof ApiError) return undefined;
    // Only an `ApiError` counts as a refusal. Other errors must fail the test.
    throw error;
  }
}

test(
  "the device finds the same records as the server, or reports that it can't apply the filter",
  async () => {
    let supported = 0;
    const property = fc.asyncProperty(filter, async (definition) => {
      const { records } = device.storage;
      // More than the 60 records, so the limit never cuts off a result.
      const parameters = { filter: definition, max_num: 100 };
      if (!records.checkFilter('Accounts', parameters).isSupported) return;
      supported += 1;
      const expected = askServer(definition);
      for (const found of [
        await records.list('Accounts', parameters),
        await records.listRelated(owner, parameters),
      ]) {
        // If the server refuses the filter, the device's queries still have to run without an
        // error, but their result is free.
        if (expected) expect(found.map(({ id }) => id).sort()).toEqual(expected.sort());
      }
    });
    await fc.assert(property, { numRuns: RUNS, seed: SEED });
    // Skipped filters pass, so this keeps the test from succeeding when the device refuses nearly
    // everything.
    expect(supported).toBeGreaterThan(200);
  },
  60_000 + RUNS * 20,
);

test.each(['Pacific/Auckland', 'Asia/Kolkata', 'America/New_York'])(
  'days begin and end at midnight in %s',
  async (zone) => {
    vi.stubEnv('TZ', zone);
    const ranges = RANGES.slice(0, -1).map((name) => ({ $dateRange: name }));
    const days = { $dateBetween: ['2024-05-25', '2024-05-31'] };
    for (const field of ['date_entered', 'customer_since']) {
      // Ends with a time aren't widened to whole days. Compared as a date, the first one is May 25
      // in Auckland but May 24 in New York.
      const moments = { $between: ['2024-05-24T20:00:00Z', '2024-05-31T04:00:00Z'] };
      for (const argument of [...ranges, days, moments, { $lte: '2024-05-31' }, { $gt: '2024-05-31' }]) {
        const definition = [{ [field]: argument }];
        const found = await device.storage.records.list('Accounts', { filter: definition, max_num: 100 });
        // Unlike in the random test, a refusal by the server fails here, since `undefined` never
        // equals the list of ids.
        const expected = askServer(definition)?.sort();
        expect(found.map(({ id }) => id).sort(), JSON.stringify(definition)).toEqual(expected);
      }
    }
  },
);

test.each(['employees:asc', 'annual_revenue:asc', 'annual_revenue:desc', 'customer_since:desc'])(
  'the device sorts by %s like the server, also records without a value',
  async (order_by) => {
    const [name = ''] = order_by.split(':');
    // Compares values instead of ids, because records with equal values may come in a different
    // order. A missing value counts as an empty text.
    const valuesOf = (sorted: Record<string, unknown>[]) => sorted.map((record) => record[name] ?? '');
    const found = await device.storage.records.list('Accounts', { order_by, max_num: 100 });
    const expected = sortRecords(scope, [...scope.crm.records.all('Accounts')], order_by);
    expect(valuesOf(found)).toEqual(valuesOf(expected));
  },
);

test('the device can apply every predefined filter', async () => {
  await device.storage.setup.migrate(app.metadata.get(), { serverTime: '' });
  const unsupported = Object.entries(app.metadata.getModules()).flatMap(([module, { filters = {} }]) => {
    if (app.config.offline.exclude.includes(module)) return [];
    const ready = Object.values(filters).flatMap(
      (group) => (group?.meta?.filters ?? []) as { id: string; filter_definition: object[] }[],
    );
    return ready
      .filter(
        ({ filter_definition: filter }) =>
          !device.storage.records.checkFilter(module, { filter }).isSupported,
      )
      .map(({ id }) => `${module} ${id}`);
  });
  // Comparing with an empty list makes a failure show the module and id of each unsupported
  // filter.
  expect(unsupported).toEqual([]);
});
