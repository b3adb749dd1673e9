import { pick } from 'lodash-es';
import { addressFieldNames } from '../../modules/shared-fields.ts';
import { type CurrencyId, convert, currencies } from '../currencies.ts';
import { products } from '../words/products.ts';
import type { Company } from './accounts.ts';
import type { Deal } from './deals.ts';
import type { World } from './world.ts';

const sally = 'user-sally';

interface Group {
  /** The first group of a quote has no title. */
  name: string;
  /** A product with its quantity and its discount in percent, or a comment. */
  items: ([product: string, quantity: number, discount?: number] | string)[];
}

interface Plan {
  name: string;
  company: string;
  stage: string;
  currency?: CurrencyId;
  groups: Group[];
}

const plans: Plan[] = [
  {
    name: 'Oven line, phase 2',
    company: 'Harbour Bakery',
    stage: 'Draft',
    groups: [
      {
        name: '',
        items: [
          ['Deck oven with three trays', 3, 5],
          'Fits through a door of 92 cm.',
          ['Proofing cabinet', 1],
        ],
      },
      {
        name: 'Fitting and training',
        items: [
          ['Training day for staff', 2],
          ['Maintenance, all machines', 1, 10],
        ],
      },
    ],
  },
  {
    name: 'Trackers for the second yard',
    company: 'North Star Shipping',
    stage: 'Delivered',
    currency: 'gbp',
    groups: [
      {
        name: '',
        items: [
          ['Tracker for a van', 25],
          ['Tracking service, per van', 25],
        ],
      },
    ],
  },
  {
    name: 'Everything for the new bakehouse',
    company: 'Quince Trading',
    stage: 'Draft',
    groups: Array.from({ length: 5 }, (_, group) => ({
      name: group === 0 ? '' : `Room ${group}`,
      items: Array.from({ length: 10 }, (_, index) => [
        products[(group * 3 + index) % products.length]?.name ?? '',
        1 + ((group + index) % 4),
      ]),
    })),
  },
];

/** Adds the price list, tax rates, print layouts, and a few quotes. */
export function addQuotes(world: World, companies: Company[], deals: Deal[]): void {
  const catalog = addCatalog(world);
  for (const plan of plans) {
    const company = companies.find(({ name }) => name === plan.company);
    if (company)
      addQuote(
        world,
        company,
        deals.find((deal) => deal.company === company),
        plan,
        catalog,
      );
  }
  for (const name of ['Standard', 'With pictures']) {
    world.add(
      'PdfManager',
      { owner: 'user-max', age: 500 },
      { name, base_module: 'Quotes', published: 'yes' },
    );
  }
}

/** Adds the products, and returns their ids by name. */
function addCatalog(world: World): Map<string, string> {
  const origin = { owner: 'user-max', age: 900 };
  const rates = [
    { name: 'Full rate', value: 23, status: 'Active', list_order: 1 },
    { name: 'Reduced rate', value: 6, status: 'Active', list_order: 2 },
    { name: 'Old rate', value: 21, status: 'Inactive', list_order: 0 },
  ];
  for (const rate of rates) world.add('TaxRates', origin, rate);
  return new Map(
    products.map(({ name, group, price, isService = false }) => {
      const duration = isService && {
        service_duration_value: 1,
        service_duration_unit: 'year',
        renewable: true,
      };
      const fields = { name, product_group: group, discount_price: price, currency_id: '-99', base_rate: 1 };
      return [name, world.add('ProductTemplates', origin, { ...fields, service: isService, ...duration }).id];
    }),
  );
}

function addQuote(
  world: World,
  { id: billing_account_id }: Company,
  deal: Deal | undefined,
  { name, stage, currency = '-99', groups }: Plan,
  catalog: Map<string, string>,
): void {
  const origin = { owner: sally, age: 6 };
  const money = { currency_id: currency, base_rate: currencies[currency].conversion_rate };
  const account = world.data.records.Accounts?.find(({ id }) => id === billing_account_id);
  const { id: quote_id } = world.add('Quotes', origin, {
    name,
    ...money,
    quote_num: 2001 + (world.data.records.Quotes?.length ?? 0),
    quote_stage: stage,
    date_quote_expected_closed: world.clock.day(30),
    billing_account_id,
    ...pick(account, addressFieldNames('billing_address')),
    opportunity_id: deal?.id ?? '',
    taxrate_id: 'tax-rate-1',
    taxrate_value: 23,
    shipping: convert(120, currency),
  });
  for (const [position, group] of groups.entries()) {
    const fields = { name: group.name, position, default_group: position === 0, quote_id, ...money };
    const bundle_id = world.add('ProductBundles', origin, fields).id;
    for (const [index, item] of group.items.entries()) {
      const place = { bundle_id, position: index };
      if (typeof item === 'string') {
        world.add('ProductBundleNotes', origin, { description: item, ...place });
        continue;
      }
      const [product, quantity, discount_amount = 0] = item;
      const price = products.find((each) => each.name === product)?.price ?? 0;
      world.add('Products', origin, {
        name: product,
        product_template_id: catalog.get(product),
        quantity,
        discount_amount,
        discount_select: true,
        discount_price: convert(price, currency),
        quote_id,
        ...place,
        ...money,
      });
    }
  }
}
