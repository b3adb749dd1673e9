/*
 * Starts a server with a few accounts, deals and line items, changes them through requests as a
 * signed-in user, and reads the owners back to check the values calculated from their parts. A
 * request changes a line item, the server renews the deal or quote that owns it, and the next GET
 * shows the result. The steps within a test build on each other, so their order matters.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

/**
 * Belongs to the deal "shop" unless `more` says otherwise, as it is spread last.
 */
const item = (id: string, likely_case: number, more = {}) => ({
  id,
  name: id,
  likely_case,
  opportunity_id: 'shop',
  date_closed: '2027-01-01',
  ...more,
});

/**
 * No pairs are needed in `links`, because `opportunity_id` alone ties a line item to its deal.
 */
const data = {
  records: {
    Accounts: [{ id: 'bakery', name: 'Harbour Bakery' }],
    Opportunities: [
      // From when the pound was worth more than today.
      { id: 'shop', name: 'New shop', account_id: 'bakery', currency_id: 'gbp', base_rate: 0.5 },
      { id: 'van', name: 'Second van', account_id: 'bakery', amount: 300 },
      { id: 'deal', name: 'Secret deal', _acl: { fields: { amount: { read: 'no' } } } },
    ],
    RevenueLineItems: [
      item('oven', 86, { currency_id: 'gbp', base_rate: 0.86 }),
      item('signs', 100, { sales_stage: 'Closed Won' }),
    ],
  },
  links: {},
};

let server: TestServer;
let sally: TestClient;

// The tests add, move and delete records, so each one starts its own server.
beforeEach(async () => {
  server = await startServer({ data });
  sally = await server.signIn('sally');
});
afterEach(() => server.close());

/** The amount of an opportunity, the number of its line items, and how many of them are closed. */
async function read(id: string): Promise<unknown[]> {
  const { body } = await sally.send(`GET Opportunities/${id}`);
  return [body.amount, body.total_revenue_line_items, body.closed_revenue_line_items];
}

it('an opportunity adds up its line items in its own currency', async () => {
  // The oven is in pounds like the deal and counts as 86, despite its different rate. The signs
  // have no currency of their own, so 100 * 0.5 = 50 is added, which makes 136.
  expect(await read('shop')).toEqual([136, 2, 1]);
  await sally.send('POST RevenueLineItems', { body: item('lamps', 50.01) });
  // The lamps add 50.01 * 0.5 = 25.005. The third decimal has to survive, since the sum is rounded
  // to six.
  expect(await read('shop')).toEqual([161.005, 3, 1]);
  await sally.send('PUT RevenueLineItems/lamps', { body: { likely_case: 100, sales_stage: 'Closed Lost' } });
  expect(await read('shop')).toEqual([186, 3, 2]);
  await sally.send('POST Opportunities/van/link/revenuelineitems/signs');
  // Moving the signs renews both deals: 86 + 50 for the lamps remain here, and 100 replaces the
  // typed 300 there.
  expect([await read('shop'), await read('van')]).toEqual([
    [136, 2, 1],
    [100, 1, 1],
  ]);
  const max = await server.signIn('max');
  await max.send('DELETE RevenueLineItems/signs');
  // The typed 300 doesn't come back, because the amount was calculated until now.
  expect(await read('van')).toEqual([0, 0, 0]);
});

it('users can enter an amount until there are line items', async () => {
  await sally.send('PUT Opportunities/van', { body: { amount: 450 } });
  expect(await read('van')).toEqual([450, 0, 0]);
  // The link sets the owner, in place of the "shop" that the helper fills in.
  const { body } = await sally.send('POST Opportunities/van/link/revenuelineitems', {
    body: item('van', 500),
  });
  expect(body.record).toMatchObject({ amount: 500, _acl: { fields: { amount: { write: 'no' } } } });
  await sally.send('PUT Opportunities/van', { body: { amount: 450 } });
  expect(await read('van')).toEqual([500, 1, 0]);
});

it('an amount that users may not see stays hidden when line items add up to it', async () => {
  await sally.send('POST RevenueLineItems', { body: item('safe', 500, { opportunity_id: 'deal' }) });
  const { body } = await sally.send('GET Opportunities/deal');
  // The lock on writing is added to the record's own read restriction and must not replace it.
  expect(body).toMatchObject({ _acl: { fields: { amount: { read: 'no', write: 'no' } } } });
  expect(body).not.toHaveProperty('amount');
});

it('a new stage and date are also set on the open line items, with the probability', async () => {
  const stage = { sales_stage: 'Closed Lost', sales_stage_cascade: 'Closed Lost' };
  const date = { date_closed: '2027-02-02', date_closed_cascade: '2027-02-02' };
  const { body } = await sally.send('PUT Opportunities/shop', { body: { ...stage, ...date } });
  expect(body).toMatchObject({ sales_stage: 'Closed Lost', closed_revenue_line_items: 2 });
  const stages = ['oven', 'signs'].map(async (id) => (await sally.send(`GET RevenueLineItems/${id}`)).body);
  // Only the oven was open, so the signs keep their stage and date.
  expect(await Promise.all(stages)).toMatchObject([
    { sales_stage: 'Closed Lost', probability: 0, commit_stage: 'exclude', date_closed: '2027-02-02' },
    { sales_stage: 'Closed Won', date_closed: '2027-01-01' },
  ]);
});

it('a quote has its total when a number was emptied, and rounding is no discount', async () => {
  const offer = { id: 'offer', name: 'Flour', billing_account_id: 'bakery', shipping: 5 };
  await sally.send('POST Quotes', { body: { ...offer, date_quote_expected_closed: '2027-01-01' } });
  await sally.send('POST Quotes/offer/link/product_bundles', { body: { id: 'group', default_group: true } });
  const flour = { id: 'flour', name: 'Flour', quantity: 1.5, discount_price: 3.33 };
  await sally.send('POST ProductBundles/group/link/products', { body: flour });
  const read = async () => (await sally.send('GET Quotes/offer')).body;
  // 1.5 * 3.33 = 4.995 is rounded to 5, and shipping adds 5. The difference of 0.005 must not show
  // up as a discount.
  expect(await read()).toMatchObject({ total: 10, deal_tot: 0, deal_tot_discount_percentage: 0 });
  const empty = (path: string, body: object) => sally.send(`PUT ${path}`, { body });
  expect(await empty('Quotes/offer', { shipping: '', taxrate_value: '' })).toMatchObject({ status: 200 });
  expect(await empty('Products/flour', { discount_amount: '' })).toMatchObject({ status: 200 });
  expect(await read()).toMatchObject({ total: 5, deal_tot: 0 });
});
