import dayjs, { type ConfigType, type Dayjs } from 'dayjs';
import { groupBy, sortBy } from 'lodash-es';
import { app } from '../../framework/app';
import { calendarConstants } from './calendar-constants';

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
export const calendar = {
  getWeekStart,
  prepareParticipants,
  pastelColor,
  convertToListRecords,
  getActivityStart,
  addDays,
  writeDay,
};

/** The weekday on which the user's week starts, 0 for Sunday. */
function getWeekStart(): number {
  const chosen = app.settingsStore.getSetting({ store: 'calendar', name: 'weekStart' });
  return Number(chosen ?? calendarConstants.WEEK_START);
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

/** The first moment of the day that lies so many days later. On some days clocks go on at midnight: these start at one. */
function addDays(date: ConfigType, count: number): Dayjs {
  return dayjs(date).add(count, 'day').startOf('day');
}

/** A day in words, in the order of the language. English ones have a format of their own. */
function writeDay(day: Dayjs, englishFormat: string, parts?: Intl.DateTimeFormatOptions): string {
  const language = dayjs.locale();
  if (language === 'en') return day.format(englishFormat);
  return day
    .toDate()
    .toLocaleDateString(language, { weekday: 'long', month: 'long', day: 'numeric', ...parts });
}

/** When an activity starts, as far as that is known. A task without a start stands shortly before it is due. */
function getActivityStart({ _module, date_start, date_end }: Activity): Dayjs | undefined {
  const isDue = !date_start && _module === 'Tasks' && date_end;
  const start = isDue
    ? dayjs(date_end).add(calendarConstants.TaskStartShift, 'minute')
    : dayjs(date_start || null);
  return start.isValid() ? start : undefined;
}

/** The days of a period with their activities, and how many days lie between the earliest date and its end. */
function convertToListRecords<Item extends Activity>(
  start: ConfigType,
  end: ConfigType,
  recordsByModule: Record<string, Item[]>,
  dateFormat: string,
  minDate: ConfigType,
): CalendarDays<Item> {
  const firstDay = dayjs(start).startOf('day');
  const activities = Object.entries(recordsByModule).flatMap(([module, items]) =>
    items.map((item) => {
      const activity = { ...item, _module: item._module ?? module };
      return { item, day: getDay(activity, firstDay), start: getActivityStart(activity)?.valueOf() ?? 0 };
    }),
  );
  const byDay = groupBy(sortBy(activities, 'start'), 'day');
  const records: CalendarDay<Item>[] = [];
  for (let day = firstDay; !day.isAfter(end); day = addDays(day, 1)) {
    const ofDay = byDay[day.valueOf()]?.map(({ item }) => item) ?? [];
    records.push({ id: day.valueOf(), dateLabel: writeDay(day, dateFormat), activities: ofDay });
  }
  return { records, next_offset: dayjs(end).diff(minDate, 'day') };
}

/**
 * The day on which an activity stands: when it starts. A task that has no start, or was begun before the period, stands
 * on the day when it is due.
 */
function getDay({ _module, date_start, date_end }: Activity, firstDay: Dayjs): number | undefined {
  const isTask = _module === 'Tasks';
  const isDue = isTask && (!date_start || dayjs(date_start).isBefore(firstDay));
  const day = dayjs((isDue ? date_end : date_start) || null).startOf('day');
  return day.isValid() ? day.valueOf() : undefined;
}
