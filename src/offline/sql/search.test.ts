/*
 * Runs the same searches, filters and sort orders on the CRM server's code and on the device's
 * database, and expects the same records from both. The setup gives the server its data and then
 * saves the server's presented answers on the device, so that both sides hold the same records.
 * The tests only read, which is why they can share one `device` and one `scope`. The last test
 * looks at the query plan instead of the results.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { Crm } from '../../../server/crm/crm';
import { compileFilter } from '../../../server/crm/filter';
import { presenterOf } from '../../../server/crm/record-answer';
import { sortRecords } from '../../../server/crm/record-order';
import type { Scope } from '../../../server/crm/scope';
import { findHits, searchFieldsOf, wordsOf } from '../../../server/crm/search';
import { createTestStorage, type TestStorage } from '../storage/test-storage';

/**
 * Some names differ just by characters with a meaning in `LIKE`. If `_` stood for any character,
 * "A_B" would find "AxB 100 \ 7" as well. "Ångström" is stored with its accents as separate
 * characters, but searched in the composed form.
 */
const COMPANIES = [
  { id: 'acme', name: 'Berlin Acme Werke', phone_office: '+49 (0)30 1234-567' },
  { id: 'bar', name: 'A_B 100%' },
  { id: 'box', name: 'AxB 100 \\ 7' },
  { id: 'ko', name: 'Семёнов и Ко' },
  { id: 'pap', name: 'Παπαδόπουλος' },
  { id: 'ang', name: 'Ångström'.normalize('NFD') },
  { id: 'ngu', name: 'Nguyễn Foods' },
  { id: 'bau', name: 'MÜNCHEN Bau', billing_address_city: 'MÜNCHEN' },
  { id: 'zoo', name: 'Zoo', billing_address_city: 'Munchen' },
  { id: 'han', name: '한국 Öfen', phone_office: '030.12/34 9' },
];

/**
 * Odd indexes are called Ann and even ones Élodie, so `c5` is "Cole Ann". The person with an empty
 * last name tests sorting and filtering without one.
 */
const PEOPLE = ['Zander', 'Öberg', 'Čović', 'oberg', 'Černý', 'Cole', 'Ödman', 'Łuk', 'Ёлкина', ''].map(
  (last_name, index) => ({ id: `c${index}`, last_name, first_name: index % 2 ? 'Ann' : 'Élodie' }),
);

let device: TestStorage;
let scope: Scope;

beforeAll(async () => {
  const data = { records: { Accounts: COMPANIES, Contacts: PEOPLE }, links: {} };
  const crm = new Crm({ data, accessTokenLife: 60, refreshTokenLife: 60 });
  const user = crm.users.find('user-sally');
  if (!user) throw new Error('Sally is not there');
  scope = { crm, user, module: 'Accounts' };
  device = await createTestStorage();
  for (const module of ['Accounts', 'Contacts']) {
    const records = [...crm.records.all(module)].map(presenterOf({ ...scope, module }));
    await device.storage.copies.saveRecords({ module, records });
  }
});

const idsOf = (records: { id: string }[]) => records.map(({ id }) => id);

// Each word has to be found, but not all in one field: "Werke, 1234" takes one word from the name
// and one from the phone number. Phone numbers are compared by their digits, so "030-123" finds
// both "(0)30 1234-567" and "030.12/34 9".
test.each([
  ['0301234567', 'acme'],
  ['030-123', 'acme han'],
  ['Acme Berlin', 'acme'],
  ['Werke, 1234', 'acme'],
  ['Acme Foods', ''],
  ['A_B', 'bar'],
  ['%', 'bar'],
  ['\\', 'box'],
  ['Семенов', 'ko'],
  ['παπαδοπουλος', 'pap'],
  ['ΠΑΠΑΔΌΠΟΥΛΟΣ', 'pap'],
  ['Ångström', 'ang'],
  ['nguyen', 'ngu'],
  ['münchen', 'bau'],
  ['한국 of', 'han'],
])('a search for %s finds the same on the device and on the server', async (q, expected) => {
  const records = [...scope.crm.records.all('Accounts')];
  const hits = findHits(scope, records, wordsOf(q), searchFieldsOf(scope));
  expect(idsOf(hits.map(({ record }) => record)).join(' ')).toBe(expected);
  const found = await device.storage.records.search(['Accounts'], { q, order_by: 'id' });
  // Splitting an empty text gives one empty string, which the filter removes so that no hits are
  // expected as an empty list.
  expect(idsOf(found).sort()).toEqual(expected.split(' ').filter(Boolean).sort());
});

// Companies without a city have to pass `$not_equals`, although a plain SQL comparison with NULL
// would drop them. This is why `bar`, `box` and `ang` are expected.
test.each([
  [{ billing_address_city: 'München' }, 'bau zoo'],
  [{ billing_address_city: { $in: ['münchen', 'Ulm'] } }, 'bau zoo'],
  [{ billing_address_city: { $not_equals: 'münchen' }, name: { $starts: 'a' } }, 'bar box ang'],
  [{ name: { $starts: 'ANG' } }, 'ang'],
  [{ name: { $ends: 'b 100%' } }, 'bar'],
  [{ name: { $contains: '_' } }, 'bar'],
  [{ name: { $gt: 'N', $lt: 'Ö' } }, 'ngu'],
])('the filter %j finds the same on the device and on the server', async (filter, expected) => {
  expect(idsOf([...scope.crm.records.all('Accounts')].filter(compileFilter(scope, filter))).join(' ')).toBe(
    expected,
  );
  const found = await device.storage.records.list('Accounts', { filter });
  expect(idsOf(found).sort()).toEqual(expected.split(' ').sort());
});

// The name of a person is the last name followed by the first name. So "e ann" spans both parts
// and rules out just `c5`, "Cole Ann".
test.each([
  [{ name: { $starts: 'oberg' } }, 'c1 c3'],
  [{ name: 'Ödman Élodie' }, 'c6'],
  [{ name: { $not_contains: 'e ann' } }, 'c0 c1 c2 c3 c4 c6 c7 c8 c9'],
])('the filter %j finds the same people on the device and on the server', async (filter, expected) => {
  const people = { ...scope, module: 'Contacts' };
  const found = await device.storage.records.list('Contacts', { filter });
  const wanted = [...scope.crm.records.all('Contacts')].filter(compileFilter(people, filter));
  expect([idsOf(wanted), idsOf(found).sort()].map(String)).toEqual(
    Array(2).fill(expected.replaceAll(' ', ',')),
  );
});

test.each(['name:asc', 'name:desc'])(
  'people have the same order by %s on the device and on the server',
  async (order_by) => {
    const people = { ...scope, module: 'Contacts' };
    const expected = sortRecords(people, [...scope.crm.records.all('Contacts')], order_by);
    // The order itself is tested here, so neither list is sorted before the comparison.
    expect(idsOf(await device.storage.records.list('Contacts', { order_by }))).toEqual(idsOf(expected));
  },
);

test.each([{ id: { $in: ['acme', 'bar'] } }, { $owner: '' }, { name: 'Zoo' }])(
  'the database finds %j without reading all records',
  async (filter) => {
    // The spy still runs the real method, and records the statements that the list sends.
    const transaction = vi.spyOn(device.database, 'transaction');
    await device.storage.records.list('Accounts', { filter: [filter] });
    const [{ sql = '', params } = {}] = transaction.mock.lastCall?.[0] ?? [];
    const [steps] = await device.database.transaction([{ sql: `EXPLAIN QUERY PLAN ${sql}`, params }]);
    // SQLite reports SCAN instead of SEARCH when it goes through a whole table. `d` is the alias
    // of the table with the records.
    expect(steps?.[0]?.detail).toMatch(/^SEARCH d USING INDEX/);
  },
);
