import type { Company } from './accounts.ts';
import type { World } from './world.ts';

const sally = 'user-sally';

/** Adds envelopes in every status. One draft has since been voided at the service. */
export function addEnvelopes(world: World, companies: Company[]): void {
  const names = [
    'Offer',
    'Service contract',
    'Maintenance',
    'Order of an oven',
    'Lease',
    'Warranty',
    'Training',
    'Old offer',
  ];
  const statuses = ['created', 'sent', 'delivered', 'signed', 'completed', 'declined', 'voided', 'created'];
  for (const [index, status] of statuses.entries()) {
    const number = index + 1;
    world.add(
      'DocuSignEnvelopes',
      { owner: sally, age: number * 3 },
      {
        name: names[index],
        status,
        envelope_id: `envelope-number-${number}`,
        parent_type: 'Accounts',
        parent_id: companies[index % 2]?.id,
        ...(number === statuses.length && { status_there: 'voided' }),
      },
    );
  }
}

/** Posts, some with Sally's answer. */
const posts: [owner: string, text: string, answer?: string][] = [
  ['user-teresa', 'We have won the tender for the school kitchens. Thank you all!', 'Well done, everybody!'],
  ['user-anouk', 'Does anybody know a good fitter near Ghent?'],
  ['user-max', 'The CRM is away on Saturday from 8 to 9.', 'Good to know, thank you.'],
  ['user-kwame', 'New spare parts for the deck ovens have arrived.'],
];

/** Adds posts by colleagues: to everybody, and about the first companies. */
export function addPosts(world: World, companies: Company[]): void {
  for (const [index, [owner, value, answer]] of posts.entries()) {
    addPost(world, owner, index + 1, { value, tags: [] }, {}, answer);
  }
  for (const [index, { id }] of companies.slice(0, 8).entries()) {
    const tags = [{ module: 'Users', id: sally, name: 'Sally Brandt' }];
    const value = `They ask for a second offer. Can you call them, @[Users:${sally}:Sally Brandt]?`;
    const answer = index % 2 === 0 ? 'I will call them today.' : undefined;
    const about = { parent_type: 'Accounts', parent_id: id };
    addPost(world, 'user-teresa', index + 1, { value, tags }, about, answer);
  }
}

function addPost(
  world: World,
  owner: string,
  age: number,
  data: object,
  about: object,
  answer: string | undefined,
): void {
  const post = world.add('Activities', { owner, age }, { activity_type: 'post', data, ...about });
  if (!answer) return;
  const comment = { data: { value: answer, tags: [] }, parent_id: post.id };
  world.add('Comments', { owner: sally, age: age - 1 }, comment);
}
