import { cases } from '../words/work.ts';
import type { Company } from './accounts.ts';
import type { World } from './world.ts';

const statuses = ['New', 'Assigned', 'Assigned', 'Pending Input', 'Closed', 'Closed', 'Closed', 'Rejected'];
const priorities = ['P1', 'P2', 'P2', 'P2', 'P3'];

/** Adds questions and complaints from customers. Newer cases are more likely to be open. */
export function addCases(world: World, companies: Company[], count: number): void {
  const { random, clock } = world;
  for (let number = 1; number <= count; number++) {
    const company = random.pick(companies);
    const [type, name, description, resolution] = random.pick(cases);
    const age = Math.round(((count - number) / count) * 300);
    const status = age > 40 ? 'Closed' : random.pick(statuses);
    const isClosed = status === 'Closed';
    world.add(
      'Cases',
      { owner: random.pick(['user-kwame', 'user-kwame', 'user-aino', company.owner]), age },
      {
        name,
        case_number: 1000 + number,
        account_id: company.id,
        primary_contact_id: random.some(company.contactIds, 1)[0] ?? '',
        status,
        priority: random.pick(priorities),
        type,
        source: random.pick(['Phone', 'Phone', 'Email', 'Visit']),
        follow_up_datetime: clock.moment(clock.workday(random.whole(2, 4) - age), 16),
        resolved_datetime: isClosed ? clock.past(Math.max(0, age - random.whole(0, 5)), 15) : '',
        is_escalated: !isClosed && random.chance(0.1),
        description,
        resolution: isClosed ? resolution : '',
        closing_note: isClosed && number % 2 ? 'Called again a week later: all is well.' : '',
        tag: world.tags(),
      },
    );
  }
}
