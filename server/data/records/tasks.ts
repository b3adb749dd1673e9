import { tasks } from '../words/work.ts';
import type { Deal } from './deals.ts';
import type { World } from './world.ts';

/** Adds tasks: some are overdue, and most are due in the next days. */
export function addTasks(world: World, deals: Deal[], count: number): void {
  const { random, clock } = world;
  for (let number = 0; number < count; number++) {
    const { id, company } = random.pick(deals);
    const owner = random.chance(0.3) ? 'user-sally' : company.owner;
    const workday = random.whole(-28, 14);
    const [name, description] = world.plan(tasks, owner, workday);
    const day = clock.addWorkdays(workday);
    const isDone = random.chance(0.85) && day < 0;
    const progress = random.pick(['Not Started', 'Not Started', 'In Progress', 'Deferred']);
    const isAboutDeal = random.chance(0.5);
    world.add(
      'Tasks',
      {
        owner,
        age: Math.max(0, -day) + random.whole(1, 10),
      },
      {
        name,
        description,
        date_due: clock.moment(day, random.whole(9, 17)),
        status: isDone ? 'Completed' : progress,
        priority: random.pick(['High', 'Medium', 'Medium', 'Medium', 'Low']),
        parent_type: isAboutDeal ? 'Opportunities' : 'Accounts',
        parent_id: isAboutDeal ? id : company.id,
        contact_id: random.some(company.contactIds, 1)[0] ?? '',
        tag: world.tags(),
      },
    );
  }
}
