import type { Company } from './accounts.ts';
import type { Person } from './contacts.ts';
import type { FileContent, World } from './world.ts';

const floorPlan: FileContent = {
  name: 'floor-plan.svg',
  type: 'image/svg+xml',
  content: `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 640 440" font-family="sans-serif" font-size="18">
  <rect width="640" height="440" fill="#fff"/>
  <path d="M40 40h560v360H340m-90 0H40V40M400 40v140m0 70v150" fill="none" stroke="#1f2a33" stroke-width="8"/>
  <rect x="80" y="250" width="260" height="50" fill="#e8c9a0"/>
  <rect x="460" y="60" width="110" height="90" fill="#9fb8c8"/>
  <text x="170" y="281">Counter</text>
  <text x="492" y="111">Oven</text>
  <text x="250" y="430">Door, 92 cm</text>
</svg>`,
};

const measurements: FileContent = {
  name: 'measurements.csv',
  type: 'text/csv',
  content: 'What,Width in cm,Height in cm\nCounter,260,95\nOven,110,180\nDoor,92,205\n',
};

/** A simple picture of a person, in three colors. */
function portrait(backdrop: string, hair: string, shirt: string): FileContent {
  return {
    name: 'portrait.svg',
    type: 'image/svg+xml',
    content: `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">
  <rect width="100" height="100" fill="${backdrop}"/>
  <ellipse cx="50" cy="104" rx="36" ry="30" fill="${shirt}"/>
  <circle cx="50" cy="42" r="24" fill="${hair}"/>
  <ellipse cx="50" cy="48" rx="17" ry="21" fill="#e9bd9a"/>
</svg>`,
  };
}

const portraits = [
  portrait('#cfe6f5', '#3b2a20', '#0b74b5'),
  portrait('#e6f4ea', '#c58a3a', '#2b8a57'),
  portrait('#fdf1de', '#20262b', '#c0603c'),
];

/** Adds pictures of the first contacts. */
export function addPortraits(world: World, people: Person[]): void {
  for (const [index, { id }] of people.slice(0, portraits.length).entries()) {
    const picture = portraits[index];
    if (picture) world.attach('Contacts', id, 'picture', picture);
  }
}

/** Adds a note about a company, with a drawing and a table attached. */
export function addFloorPlan(world: World, company: Company): void {
  const origin = { owner: company.owner, age: 3 };
  const about = { parent_type: 'Accounts', parent_id: company.id };
  const note = world.add('Notes', origin, {
    name: 'Plan of the shop floor',
    description: 'Second version, with the oven near the back door.',
    ...about,
  });
  for (const file of [floorPlan, measurements]) {
    const fields = { name: file.name, note_parent_id: note.id, attachment_flag: true };
    world.attach('Notes', world.add('Notes', origin, fields).id, 'filename', file);
  }
}
