import { convert, currencies } from '../currencies.ts';
import { companyNames, toAddressPart } from '../words/company-names.ts';
import { allTowns, type Town, towns } from '../words/towns.ts';
import { address, emailAddress } from './addresses.ts';
import type { World } from './world.ts';

/** A customer, with the data that contacts, deals and other records need. */
export interface Company {
  id: string;
  name: string;
  industry: string;
  town: Town;
  domain: string;
  owner: string;
  /** The age of the account in days. */
  age: number;
  contactIds: string[];
  serviceLevel: unknown;
}

type Start = Pick<Company, 'name' | 'industry' | 'town'> & {
  domain?: string;
  fields?: Record<string, unknown>;
};

/** The first accounts. Some have names that are difficult to display. */
const knownCompanies: Start[] = [
  { name: 'Harbour Bakery', industry: 'Food', town: towns.Lisbon },
  { name: 'North Star Shipping', industry: 'Logistics', town: towns.Rotterdam },
  { name: 'Quince Trading', industry: 'Retail', town: towns.Porto },
  { name: 'River Light Energy', industry: 'Energy', town: towns.Cork },
  { name: 'Tall Maple Furniture', industry: 'Manufacturing', town: towns.Turku },
  { name: 'Upland Print', industry: 'Media', town: towns.Leeds },
  { name: 'Windmill Vineyards', industry: 'Food', town: towns.Porto },
  {
    name: 'Yellow Sail Travel',
    industry: 'Travel',
    town: towns.Split,
    fields: { _acl: { fields: {}, edit: 'no', delete: 'no' } },
  },
  {
    name: 'Harbour Bakery Porto',
    industry: 'Food',
    town: towns.Porto,
    fields: { head_office_id: 'account-1' },
  },
  {
    name: 'Silent Partner Trust',
    industry: 'Retail',
    town: towns.Zurich,
    fields: { _acl: { fields: {}, access: 'no', view: 'no', list: 'no', edit: 'no', delete: 'no' } },
  },
  { name: 'Möller & Söhne', industry: 'Construction', town: towns.Hamburg },
  { name: "L'Atelier d'Éloïse", industry: 'Retail', town: towns.Lyon },
  { name: 'شركة النور للتجارة', industry: 'Retail', town: towns.Valencia, domain: 'al-noor-trading.example' },
  { name: 'Studio <b>Bold</b>', industry: 'Media', town: towns.Zurich, domain: 'studio-bold.example' },
];

const remarks = [
  'Orders by phone, early in the morning.',
  'Family business in the third generation. Decisions are made over lunch.',
  'Wants one invoice a month, with the order number on it.',
  'Deliveries only through the back entrance; the street is closed to lorries.',
  'Opens a second shop next year and is looking for a partner to fit it out.',
  'Compares prices carefully, but stays once convinced.',
  'Asked for references from other customers in the region.',
];

const interests: Record<string, string[]> = {
  Food: ['Ovens', 'Refrigeration', 'Maintenance', 'Training'],
  Retail: ['ShopFittings', 'Refrigeration', 'Energy'],
  Travel: ['ShopFittings', 'Refrigeration', 'Energy'],
  Health: ['ShopFittings', 'Refrigeration', 'Maintenance'],
  Logistics: ['Tracking', 'Energy', 'Maintenance'],
  Construction: ['Tracking', 'Energy'],
};

/** The product groups that each industry buys. */
export function interestsOf(industry: string): string[] {
  return interests[industry] ?? ['Energy', 'Maintenance', 'Training'];
}

/** Adds the accounts, with their positions on the map. */
export function addAccounts(world: World, count: number): Company[] {
  const known = new Set(knownCompanies.map(({ name }) => name));
  const others = companyNames().filter(({ name }) => !known.has(name));
  return [
    ...knownCompanies,
    ...others
      .slice(0, count - knownCompanies.length)
      .map((company) => ({ ...company, town: world.random.pick(allTowns) })),
  ].map((start) => addAccount(world, start));
}

function addAccount(world: World, { name, industry, town, domain, fields }: Start): Company {
  const { random, clock } = world;
  const company = {
    name,
    industry,
    town,
    domain: domain ?? `${toAddressPart(name)}.example`,
    owner: town.country.seller,
    age: random.whole(30, 1500),
  };
  const isCustomer = random.chance(0.6);
  const employees = random.pick([4, 9, 14, 22, 35, 60, 120, 340]);
  const { id, service_level } = world.add('Accounts', company, {
    name,
    industry,
    account_type: isCustomer ? 'Customer' : random.pick(['Prospect', 'Prospect', 'Partner', 'Former']),
    phone_office: random.fill(town.phone),
    website: `https://www.${company.domain}`,
    email: [emailAddress(`hello@${company.domain}`)],
    ...address('billing_address', town, random),
    interests: random.some(interestsOf(industry), random.whole(1, 3)),
    service_level: isCustomer ? random.pick(['Basic', 'Basic', 'Plus', 'Always']) : '',
    employees,
    currency_id: town.country.currency,
    base_rate: currencies[town.country.currency].conversion_rate,
    annual_revenue: convert(employees * random.whole(60, 180) * 1000, town.country.currency),
    customer_since: isCustomer ? clock.day(-company.age) : '',
    on_credit_hold: random.chance(0.04),
    description: random.chance(0.7) ? random.pick(remarks) : '',
    tag: world.tags(),
    my_favorite: random.chance(0.05),
    ...fields,
  });
  addPlace(world, id, company);
  return { id, ...company, contactIds: [], serviceLevel: service_level };
}

function addPlace(
  world: World,
  id: string,
  { name, town, owner, age }: Pick<Company, 'name' | 'town' | 'owner' | 'age'>,
): void {
  const { random } = world;
  const nearby = (degrees: number) => Number((degrees + (random.next() - 0.5) * 0.04).toFixed(5));
  world.add(
    'Geocode',
    { owner, age },
    {
      parent_id: id,
      parent_type: 'Accounts',
      parent_name: name,
      latitude: nearby(town.latitude),
      longitude: nearby(town.longitude),
      address: town.name,
      country: town.country.name,
      status: 'COMPLETED',
      geocoded: true,
    },
  );
}
