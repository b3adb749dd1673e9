import { notes } from '../words/work.ts';
import type { Company } from './accounts.ts';
import { addFloorPlan } from './files.ts';
import type { World } from './world.ts';

/** Adds notes about accounts. The first account gets one with files. */
export function addNotes(world: World, companies: Company[], count: number): void {
  const { random } = world;
  for (let number = 0; number < count; number++) {
    const company = companies[number] ?? random.pick(companies);
    const [name, description] = random.pick(notes);
    if (number === 0) addFloorPlan(world, company);
    const about = { parent_type: 'Accounts', parent_id: company.id };
    world.add(
      'Notes',
      { owner: company.owner, age: random.whole(0, Math.min(company.age, 300)) },
      {
        name,
        description,
        ...about,
        contact_id: random.some(company.contactIds, 1)[0] ?? '',
        tag: world.tags(),
      },
    );
  }
}
