/*
 * Sends requests about quotes to a running server as the user sally, and checks the sums, the
 * opportunity made from a quote and the printed PDF. The server starts once and is shared, so
 * records that one test creates are still there for the next. The tests therefore work with ids
 * from their own answers or with the seeded quote old.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

const oldPounds = { currency_id: 'gbp', base_rate: 0.5 };

const data = {
  records: {
    Accounts: [{ id: 'bakery', name: 'Harbour Bakery' }],
    // From when the pound was worth more than today.
    Quotes: [{ id: 'old', name: 'Ovens', billing_account_id: 'bakery', ...oldPounds }],
    ProductBundles: [{ id: 'group', quote_id: 'old', default_group: true, ...oldPounds }],
    Products: [
      { id: 'oven', name: 'Oven', bundle_id: 'group', quantity: 1, discount_price: 100, ...oldPounds },
    ],
    PdfManager: [{ id: 'plain', name: 'Plain', base_module: 'Quotes' }],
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

/**
 * Two pieces at 1000 make 2000. With discount_select set, the discount of 10 is a percentage, so
 * 200 comes off and 1800 remains.
 */
const oven = { name: 'Oven', quantity: 2, discount_price: 1000, discount_amount: 10, discount_select: true };
/**
 * The brackets in the name matter to the PDF test, which looks for them in escaped form.
 */
const quote = {
  name: 'Oven (line)',
  date_quote_expected_closed: '2027-01-01',
  billing_account_id: 'bakery',
  taxrate_value: 20,
  shipping: 50,
  product_bundles: {
    create: [
      {
        position: 0,
        default_group: true,
        products: { create: [{ ...oven, position: 0 }] },
        product_bundle_notes: { create: [{ description: 'Fits the door', position: 1 }] },
      },
    ],
  },
};

it('a quote is created with groups and line items, adds them up, and becomes an opportunity', async () => {
  const { body } = await sally.send('POST Quotes', { body: quote });
  const [group] = body.bundles.records;
  // Tax is 20 percent of the discounted 1800, so 360, and shipping is added untaxed: 1800 + 360 +
  // 50 = 2210.
  expect(body).toMatchObject({
    quote_num: expect.any(Number),
    subtotal: 2000,
    deal_tot: 200,
    new_sub: 1800,
    tax: 360,
    total: 2210,
  });
  expect(group.new_sub).toBe(1800);
  expect(group.product_bundle_items.records).toMatchObject([
    { _link: 'products', total_amount: 1800 },
    { _link: 'product_bundle_notes', description: 'Fits the door' },
  ]);

  const table = { name: 'Table', discount_price: 100, position: 2 };
  const link = `ProductBundles/${group.id}/link/products`;
  const added = (await sally.send(`POST ${link}`, { body: table })).body.related_record;
  // Without a quantity the table counts once: 2100 less 200 is 1900, tax is 380, and shipping
  // brings the total to 2330.
  const linked = await sally.send(`POST Products/${added.id}/link/quotes/${body.id}`);
  expect(linked.body.related_record).toMatchObject({ _module: 'Quotes', subtotal: 2100, total: 2330 });
  await sally.send(`DELETE Products/${added.id}`);
  expect((await sally.send(`GET Quotes/${body.id}`)).body.total).toBe(2210);

  // The amount is the discounted sum without tax and shipping. The second call has to find the
  // first opportunity again.
  const create = async () => (await sally.send(`POST Quotes/${body.id}/opportunity`)).body.record;
  const opportunity = await create();
  expect(opportunity).toMatchObject({ _module: 'Opportunities', amount: 1800 });
  expect((await create()).id).toBe(opportunity.id);
});

it('a quote converts its total to its currency, and copies line items in their own currencies', async () => {
  // At the server's rates these three prices are worth the same, 86 pounds, so the sum is 3 × 86 =
  // 258.
  const prices = { gbp: 86, usd: 108, '-99': 100 };
  const create = Object.entries(prices).map(([currency_id, discount_price]) => ({
    name: 'Oven',
    discount_price,
    currency_id,
  }));
  const group = { default_group: true, currency_id: 'gbp', products: { create } };
  const body = {
    ...quote,
    shipping: 0,
    taxrate_value: 0,
    currency_id: 'gbp',
    product_bundles: { create: [group] },
  };
  const stored = (await sally.send('POST Quotes', { body })).body;
  expect([stored.bundles.records[0].subtotal, stored.total]).toEqual([258, 258]);
  const { record } = (await sally.send(`POST Quotes/${stored.id}/opportunity`)).body;
  expect(record.amount).toBe(258);
});

it('a quote adds up the amounts of its line items, even if the exchange rate has changed in between', async () => {
  // No rate is given, so the lamp doesn't share the oven's old 0.5. Adding the pounds directly
  // gives 100 + 20 = 120, whatever the two rates are.
  const lamp = { name: 'Lamp', discount_price: 20, currency_id: 'gbp' };
  await sally.send('POST ProductBundles/group/link/products', { body: lamp });
  expect((await sally.send('GET Quotes/old')).body).toMatchObject({ subtotal: 120, total: 120 });
});

it('a quote is printed with a layout', async () => {
  const { body } = await sally.send('POST Quotes', { body: quote });
  const query = { module: 'Quotes', record: body.id, pdf_template_id: 'plain' };
  const answer = await sally.send('GET PdfManager/generate', { query });
  expect(answer.headers.get('content-type')).toBe('application/pdf');
  expect(answer.headers.get('content-disposition')).toContain("attachment; filename*=UTF-8''Oven%20");
  // Inside a PDF text string, brackets are written with a backslash before them.
  expect(answer.body).toMatch(/^%PDF-1\.4[\s\S]*Oven \\\(line\\\)[\s\S]*%%EOF\s*$/);
});
