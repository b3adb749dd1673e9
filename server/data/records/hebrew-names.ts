import { emailAddress } from './addresses.ts';
import { times } from './appointments.ts';
import { stages } from './stages.ts';
import type { World } from './world.ts';

const origin = { owner: 'user-noa', age: 20 };

/** Two customers. The name of the first one is too long for a row, and that of the second one mixes two scripts. */
const companies = [
  { name: 'המרכז לציוד מאפיות, מסעדות ובתי קפה בע"מ', industry: 'Food', domain: 'bakery-center.example' },
  { name: 'סטודיו Blue', industry: 'Media', domain: 'studio-blue.example' },
];

const people = [
  { first_name: 'דנה', last_name: 'כהן', title: 'Owner', phone_mobile: '+972 50-555-0123' },
  { first_name: 'איתן', last_name: 'לוי', title: 'Buyer', phone_mobile: '+972 50-555-0145' },
];

/** Adds customers with Hebrew names, with whom Noa works: she uses the app from right to left. */
export function addHebrewNames(world: World): void {
  const { clock } = world;
  for (const [index, { name, industry, domain }] of companies.entries()) {
    const { id: account_id } = world.add('Accounts', origin, {
      name,
      industry,
      account_type: 'Customer',
      phone_office: '+972 3-555-0100',
      website: `https://www.${domain}`,
      email: [emailAddress(`hello@${domain}`)],
      billing_address_street: 'רחוב הרצל 12',
      billing_address_city: 'חיפה',
      currency_id: '-99',
      base_rate: 1,
      description: 'פותחים סניף שני בשנה הבאה. Prefers emails in English.',
    });
    const email = [emailAddress(`office@${domain}`)];
    const contact = world.add('Contacts', origin, { ...people[index], account_id, email });
    world.link('accounts_contacts', account_id, contact.id);
    const about = { parent_type: 'Accounts', parent_id: account_id };
    const meeting = { name: 'פגישה: תנור חדש', location: 'חיפה', ...times(world, index, 14, 60), ...about };
    world.link('user_meetings', origin.owner, world.add('Meetings', origin, meeting).id);
    world.add('Tasks', origin, {
      name: 'לשלוח הצעת מחיר',
      status: 'Not Started',
      priority: 'High',
      date_due: clock.moment(index, 17),
      ...about,
    });
    addDeal(world, account_id, 12_500 * (index + 1));
  }
}

function addDeal(world: World, account_id: string, price: number): void {
  const { key: sales_stage, probability, forecast: commit_stage } = stages.proposal;
  const shared = {
    account_id,
    currency_id: '-99',
    base_rate: 1,
    date_closed: world.clock.day(21),
    date_closed_timestamp: Date.parse(world.clock.moment(21, 0)) / 1000,
    sales_stage,
    probability,
    commit_stage,
  };
  const amounts = { best_case: price, worst_case: price };
  const deal = { name: 'תנורים לסניף השני', ...shared, ...amounts, sales_status: 'In Progress' };
  const { id: opportunity_id } = world.add('Opportunities', origin, deal);
  world.add('RevenueLineItems', origin, {
    name: 'תנור עם שלושה מגשים',
    ...shared,
    ...amounts,
    opportunity_id,
    quantity: 1,
    discount_price: price,
    likely_case: price,
  });
}
