import type { Deal } from './deals.ts';
import type { World } from './world.ts';

const entries = [
  'Spoke to them today. They need an answer before the weekend.',
  'The price is fine. They worry about the days without an oven.',
  'Please ask me before you change the delivery date.',
  'Good news: the bank has agreed.',
  'Can we lend them a machine until then?',
];

/** Adds comments by colleagues on open deals. Some comments mention records. */
export function addComments(world: World, deals: Deal[], count: number): void {
  const { random } = world;
  for (const { id, company } of deals.filter(({ isOpen }) => isOpen).slice(0, count)) {
    const about = { parent_type: 'Opportunities', parent_id: id };
    for (const entry of random.some(entries, random.whole(1, 3))) {
      const author = {
        owner: random.pick([company.owner, 'user-kwame', 'user-teresa']),
        age: random.whole(0, 20),
      };
      world.add('CommentLog', author, { ...about, entry });
    }
    const mention = `@[Accounts:${company.id}:${company.name}] would like a second proposal.`;
    world.add('CommentLog', { owner: 'user-teresa', age: 0 }, { ...about, entry: mention });
  }
}
