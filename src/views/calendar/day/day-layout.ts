import dayjs, { type Dayjs } from 'dayjs';
import { orderBy } from 'lodash-es';
import { calendar } from '../../../app/utils/calendar';
import { describeParticipants, type Participant } from '../../list/item-data/agenda-activities';
import type { ActivitiesByPeriod, CalendarActivity, Period } from '../data/calendar-activity';

/** Height of an hour, in pixels. */
export const HOUR_HEIGHT = 48;
/** The line of the next midnight has room below it. */
export const HOURS = 25;

/** Where something stands on the timeline. */
interface Place {
  /** Pixels from midnight. */
  top: number;
  height: number;
  /** Percent of the timeline's width. */
  width: number;
  left: number;
}

/** An activity on the timeline. */
export interface ActivityBar extends Place {
  /** There is no room for two lines of text. */
  isTinyHeight: boolean;
  data: CalendarActivity;
  participants: Participant[];
}

export interface DayLayout {
  dayActivities: ActivityBar[];
  allDayActivities: Pick<ActivityBar, 'data' | 'participants'>[];
}

/** Where a time of day stands. */
export function getPosition(time: Dayjs): number {
  return time.hour() * HOUR_HEIGHT + (time.minute() / 60) * HOUR_HEIGHT;
}

/** Places what takes place on a day. A line of text is as high as the font of the page. */
export function layOutDay({ moduleRecords, ...day }: ActivitiesByPeriod, lineHeight: number): DayLayout {
  const places = Object.values(moduleRecords)
    .flat()
    .map((data) => ({ data, place: findPlace(data, day) }));
  const bars = places.flatMap(({ data, place }) =>
    typeof place === 'object' ? [createBar(data, place, lineHeight)] : [],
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
}

function findPlace(activity: CalendarActivity, { startDate, endDate }: Period): Span | 'all day' | undefined {
  const start = calendar.getActivityStart(activity);
  if (!start) return undefined;
  const named = dayjs(activity.date_end || null);
  // Some records end before they start, or at no time.
  const end = named.isAfter(start) ? named : start;
  const isOver = start.isBefore(startDate) && !end.isAfter(startDate);
  if (isOver || start.isAfter(endDate)) return undefined;
  const isFromBefore = !start.isAfter(startDate);
  const isToTheEnd = !end.isBefore(endDate);
  if (isFromBefore && !end.add(1, 'minute').isBefore(endDate)) return 'all day';
  return {
    top: isFromBefore ? 0 : getPosition(start),
    bottom: isToTheEnd ? HOURS * HOUR_HEIGHT : getPosition(end),
  };
}

function createBar(data: CalendarActivity, { top, bottom }: Span, lineHeight: number): ActivityBar {
  const height = bottom - top;
  const isTinyHeight = height < 2 * lineHeight;
  const participants = describeParticipants(data);
  return { data, participants, top, height: Math.max(height, lineHeight), isTinyHeight, width: 100, left: 0 };
}

/**
 * Gives bars that overlap columns beside each other. All that are joined by overlaps have the same width, so that none
 * covers another.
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
  /** Where the last bar of each column ends. */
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
