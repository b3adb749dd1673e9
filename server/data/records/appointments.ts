import { calls, meetings } from '../words/work.ts';
import type { Deal } from './deals.ts';
import type { World } from './world.ts';

const sellers = ['user-sally', 'user-lin', 'user-anouk', 'user-teresa'];
const hours = [9, 11, 14, 16];

/** Fills the calendars of the sales team with calls and meetings, for weeks before and after today. */
export function addAppointments(world: World, deals: Deal[]): void {
  const { random, clock } = world;
  const openDeals = deals.filter(({ isOpen }) => isOpen);
  for (const owner of sellers) {
    for (let workday = -22; workday <= 15; workday++) {
      const isFullDay = workday === 0 && owner === 'user-sally';
      const day = isFullDay ? 0 : clock.addWorkdays(workday);
      for (const [index, hour] of hours.entries()) {
        if (!isFullDay && random.chance(0.6)) continue;
        const isCall = isFullDay ? index % 2 === 1 : random.chance(0.4);
        addAppointment(world, owner, random.pick(openDeals), { isCall, workday, day, hour });
      }
    }
  }
  addWeeklyRound(world);
}

interface Slot {
  isCall: boolean;
  workday: number;
  day: number;
  hour: number;
}

function addAppointment(world: World, owner: string, { id, company }: Deal, slot: Slot): void {
  const { random } = world;
  const { isCall, workday, day, hour } = slot;
  const [name, description] = world.plan(isCall ? calls : meetings, owner, workday);
  const isAboutDeal = random.chance(0.6);
  const appointment = world.add(
    isCall ? 'Calls' : 'Meetings',
    { owner, age: Math.max(0, -day) + random.whole(0, 14) },
    {
      name,
      description,
      ...times(world, day, hour, isCall ? 30 : 60),
      ...(isCall
        ? { direction: random.pick(['Outbound', 'Outbound', 'Inbound']) }
        : { location: random.pick([company.town.name, 'At the customer', 'Our showroom', 'Video call']) }),
      parent_type: isAboutDeal ? 'Opportunities' : 'Accounts',
      parent_id: isAboutDeal ? id : company.id,
    },
  );
  const activity = isCall ? 'calls' : 'meetings';
  world.link(`user_${activity}`, owner, appointment.id);
  for (const contact of random.some(company.contactIds, isCall ? 1 : 2)) {
    world.link(`contact_${activity}`, contact, appointment.id);
  }
}

/** The time of an appointment, and whether it is already over. */
export function times({ random, clock }: World, day: number, hour: number, minutes: number) {
  const end = clock.moment(day, hour, minutes);
  const outcome = random.chance(0.1) ? 'Not Held' : 'Held';
  return {
    date_start: clock.moment(day, hour),
    date_end: end,
    duration_hours: Math.floor(minutes / 60),
    duration_minutes: minutes % 60,
    status: clock.isPast(end) ? outcome : 'Planned',
    reminder_time: 900,
    email_reminder_time: -1,
  };
}

/** The only repeating appointment: every Monday, for the whole sales team. */
function addWeeklyRound(world: World): void {
  const lastMonday = -((world.clock.weekday(0) + 6) % 7);
  const weeks = 12;
  let first = '';
  for (let week = 0; week < weeks; week++) {
    const { id } = world.add(
      'Meetings',
      { owner: 'user-teresa', age: 40 },
      {
        name: 'Monday round of the sales team',
        description: 'What closes this week, and where do we need help?',
        location: 'Video call',
        join_url: 'https://meet.example/sales-round',
        ...times(world, lastMonday + (week - 4) * 7, 8, 45),
        repeat_type: 'Weekly',
        repeat_interval: 1,
        repeat_dow: '1',
        repeat_count: weeks,
        repeat_parent_id: first,
      },
    );
    first ||= id;
    for (const seller of sellers) world.link('user_meetings', seller, id);
  }
}
