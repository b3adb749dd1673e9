import { type CurrencyId, convert, currencies } from '../currencies.ts';
import { dealNames, type Product, products } from '../words/products.ts';
import { type Company, interestsOf } from './accounts.ts';
import { openStages, type Stage, stages } from './stages.ts';
import type { World } from './world.ts';

/** An opportunity, with the data that appointments and notes need. */
export interface Deal {
  id: string;
  company: Company;
  isOpen: boolean;
}

interface Item {
  product: Product;
  quantity: number;
  /** In percent. */
  discount: number;
  /** The stage of the item, if it is further along than the deal. */
  stage?: Stage;
}

interface Plan {
  name: string;
  stage: Stage;
  /** Days from today until the deal closes. */
  closes: number;
  items: Item[];
  currency?: CurrencyId;
}

function item(name: string, quantity: number, stage?: Stage): Item {
  const product = products.find((candidate) => candidate.name === name);
  if (!product) throw new Error(`There is no product ${name}`);
  return { product, quantity, discount: 0, stage };
}

/** The first deals, by company. */
const knownDeals: Record<string, Plan> = {
  'Harbour Bakery': {
    name: 'Oven line, phase 2',
    stage: stages.proposal,
    closes: 14,
    items: [item('Deck oven with three trays', 3), item('Proofing cabinet', 1)],
  },
  'North Star Shipping': {
    name: 'Fleet tracking',
    stage: stages.won,
    closes: -20,
    items: [item('Tracker for a van', 60)],
  },
  'Quince Trading': {
    name: 'Shop fittings',
    stage: stages.negotiation,
    closes: -5,
    items: [item('Shop counter in oak', 1)],
  },
  'Upland Print': {
    name: 'Solar roof',
    stage: stages.negotiation,
    closes: 25,
    items: [item('Solar panel, 420 W', 90, stages.won), item('Battery storage, 10 kWh', 2)],
  },
  'Yellow Sail Travel': {
    name: 'Ticket office in the harbour',
    stage: stages.lost,
    closes: -700,
    items: [item('Shop counter in oak', 2), item('Lighting set', 3)],
    currency: 'hrk',
  },
};

const remarks = [
  'They want to open before the holidays.',
  'The budget is approved until the end of the year.',
  'The landlord has to agree.',
  'Somebody else has made an offer as well.',
  'Would be our first order from this town.',
];

const additions = [', phase 2', ', second shop', ', spring order', ' on trial', ' for the new building'];

/** Adds opportunities with their line items and contacts. */
export function addDeals(world: World, companies: Company[], count: number): Deal[] {
  return Array.from({ length: count }, (_, index) => {
    const next = companies[index];
    const company = next ?? world.random.pick(companies);
    const plan = (next && knownDeals[next.name]) ?? madeUpPlan(world, company);
    const id = addDeal(world, company, plan);
    for (const person of world.random.some(company.contactIds, 2)) {
      world.link('opportunities_contacts', id, person);
    }
    return { id, company, isOpen: plan.stage.isOpen };
  });
}

function madeUpPlan({ random }: World, { industry }: Company): Plan {
  const group = random.pick(interestsOf(industry));
  const isOpen = random.chance(0.6);
  const fitting = products.filter((product) => product.group === group);
  return {
    name: `${random.pick(dealNames[group] ?? [group])}${random.pick(['', '', '', ...additions])}`,
    stage: random.pick(isOpen ? openStages : [stages.won, stages.won, stages.lost]),
    closes: isOpen ? random.whole(-10, 150) : -random.whole(1, 500),
    items: random.some(fitting, random.whole(1, 3)).map((product) => ({
      product,
      quantity: random.whole(...product.quantities),
      discount: random.pick([0, 0, 0, 5, 10]),
    })),
  };
}

function addDeal(world: World, company: Company, plan: Plan): string {
  const { random, clock } = world;
  const { name, stage, closes, currency = company.town.country.currency } = plan;
  const origin = { owner: company.owner, age: Math.max(0, -closes) + random.whole(5, 90) };
  const shared = {
    account_id: company.id,
    currency_id: currency,
    base_rate: currencies[currency].conversion_rate,
    date_closed: clock.day(closes),
    date_closed_timestamp: Date.parse(clock.moment(closes, 0)) / 1000,
    next_step: random.pick(stage.nextSteps),
  };
  const items = plan.items.map((each) => ({
    ...priceOf(each, currency),
    ...stageFields(each.stage ?? stage),
    ...serviceFields(each, clock.day(closes + 14), clock.day(closes + 14 + 364)),
  }));
  const total = (field: 'best_case' | 'worst_case') => items.reduce((sum, priced) => sum + priced[field], 0);

  const { id } = world.add('Opportunities', origin, {
    name,
    ...shared,
    ...stageFields(stage),
    best_case: total('best_case'),
    worst_case: total('worst_case'),
    sales_status: stage.isOpen ? 'In Progress' : stage.key,
    description: random.chance(0.4) ? random.pick(remarks) : '',
    opportunity_type: random.pick(['New', 'Existing', 'Existing', 'Renewal']),
    lead_source: random.pick(['Recommendation', 'TradeFair', 'Website', 'ColdCall', '']),
    my_favorite: random.chance(0.04),
    following: random.chance(0.08),
    tag: world.tags(),
  });
  for (const fields of items)
    world.add('RevenueLineItems', origin, { ...shared, opportunity_id: id, ...fields });
  return id;
}

function stageFields({ key, probability, forecast }: Stage) {
  return { sales_stage: key, probability, commit_stage: forecast };
}

function priceOf({ product, quantity, discount }: Item, currency: CurrencyId) {
  const price = convert(product.price, currency);
  const likely = Math.round(quantity * price * (100 - discount)) / 100;
  return {
    name: product.name,
    // The catalog has the products in the same order.
    product_template_id: `product-${products.indexOf(product) + 1}`,
    product_group: product.group,
    quantity,
    discount_price: price,
    discount_amount: discount,
    discount_select: true,
    likely_case: likely,
    best_case: Math.round(likely * 1.1),
    worst_case: Math.round(likely * 0.85),
  };
}

function serviceFields({ product }: Item, start: string, end: string) {
  if (!product.isService) return { service: false };
  return {
    service: true,
    service_start_date: start,
    service_duration_value: 1,
    service_duration_unit: 'year',
    service_end_date: end,
    renewable: true,
  };
}
