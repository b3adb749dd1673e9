import dayjs from 'dayjs';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

// Fix the time, so that the data and the server use the same day even if the tests run past midnight.
vi.useFakeTimers({ toFake: ['Date'] });

const moment = (days: number) => dayjs().add(days, 'day').toISOString();
const day = (days: number) => dayjs().add(days, 'day').format('YYYY-MM-DD');

const data = {
  records: {
    Accounts: [
      {
        id: 'bakery',
        name: 'Harbour Bakery',
        industry: 'Food',
        employees: 14,
        annual_revenue: '250000.50',
        customer_since: '2020-05-31',
        interests: ['Ovens', 'Training'],
        email: [{ email_address: 'ines@bakery.example' }, { email_address: 'orders@bakery.example' }],
        tag: [{ id: 't1', name: 'Key customer' }],
        assigned_user_id: 'user-sally',
        created_by: 'user-max',
        date_entered: moment(0),
        my_favorite: true,
      },
      {
        id: 'atelier',
        name: "L'Atelier d'Éloïse",
        industry: 'Retail',
        employees: 4,
        customer_since: '2024-02-29',
        interests: ['Training'],
        on_credit_hold: true,
        assigned_user_id: 'user-max',
        created_by: 'user-sally',
        date_entered: moment(-1),
        following: true,
      },
      { id: 'sails', name: 'Yellow Sail 100%', employees: 140, date_entered: moment(-40) },
    ],
    Contacts: [
      { id: 'ines', first_name: 'Inês', last_name: 'Duarte', account_id: 'bakery' },
      { id: 'jon', first_name: 'Jon', last_name: 'Aalto', account_id: 'atelier' },
    ],
  },
  links: {},
};

let server: TestServer;
let sally: TestClient;

beforeAll(async () => {
  server = await startServer({ data });
  sally = await server.signIn('sally');
});
afterAll(async () => {
  vi.useRealTimers();
  await server.close();
});

describe('a filter', () => {
  const today = day(0);

  it.each<[name: string, clause: unknown, ids: string]>([
    ['a plain value, whatever its case and accents', { name: "l'atelier d'eloise" }, 'atelier'],
    ['$equals with nothing', { industry: { $equals: '' } }, 'sails'],
    ['$not_equals, empty fields too', { industry: { $not_equals: 'Food' } }, 'atelier sails'],
    ['$in', { industry: { $in: ['Food', 'Retail'] } }, 'bakery atelier'],
    ['$in with nothing chosen', { industry: { $in: '' } }, ''],
    ['$not_in', { industry: { $not_in: ['Food', 'Travel'] } }, 'atelier sails'],
    ['$starts', { name: { $starts: 'harbour' } }, 'bakery'],
    ['$ends', { name: { $ends: 'ÉLOISE' } }, 'atelier'],
    ['$contains, with no wildcards', { name: { $contains: '0%' } }, 'sails'],
    ['$not_contains', { name: { $not_contains: 'bakery' } }, 'atelier sails'],
    ['numbers by size', { employees: { $gt: '4', $lt: '140' } }, 'bakery'],
    ['numbers up to and with', { employees: { $gte: '14' } }, 'bakery sails'],
    ['$lte', { employees: { $lte: '14' } }, 'bakery atelier'],
    ['$between with both ends', { employees: { $between: ['4', '14'] } }, 'bakery atelier'],
    ['$between with an open end', { employees: { $between: ['15', ''] } }, 'sails'],
    ['amounts kept as text', { annual_revenue: { $gt: '99999' } }, 'bakery'],
    ['$empty', { industry: { $empty: '' } }, 'sails'],
    ['$not_empty', { industry: { $not_empty: '' } }, 'bakery atelier'],
    ['$is_null and $not_null', { customer_since: { $not_null: '' }, on_credit_hold: '0' }, 'bakery'],
    ['a flag that is off or was never set', { on_credit_hold: '0' }, 'bakery sails'],
    ['dates', { customer_since: { $lt: '2024-02-29' } }, 'bakery'],
    [
      '$dateBetween with both days',
      { customer_since: { $dateBetween: ['2020-05-31', '2024-02-29'] } },
      'bakery atelier',
    ],
    ['a day of a moment', { date_entered: { $equals: today } }, 'bakery'],
    ['up to a day, to its end', { date_entered: { $lte: today } }, 'bakery atelier sails'],
    ['after a day, from its end', { date_entered: { $gt: day(-1) } }, 'bakery'],
    ['a moment with a zone', { date_entered: { $gte: '2020-01-01T00:00:00+02:00' } }, 'bakery atelier sails'],
    ['$dateRange', { date_entered: { $dateRange: 'yesterday' } }, 'atelier'],
    ['$dateRange over days', { date_entered: { $dateRange: 'last_7_days' } }, 'bakery atelier'],
    ['any of several addresses', { email: { $starts: 'orders@' } }, 'bakery'],
    ['the main address', { email1: { $starts: 'ines@' } }, 'bakery'],
    ['tags by name', { tag: { $in: ['key customer'] } }, 'bakery'],
    ['no tags', { tag: { $empty: '' } }, 'atelier sails'],
    ['one of several choices', { interests: { $contains: ['Ovens'] } }, 'bakery'],
    ['none of several choices', { interests: { $not_contains: ['Ovens'] } }, 'atelier sails'],
    ['a field behind a link', { 'contacts.last_name': 'Duarte' }, 'bakery'],
    ['people by last name and first name', { 'contacts.name': { $starts: 'Duarte In' } }, 'bakery'],
    ['$or', { $or: [{ industry: 'Food' }, { employees: '140' }] }, 'bakery sails'],
    [
      '$and in $or',
      { $or: [{ $and: [{ industry: 'Food' }, { employees: '1' }] }, { id: 'sails' }] },
      'sails',
    ],
    ['$owner', { $owner: '' }, 'bakery'],
    ['$creator', { $creator: '' }, 'atelier'],
    ['$favorite', { $favorite: '_this' }, 'bakery'],
    ['$following', { $following: '' }, 'atelier'],
    ['several fields in one clause', { industry: 'Retail', employees: '4' }, 'atelier'],
  ])('knows %s', async (_name, clause, ids) => {
    expect((await sally.ids('GET Accounts', { filter: [clause] })).join(' ')).toBe(ids);
  });

  it('finds recently viewed records with $tracker', async () => {
    await sally.send('GET Accounts/sails', { query: { viewed: 1 } });
    expect(await sally.ids('GET Accounts', { filter: [{ $tracker: '-7 DAY' }] })).toContain('sails');
  });

  it.each<[name: string, clause: unknown]>([
    ['an operator that there is not', { name: { $like: 'a' } }],
    ['a name of every object as an operator', { name: { constructor: 'a' } }],
    ['a field that there is not', { shoe_size: '42' }],
    ['a word for a number', { employees: { $gt: 'many' } }],
    ['no date', { date_entered: { $lt: 'soon' } }],
    ['an unknown date range', { date_entered: { $dateRange: 'doomsday' } }],
    ['a text for a clause', 'name'],
  ])('is refused with %s', async (_name, clause) => {
    const { status, body } = await sally.send('GET Accounts', { query: { filter: [clause] } });
    expect([status, body.error]).toEqual([422, 'invalid_parameter']);
  });
});
