/*
 * Checks the search for records around a place, both as a filter of the ordinary list and as the
 * maps list that adds distances. All tests read the same server and data, and none of them changes
 * a record. Positions are stored apart from the accounts, as Geocode records that point to their
 * parent.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

const place = (parent_id: string, latitude: number, longitude: number) => ({
  id: `place-${parent_id}`,
  parent_type: 'Accounts',
  parent_id,
  latitude,
  longitude,
});

/**
 * The account "nowhere" has no position, so it must not turn up in any search. The contacts have
 * no position of their own either.
 */
const data = {
  records: {
    Accounts: [
      { id: 'lisbon', name: 'Harbour Bakery', billing_address_postalcode: '1100-148' },
      { id: 'porto', name: 'Quince Trading', billing_address_city: 'Porto' },
      { id: 'leeds', name: 'Upland Print' },
      { id: 'nowhere', name: 'Yellow Sail' },
    ],
    Contacts: [
      { id: 'ana', last_name: 'Magalhães', account_id: 'porto' },
      { id: 'tom', last_name: 'Ashworth', account_id: 'leeds' },
    ],
    Geocode: [place('lisbon', 38.72, -9.14), place('porto', 41.15, -8.61), place('leeds', 53.8, -1.55)],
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

// The unit matters in the second case: Leeds is roughly 1500 km from Porto, so 1000 miles (1609
// km) reach it, but 1000 km would not. The third position lies about 3 km from Leeds, within its
// radius of 5 km.
it.each<[name: string, distance: object, ids: string]>([
  [
    'a record',
    { $in_radius_from_record: { recordId: 'porto', radius: 300, unitType: 'km' } },
    'lisbon porto',
  ],
  [
    'a record, in miles',
    { $in_radius_from_record: { recordId: 'porto', radius: 1000, unitType: 'miles' } },
    'lisbon porto leeds',
  ],
  [
    'a position',
    { $in_radius_from_coords: { latitude: 53.8, longitude: -1.5, radius: 5, unitType: 'km' } },
    'leeds',
  ],
  [
    'a postal code',
    { $in_radius_from_zip: { zipCode: '1100-148', countries: '', radius: 5, unitType: 'km' } },
    'lisbon',
  ],
])('lists can be narrowed to what lies around %s', async (_name, $distance, ids) => {
  expect((await sally.ids('GET Accounts', { filter: [{ $distance }] })).join(' ')).toBe(ids);
});

it('records near another one are listed with their distance, nearest first', async () => {
  const $distance = { $in_radius_from_record: { recordId: 'porto', radius: 300, unitType: 'km' } };
  const query = { fields: 'maps_distance,name', order_by: 'maps_distance:asc', filter: [{ $distance }] };
  const { body } = await sally.send('GET Accounts/maps', { query });
  expect(body.records).toMatchObject([
    { id: 'porto', maps_distance: 0, maps_locality: 'Porto' },
    { id: 'lisbon', maps_distance: 274 },
  ]);
  // Ana is found through her account in Porto, while Tom's account in Leeds is too far away.
  expect(await sally.ids('GET Contacts/maps', query)).toEqual(['ana']);
});
