import { times } from './appointments.ts';
import type { World } from './world.ts';

/** Adds a calendar for each kind of appointment, and one for tasks, which it shows on their due date. */
export function addCalendars(world: World): void {
  const kinds = [
    { name: 'Meetings', color: '#c2185b', event_start: 'date_start', event_end: 'date_end' },
    { name: 'Calls', color: '#8a6d00', event_start: 'date_start', event_end: 'date_end' },
    { name: 'Tasks', color: '#0b6e8f', event_start: 'date_start', event_end: 'date_due' },
  ];
  for (const kind of kinds) {
    world.add('Calendar', { owner: 'user-max', age: 300 }, { ...kind, calendar_module: kind.name });
  }
}

/**
 * Cases that are difficult to display: three appointments at a time, a night shift, and a fair that lasts whole days.
 */
const rushDays: [name: string, day: number, hour: number, minutes: number, guests: string[]][] = [
  ['Plan the new showroom', 1, 9, 90, ['user-teresa']],
  ['Choose the ovens', 1, 10, 60, ['user-anouk', 'user-lin']],
  ['Talk to the bank', 1, 10, 105, ['user-max']],
  ['Move the machines over night', 1, 22, 240, ['user-kwame']],
  ['Bakery fair in Porto', 3, 0, 2 * 24 * 60, ['user-teresa', 'user-lin']],
];

/** Fills some of Sally's next days completely. */
export function addRushDays(world: World): void {
  const owner = 'user-sally';
  for (const [name, day, hour, minutes, guests] of rushDays) {
    const fields = { name, location: 'Porto', ...times(world, day, hour, minutes) };
    const { id } = world.add('Meetings', { owner, age: 12 }, fields);
    for (const guest of [owner, ...guests]) world.link('user_meetings', guest, id);
  }
  const date_due = world.clock.moment(1, 11, 30);
  world.add(
    'Tasks',
    { owner, age: 2 },
    {
      name: 'Send the plan to the builders',
      description: 'They ask how high the ceiling is.',
      date_due,
      status: 'Not Started',
    },
  );
}
