import type { Company } from './accounts.ts';
import type { Person } from './contacts.ts';
import type { Deal } from './deals.ts';
import type { World } from './world.ts';

interface Step {
  process: string;
  step: string;
  module: 'Contacts' | 'Opportunities' | 'Quotes' | 'Cases';
  id: string;
  waitsFor: 'approve' | 'route';
  /** Hours from now until the step is due. */
  due?: number;
  more?: Record<string, unknown>;
}

/** Adds steps of business processes that wait for Sally to take over, approve or pass on. */
export function addProcesses(world: World, deals: Deal[], people: Person[]): void {
  const [deal, other] = deals.map(({ id }) => id);
  const isIncomplete = (record: Record<string, unknown>) =>
    !record.description && record.sales_status === 'In Progress';
  const incomplete = world.data.records.Opportunities?.find(isIncomplete);
  const steps: Step[] = [
    {
      process: 'Discounts',
      step: 'Check the discount',
      module: 'Quotes',
      id: 'quote-1',
      waitsFor: 'approve',
      due: 20,
    },
    {
      process: 'Large deals',
      step: 'Credit check',
      module: 'Opportunities',
      id: `${deal}`,
      waitsFor: 'approve',
      due: -30,
    },
    {
      process: 'Large deals',
      step: 'Complete the deal',
      module: 'Opportunities',
      id: String(incomplete?.id),
      waitsFor: 'approve',
      due: 100,
      more: { required: ['opportunity_type', 'description'], read_only: ['name', 'probability'] },
    },
    {
      process: 'New contacts',
      step: 'Say hello',
      module: 'Contacts',
      id: people[0]?.id ?? '',
      waitsFor: 'route',
    },
    {
      process: 'Complaints',
      step: 'Find somebody who helps',
      module: 'Cases',
      id: 'case-1',
      waitsFor: 'approve',
      due: 40,
      more: { cas_assignment_method: 'selfservice', assigned_user_id: '' },
    },
    {
      process: 'Discounts',
      step: 'Check the discount',
      module: 'Opportunities',
      id: `${other}`,
      waitsFor: 'approve',
      more: { cas_flow_status: 'CLOSED' },
    },
  ];
  for (const [index, { process, step, module, id, waitsFor, due, more }] of steps.entries()) {
    const record = world.data.records[module]?.find((candidate) => candidate.id === id);
    const isPerson = module === 'Contacts';
    const fullName = isPerson ? [record?.first_name, record?.last_name].filter(Boolean).join(' ') : '';
    const origin = { owner: 'user-sally', age: 2 };
    world.add('zulo_Inbox', origin, {
      name: record?.name ?? fullName,
      full_name: fullName,
      is_a_person: isPerson,
      pro_title: process,
      task_name: step,
      cas_id: 300 + index,
      cas_index: 2,
      cas_due_date:
        due === undefined ? '' : new Date(world.clock.now.getTime() + due * 3_600_000).toISOString(),
      cas_assignment_method: 'static',
      cas_korvel_module: module,
      cas_korvel_object_id: id,
      cas_flow_status: 'FORM',
      id2: `inbox-${index + 1}`,
      waits_for: waitsFor,
      ...more,
    });
  }
}

/** Adds purchases of the first companies: machines once, services every year. */
export function addPurchases(world: World, companies: Company[]): void {
  const { random, clock } = world;
  const catalog = world.data.records.ProductTemplates ?? [];
  for (const company of companies.slice(0, 40)) {
    for (const product of random.some(catalog, random.whole(1, 4))) {
      const origin = { owner: company.owner, age: 900 };
      const { name, discount_price, service } = product;
      const shared = {
        name,
        product_template_id: product.id,
        service,
        renewable: service,
        currency_id: '-99',
        base_rate: 1,
      };
      const purchase_id = world.add('Purchases', origin, { ...shared, account_id: company.id }).id;
      const firstDay = -random.whole(20, 340);
      for (const year of service ? [2, 1, 0] : [0]) {
        const start = firstDay - year * 365;
        world.add('PurchasedLineItems', origin, {
          ...shared,
          purchase_id,
          quantity: random.whole(1, 6),
          discount_price,
          discount_amount: 0,
          discount_select: true,
          date_closed: clock.day(start),
          service_start_date: clock.day(start),
          service_end_date: clock.day(service ? start + 364 : start),
          service_duration_value: 1,
          service_duration_unit: service ? 'year' : 'day',
        });
      }
    }
  }
}
