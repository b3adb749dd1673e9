import { afterEach, beforeEach, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

const item = (id: string, likely_case: number, sales_stage: string, date_closed: string) => ({
  id,
  name: id,
  likely_case,
  sales_stage,
  service: id === 'oven',
  date_closed,
  opportunity_id: 'shop',
});

const data = {
  records: {
    Accounts: [
      { id: 'bakery', name: 'Harbour Bakery', service_level: 'Plus' },
      { id: 'print', name: 'Upland Print', service_level: 'Basic' },
    ],
    Contacts: [{ id: 'ines', last_name: 'Duarte', account_id: 'bakery' }],
    Opportunities: [{ id: 'shop', name: 'New shop', account_id: 'bakery', currency_id: 'gbp', base_rate: 2 }],
    RevenueLineItems: [
      item('oven', 10.75, 'Proposal', '2027-01-31'),
      item('signs', 4, 'Closed Won', '2026-12-01'),
    ],
  },
  links: {},
};

let server: TestServer;
let sally: TestClient;

beforeEach(async () => {
  server = await startServer({ data });
  sally = await server.signIn('sally');
});
afterEach(() => server.close());

it('related values are added up for formulas, with amounts in the currency of the record', async () => {
  const amounts = ['rollupSum', 'rollupCurrencySum', 'rollupAve', 'rollupAvg', 'rollupMax', 'rollupMin'];
  const link = 'revenuelineitems';
  const condition = {
    condition_field: 'sales_stage',
    condition_expr: 'createList("Closed Won","Closed Lost")',
  };
  const fields = [
    ...amounts.map((type) => ({ type, link, relate: 'likely_case' })),
    { type: 'count', link },
    { type: 'countConditional', link, target: 'closed', ...condition },
    { type: 'countConditional', link, target: 'services', condition_field: 'service', condition_expr: '1' },
    { type: 'rollupConditionalSum', link, relate: 'likely_case', ...condition },
    { type: 'maxRelatedDate', link, relate: 'date_closed' },
    {
      type: 'rollupConditionalMinDate',
      link,
      relate: 'date_closed',
      conditionFields: ['sales_stage'],
      conditionValues: ['Proposal'],
    },
    { type: 'related', link: 'accounts', relate: 'name' },
    // Unknown names are left out, even those of built-in members.
    { type: 'related', link: '__proto__', relate: 'name' },
    { type: 'constructor', link, relate: 'likely_case' },
    { type: 'rollupSum', link, relate: 'constructor' },
  ];
  const parts = { likely_case_values: { oven: '10.750000', signs: '4.000000' } };
  const expected = {
    revenuelineitems: {
      rollupSum: { likely_case: '29.500000', ...parts },
      rollupCurrencySum: { likely_case: '29.500000', ...parts },
      rollupAve: { likely_case: '14.750000', ...parts },
      rollupAvg: { likely_case: '14.750000', ...parts },
      rollupMax: { likely_case: '20.000000', ...parts },
      rollupMin: { likely_case: '8.000000', ...parts },
      count: 2,
      countConditional: { closed: 1, closed_values: {}, services: 1, services_values: {} },
      rollupConditionalSum: { likely_case: '8.000000', likely_case_values: { signs: '4.000000' } },
      maxRelatedDate: {
        date_closed: '2027-01-31',
        date_closed_values: { oven: '2027-01-31', signs: '2026-12-01' },
      },
      rollupConditionalMinDate: { date_closed: '2027-01-31' },
    },
    accounts: { related: { name: 'Harbour Bakery' } },
  };
  const body = { id: 'shop', action: 'related', module: 'Opportunities', fields };
  const answer = await sally.send('POST ExpressionEngine/shop/related', { body });
  expect(answer.body).toEqual(expected);
  const query = { module: 'Opportunities', fields: JSON.stringify(fields) };
  expect((await sally.send('GET ExpressionEngine/shop/related', { query })).body).toEqual(expected);
});

it('formulas use the newly selected record instead of the stored one', async () => {
  const field = { type: 'related', link: 'accounts', relate: 'name', relId: 'print', relModule: 'Accounts' };
  const body = { module: 'Contacts', fields: [field] };
  const answer = await sally.send('POST ExpressionEngine/ines/related', { body });
  expect(answer.body).toEqual({ accounts: { related: { name: 'Upland Print' } } });
});

it('calculated fields are updated when a record is saved', async () => {
  const sold = { name: 'Lamps', opportunity_id: 'shop', date_closed: '2027-01-01', likely_case: 5 };
  const priced = { quantity: '3', discount_price: '10.50', discount_amount: 10 };
  // A copy comes with the original's calculated values.
  const copied = { sales_stage: 'Proposal', date_closed_timestamp: 1 };
  const { body } = await sally.send('POST RevenueLineItems', { body: { ...sold, ...copied } });
  const date_closed_timestamp = new Date(2027, 0, 1).getTime() / 1000;
  expect(body).toMatchObject({
    likely_case: 5,
    probability: 60,
    commit_stage: 'upside',
    date_closed_timestamp,
  });
  const path = `RevenueLineItems/${body.id}`;
  const changed = await sally.send(`PUT ${path}`, { body: { ...priced, probability: 75 } });
  expect(changed.body).toMatchObject({ likely_case: 28.35, probability: 75, commit_stage: 'include' });
  const emptied = await sally.send(`PUT ${path}`, { body: { discount_amount: '' } });
  expect(emptied.body).toMatchObject({ likely_case: 31.5 });

  const moved = await sally.send('PUT Contacts/ines', { body: { account_id: 'print' } });
  expect(moved.body.service_level).toBe('Basic');
});
