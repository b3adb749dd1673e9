import type { SampleRecord } from '../../module-definition.ts';
import type { Company } from './accounts.ts';
import { times } from './appointments.ts';
import { letter } from './letter.ts';
import type { World } from './world.ts';

/**
 * Adds records that must not depend on chance: Sally has something to do today, and the first customer has records of
 * every kind.
 */
export function addShowcase(world: World, [company]: Company[]): void {
  if (!company) return;
  addMeeting(world, company);
  addOpenCases(world, company);
  addPurchases(world, company);
  addContract(world, company);
}

/** The meeting is always in the future, even late in the evening. */
function addMeeting(world: World, company: Company): void {
  const { clock } = world;
  const hour = Math.min(23, clock.now.getHours() + 1);
  const meeting = world.add(
    'Meetings',
    { owner: 'user-sally', age: 1 },
    {
      name: 'Prepare the next visit',
      description: 'What is open, and who will be there?',
      location: 'Our showroom',
      ...times(world, 0, hour, 45),
      status: 'Planned',
      parent_type: 'Accounts',
      parent_id: company.id,
    },
  );
  world.link('user_meetings', 'user-sally', meeting.id);
}

function addOpenCases(world: World, company: Company): void {
  const names = { New: 'The oven is cold in the morning', Assigned: 'Where is the second invoice?' };
  for (const [status, name] of Object.entries(names)) {
    const number = (world.data.records.Cases?.length ?? 0) + 1001;
    const fields = { name, status, case_number: number, priority: 'P2', account_id: company.id };
    world.add('Cases', { owner: 'user-kwame', age: 2 }, fields);
  }
}

/** Three services, and an oven with its parts. */
function addPurchases(world: World, company: Company): void {
  const products = world.data.records.ProductTemplates ?? [];
  for (const [index, service] of products
    .filter(({ service }) => service)
    .slice(0, 3)
    .entries()) {
    addPurchase(world, company, service, -350 + index * 130, index + 1);
  }
  const machines = ['Deck oven with three trays', 'Proofing cabinet', 'Spare parts kit'];
  const [oven = '', ...parts] = products
    .filter(({ name }) => machines.includes(String(name)))
    .map((product) => addPurchase(world, company, product, -200, 1));
  for (const part of parts) world.link('purchase_parts', oven, part);
}

/** Adds a purchase with one item, and returns its id. `day` is the number of days from today. */
function addPurchase(
  world: World,
  company: Company,
  { id: product_template_id, name, discount_price, service }: SampleRecord,
  day: number,
  quantity: number,
): string {
  const { clock } = world;
  const origin = { owner: company.owner, age: 900 };
  const shared = {
    name,
    product_template_id,
    service,
    renewable: service,
    currency_id: '-99',
    base_rate: 1,
  };
  const { id } = world.add('Purchases', origin, { ...shared, account_id: company.id });
  world.add('PurchasedLineItems', origin, {
    ...shared,
    purchase_id: id,
    quantity,
    discount_price,
    discount_amount: 0,
    discount_select: true,
    date_closed: clock.day(day),
    service_start_date: clock.day(day),
    service_end_date: clock.day(service ? day + 364 : day),
    service_duration_value: 1,
    service_duration_unit: service ? 'year' : 'day',
  });
  return id;
}

/** The draft of a contract for the company's deal. */
function addContract(world: World, { id: companyId, name: company, owner }: Company): void {
  const deal = world.data.records.Opportunities?.find(({ account_id }) => account_id === companyId);
  if (!deal) return;
  const name = `Contract: ${deal.name}`;
  const { id } = world.add('Documents', { owner, age: 3 }, { name });
  world.attach('Documents', id, 'filename', letter(name, [`Between ${company} and us`]));
  world.link('opportunity_contract', deal.id, id);
}
