import { beforeEach, expect, test } from 'vitest';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { startApp } from '../../test-app';
import { buildPins, getPosition, type Pin } from './pins';

let network: FakeNetwork;
beforeEach(() => {
  network = startApp();
});

const bakery = { id: 'a1', name: 'Harbour Bakery' };
const address = { billing_address_street: 'Long Road 5', billing_address_city: 'Porto' };
const place = (values: Attributes) => ({
  records: [{ id: 'g1', parent_id: 'a1', ...values }],
  next_offset: -1,
});

const describePin = ({ record, geocode, addresses }: Pin) => [
  record.id,
  getPosition(geocode),
  ...addresses.flatMap((entry) => Object.values(entry)),
];

test.each<[name: string, place: Attributes, pin: unknown[]]>([
  ['at its stored position', { latitude: '41.1', longitude: '-8.6' }, [{ latitude: 41.1, longitude: -8.6 }]],
  ['on the equator', { latitude: 0, longitude: 9 }, [{ latitude: 0, longitude: 9 }]],
  [
    'at its address, loaded on demand, when the position is empty',
    { latitude: '', longitude: null },
    [undefined, { street: 'Long Road 5', city: 'Porto' }],
  ],
])('a record of a list is shown %s', async (_name, values, pin) => {
  const collection = app.data.createBeanCollection('Accounts', [bakery]);
  const pins = buildPins({ collection });
  await network.answer('Geocode', place(values));
  if (!pin[0]) await network.answer('Accounts', { records: [{ ...bakery, ...address }], next_offset: -1 });
  expect((await pins).map(describePin)).toEqual([['a1', ...pin]]);
  expect(network.sent).toEqual([]);
});

test('a contact is shown at each of its accounts, and a requested address needs no server request', async () => {
  // The records near an account can belong to another module.
  const collection = app.data.createBeanCollection('Accounts', [
    { id: 'c0', _module: 'Contacts' },
    { id: 'c1', _module: 'Contacts', last_name: 'Moss' },
  ]);
  const pins = buildPins({ collection });
  const accounts = { records: ['a1', 'a2'].map((id) => ({ id, _module: 'Accounts', ...address })) };
  await network.answer('Contacts', {
    records: [{ id: 'c0' }, { id: 'c1', name: 'Moss', mapped_accounts: accounts }],
  });
  await network.answer('Geocode', place({ latitude: 1, longitude: 2 }));
  await network.answer('Accounts', { records: [{ id: 'a2', ...address }] });
  expect((await pins).map(({ record }) => [record.id, record.get('parent_name')])).toEqual([
    ['a1', 'Moss'],
    ['a2', 'Moss'],
    // Has no account.
    ['c0', undefined],
  ]);
  const account = app.data.createBean('Accounts', { ...bakery, ...address });
  const [pin] = await buildPins({ model: account, addressFieldGroup: 'Address' });
  expect(pin?.addresses).toHaveLength(1);
});

test('the addresses of records that stand for another one come from their own modules', async () => {
  const pins = buildPins({ model: app.data.createBean('Contacts', { id: 'c1' }) });
  const records = [
    { id: 'a1', _module: 'Accounts' },
    { id: 'l1', _module: 'Leads' },
  ];
  await network.answer('Contacts', { records: [{ id: 'c1', name: 'Moss', mapped_accounts: { records } }] });
  await network.answer('Geocode', { records: [] });
  await network.answer('Accounts', { records: [{ id: 'a1', billing_address_city: 'Porto' }] });
  await network.answer('Leads', { records: [{ id: 'l1', primary_address_city: 'Lisbon' }] });
  expect((await pins).map(describePin)).toEqual([
    ['a1', undefined, { city: 'Porto' }],
    ['l1', undefined, { city: 'Lisbon' }],
  ]);
});
