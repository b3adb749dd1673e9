import type { Company } from './accounts.ts';
import { times } from './appointments.ts';
import type { World } from './world.ts';

/**
 * Adds records that must not depend on chance: Sally has something to do today, and the first customer has records of
 * every kind.
 */
export function addShowcase(world: World, [company]: Company[]): void {
  if (!company) return;
  addMeeting(world, company);
  addOpenCases(world, company);
  addService(world, company);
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

function addService(world: World, company: Company): void {
  const { clock } = world;
  const products = world.data.records.ProductTemplates?.filter(({ service }) => service) ?? [];
  for (const [index, { id, name, discount_price }] of products.slice(0, 3).entries()) {
    const origin = { owner: company.owner, age: 900 };
    const shared = { name, product_template_id: id, service: true, renewable: true, currency_id: '-99' };
    const purchase = world.add('Purchases', origin, { ...shared, base_rate: 1, account_id: company.id });
    const start = -350 + index * 130;
    world.add('PurchasedLineItems', origin, {
      ...shared,
      base_rate: 1,
      purchase_id: purchase.id,
      quantity: index + 1,
      discount_price,
      discount_amount: 0,
      discount_select: true,
      date_closed: clock.day(start),
      service_start_date: clock.day(start),
      service_end_date: clock.day(start + 364),
      service_duration_value: 1,
      service_duration_unit: 'year',
    });
  }
}
