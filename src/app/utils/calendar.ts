import dayjs, { type ConfigType } from 'dayjs';
import { groupBy, sortBy } from 'lodash-es';
import { app } from '../../framework/app';

const SUNDAY = 0;
const PARTICIPANT_LIMIT = 3;

interface Participant {
  id?: string;
}

export interface Activity {
  _module?: string;
  date_start?: string;
  date_end?: string;
}

/** One day of the calendar's list. */
export interface CalendarDay<Item extends Activity> {
  /** The day's first millisecond. */
  id: number;
  dateLabel: string;
  activities: Item[];
}

export interface CalendarDays<Item extends Activity> {
  records: CalendarDay<Item>[];
  next_offset: number;
}

/** Helpers of everything that shows a calendar. */
export const calendar = { getWeekStart, prepareParticipants, pastelColor, convertToListRecords };

/** The weekday on which the user's week starts, 0 for Sunday. */
function getWeekStart(): number {
  return Number(app.settingsStore.getSetting({ store: 'calendar', name: 'weekStart' }) ?? SUNDAY);
}

/** The invitees of an activity, its owner first. */
function prepareParticipants<Person extends Participant>(
  { assignedUserId, invitees = [] }: { assignedUserId?: string; invitees?: Person[] },
  limit = PARTICIPANT_LIMIT,
): Person[] {
  const owner = invitees.findIndex(({ id }) => id === assignedUserId);
  const first = invitees[owner];
  if (!first || owner === 0) return invitees;
  return [first, ...invitees.slice(0, limit).filter((person) => person !== first)];
}

/** A light colour that always belongs to the text, from its hash (FNV-1a, 32 bits). */
function pastelColor(text: string): string {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619) >>> 0;
  }
  const next = Math.round(hash / 1000);
  const channels = [(hash % 200) + 50, (next % 147) + 70, (Math.round(next / 1000) % 147) + 70];
  return `#${channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}

/** The days of a period with their activities, and how many days lie between the earliest date and its end. */
function convertToListRecords<Item extends Activity>(
  start: ConfigType,
  end: ConfigType,
  recordsByModule: Record<string, Item[]>,
  dateFormat: string,
  minDate: ConfigType,
): CalendarDays<Item> {
  const activities = Object.entries(recordsByModule).flatMap(([module, items]) =>
    items.map((item) => ({ item, day: getDay(item, module) })),
  );
  const byDay = groupBy(activities, 'day');
  const records: CalendarDay<Item>[] = [];
  for (
    let day = dayjs(start).startOf('day');
    day.valueOf() <= dayjs(end).valueOf();
    day = day.add(1, 'day')
  ) {
    const ofDay = byDay[day.valueOf()]?.map(({ item }) => item) ?? [];
    records.push({ id: day.valueOf(), dateLabel: day.format(dateFormat), activities: sortByStart(ofDay) });
  }
  return { records, next_offset: dayjs(end).diff(minDate, 'day') };
}

/** The day of an activity. A task without a start stands on the day when it is due, anything else on none. */
function getDay(item: Activity, module: string): number | undefined {
  const date = item.date_start || (module === 'Tasks' ? item.date_end : undefined);
  return date ? dayjs(date).startOf('day').valueOf() : undefined;
}

/** Times come with different offsets, so their texts don't order them. What has no start comes last. */
function sortByStart<Item extends Activity>(items: Item[]): Item[] {
  return sortBy(items, ({ date_start: start }) =>
    start ? dayjs(start).valueOf() : Number.POSITIVE_INFINITY,
  );
}
