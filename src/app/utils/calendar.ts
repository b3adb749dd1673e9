import dayjs, { type ConfigType, type Dayjs } from 'dayjs';
import { groupBy, sortBy } from 'lodash-es';
import { app } from '../../framework/app';
import { calendarConstants } from './calendar-constants';

const PARTICIPANT_LIMIT = 3;
/** The length of a day without a time, such as "2026-05-31". */
const DAY_LENGTH = 10;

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
  /** Start of the day, in milliseconds. */
  id: number;
  dateLabel: string;
  activities: Item[];
}

export interface CalendarDays<Item extends Activity> {
  records: CalendarDay<Item>[];
  next_offset: number;
}

/** Helpers shared by all views that show a calendar. */
export const calendar = {
  getWeekStart,
  prepareParticipants,
  pastelColor,
  getColorOn,
  convertToListRecords,
  getActivityStart,
  getActivityEnd,
  addDays,
  writeDay,
};

/** Returns the first day of the user's week. 0 is Sunday. */
function getWeekStart(): number {
  const chosen = app.settingsStore.getSetting({ store: 'calendar', name: 'weekStart' });
  return Number(chosen ?? calendarConstants.WEEK_START);
}

/** Returns the invitees of an activity, with its owner first. */
function prepareParticipants<Person extends Participant>(
  { assignedUserId, invitees = [] }: { assignedUserId?: string; invitees?: Person[] },
  limit = PARTICIPANT_LIMIT,
): Person[] {
  const owner = invitees.findIndex(({ id }) => id === assignedUserId);
  const first = invitees[owner];
  if (!first || owner === 0) return invitees;
  return [first, ...invitees.slice(0, limit).filter((person) => person !== first)];
}

/** Returns a light color that is always the same for a text. Based on its hash (FNV-1a, 32 bits). */
function pastelColor(text: string): string {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619) >>> 0;
  }
  const next = Math.round(hash / 1000);
  const channels = [(hash % 200) + 50, (next % 147) + 70, (Math.round(next / 1000) % 147) + 70];
  return `#${channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}

/** Returns black or white, whichever is easier to see on a color such as "#b58946". */
function getColorOn(ground: string): 'black' | 'white' {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map(
    (start) => (Number.parseInt(ground.slice(start, start + 2), 16) / 255) ** 2.2,
  );
  const luminance = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  return luminance > 0.18 ? 'black' : 'white';
}

/**
 * Returns the start of the day that is `count` days later. That isn't always midnight: some clock changes skip the
 * first hour.
 */
function addDays(date: ConfigType, count: number): Dayjs {
  return dayjs(date).add(count, 'day').startOf('day');
}

/** Formats a day in the user's language. English has its own format. */
function writeDay(day: Dayjs, englishFormat: string, parts?: Intl.DateTimeFormatOptions): string {
  const language = dayjs.locale();
  if (language === 'en') return day.format(englishFormat);
  return day
    .toDate()
    .toLocaleDateString(language, { weekday: 'long', month: 'long', day: 'numeric', ...parts });
}

/** Returns the start of an activity, if known. Tasks without a start time are shown shortly before they are due. */
function getActivityStart({ _module, date_start, date_end }: Activity): Dayjs | undefined {
  const isDue = !date_start && _module === 'Tasks' && date_end;
  const start = isDue
    ? dayjs(date_end).add(calendarConstants.TaskStartShift, 'minute')
    : dayjs(date_start || null);
  return start.isValid() ? start : undefined;
}

/** Returns the end of an activity, if known. One that ends on a day, without a time, lasts until that day is over. */
function getActivityEnd({ date_start, date_end }: Activity): Dayjs | undefined {
  const last = date_end || date_start || null;
  const end = dayjs(last);
  if (!end.isValid()) return undefined;
  return last?.length === DAY_LENGTH ? end.endOf('day') : end;
}

/** Groups activities by the days of a period. Also returns the number of days between the earliest date and the end. */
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
      return { item, day: getDay(activity), start: getActivityStart(activity)?.valueOf() ?? 0 };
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
 * Returns the one day on which an activity is listed: that of its start. Tasks without a start are listed on their due
 * date.
 */
function getDay({ _module, date_start, date_end }: Activity): number | undefined {
  const due = _module === 'Tasks' && date_end;
  const day = dayjs(date_start || due || null).startOf('day');
  return day.isValid() ? day.valueOf() : undefined;
}
