import type { Dayjs } from 'dayjs';
import { orderBy, uniq } from 'lodash-es';
import { calendar } from '../../../app/utils/calendar';
import { describeParticipants, type Participant } from '../agenda/agenda-activities';
import type { ActivitiesByPeriod, CalendarActivity, Period } from '../data/calendar-activity';

/** Height of an hour, in pixels. */
export const HOUR_HEIGHT = 48;
/** The extra hour leaves room below the line of the next midnight. */
export const HOURS = 25;

/** A position on the timeline. */
interface Place {
  /** Pixels from midnight. */
  top: number;
  height: number;
  /** Percentage of the timeline's width. */
  width: number;
  left: number;
}

/** An activity on the timeline. */
export interface ActivityBar extends Place {
  /** There is no room for two lines of text. */
  isTinyHeight: boolean;
  /** From when to when, for screen readers. Everybody else sees it from the place. */
  times: string;
  data: CalendarActivity;
  participants: Participant[];
}

export interface DayLayout {
  dayActivities: ActivityBar[];
  allDayActivities: Pick<ActivityBar, 'data' | 'participants'>[];
}

/** The position of a time of day. */
export function getPosition(time: Dayjs): number {
  return time.hour() * HOUR_HEIGHT + (time.minute() / 60) * HOUR_HEIGHT;
}

/** Calculates the layout of a day. The height of a line of text depends on the page's font size. */
export function layOutDay(
  { moduleRecords, ...day }: ActivitiesByPeriod,
  lineHeight: number,
  timeFormat: string,
): DayLayout {
  const places = Object.values(moduleRecords)
    .flat()
    .map((data) => ({ data, place: findPlace(data, day) }));
  const bars = places.flatMap(({ data, place }) =>
    typeof place === 'object' ? [createBar(data, place, lineHeight, timeFormat)] : [],
  );
  return {
    dayActivities: placeSideBySide(bars),
    allDayActivities: places
      .filter(({ place }) => place === 'all day')
      .map(({ data }) => ({ data, participants: describeParticipants(data) })),
  };
}

interface Span {
  top: number;
  bottom: number;
  start: Dayjs;
  end: Dayjs;
}

function findPlace(activity: CalendarActivity, { startDate, endDate }: Period): Span | 'all day' | undefined {
  const start = calendar.getActivityStart(activity);
  if (!start) return undefined;
  const named = calendar.getActivityEnd(activity);
  // Some records end before they start.
  const end = named?.isAfter(start) ? named : start;
  const isOver = start.isBefore(startDate) && !end.isAfter(startDate);
  if (isOver || start.isAfter(endDate)) return undefined;
  const isFromBefore = !start.isAfter(startDate);
  if (isFromBefore && !end.add(1, 'minute').isBefore(endDate)) return 'all day';
  return {
    // The day starts later than midnight if the clocks change then.
    top: getPosition(isFromBefore ? startDate : start),
    bottom: findBottom(end, endDate),
    start,
    end,
  };
}

/** Only what goes on the next day reaches below the line of midnight. */
function findBottom(end: Dayjs, endDate: Dayjs): number {
  if (end.isBefore(endDate)) return getPosition(end);
  const isOverAtMidnight = end.diff(endDate) <= 1;
  return (isOverAtMidnight ? HOURS - 1 : HOURS) * HOUR_HEIGHT;
}

function createBar(data: CalendarActivity, span: Span, lineHeight: number, timeFormat: string): ActivityBar {
  const { top } = span;
  const height = span.bottom - top;
  const isTinyHeight = height < 2 * lineHeight;
  const times = uniq([span.start, span.end].map((time) => time.format(timeFormat))).join(' – ');
  const participants = describeParticipants(data);
  const place = { top, height: Math.max(height, lineHeight), width: 100, left: 0 };
  return { ...place, data, participants, isTinyHeight, times };
}

/**
 * Arranges overlapping bars in columns. All bars of an overlapping group get the same width, so that they never cover
 * each other.
 */
export function placeSideBySide<Bar extends Place>(bars: Bar[]): Bar[] {
  const sorted = orderBy(bars, ['top', 'height'], ['asc', 'desc']);
  const groups: Bar[][] = [];
  let end = Number.NEGATIVE_INFINITY;
  for (const bar of sorted) {
    if (bar.top >= end) groups.push([]);
    groups.at(-1)?.push(bar);
    end = Math.max(end, getBottom(bar));
  }
  return groups.flatMap((group) => placeGroup(group));
}

function placeGroup<Bar extends Place>(bars: Bar[]): Bar[] {
  /** The end of the last bar in each column. */
  const columns: number[] = [];
  const indexes = bars.map((bar) => {
    const free = columns.findIndex((end) => end <= bar.top);
    const index = free < 0 ? columns.length : free;
    columns[index] = getBottom(bar);
    return index;
  });
  const width = Math.floor(100 / columns.length);
  return bars.map((bar, index) => ({ ...bar, width, left: (indexes[index] ?? 0) * width }));
}

function getBottom({ top, height }: Place): number {
  return top + height;
}
