import dayjs, { type Dayjs } from 'dayjs';
import { range } from 'lodash-es';
import { calendar } from '../../../app/utils/calendar';
import { calendarConstants } from '../../../app/utils/calendar-constants';
import { getStartOfWeek } from '../data/date-range';
import type { Direction, SnapItem } from './snap-scroller-view';

const { WEEK_LENGTH } = calendarConstants;
const STEPS: Record<Direction, number> = { back: -1, current: 0, forward: 1 };

/** A day of the date picker. Its id is its first millisecond. */
export interface DayItem extends SnapItem {
  /** For screen readers. */
  title: string;
  /** The column in which the first week of a month starts, counted from 1. */
  column?: number;
}

function toItem(day: Dayjs): DayItem {
  const title = calendar.writeDay(day, 'dddd, D MMMM YYYY', { year: 'numeric' });
  return { id: day.valueOf(), label: day.format('D'), title };
}

/** The week of a day, or the previous or next one. */
export function getWeek(id: number, direction: Direction, weekStart: number): DayItem[] {
  const start = calendar.addDays(getStartOfWeek(id, weekStart), STEPS[direction] * WEEK_LENGTH);
  return range(WEEK_LENGTH).map((count) => toItem(calendar.addDays(start, count)));
}

/** The month of a day, or the previous or next one. */
export function getMonth(id: number, direction: Direction, weekStart: number): DayItem[] {
  const start = dayjs(id).startOf('month').add(STEPS[direction], 'month').startOf('month');
  const column = ((start.day() - weekStart + WEEK_LENGTH) % WEEK_LENGTH) + 1;
  const days = range(start.daysInMonth()).map((count) => toItem(calendar.addDays(start, count)));
  return days.map((day, index) => (index ? day : { ...day, column }));
}

/** The month that an interval belongs to. If it spans two, the one with more days. */
export function getActiveDay(first: number, last: number): number {
  const isSplit = !dayjs(first).isSame(last, 'month');
  return isSplit && dayjs(last).date() > WEEK_LENGTH / 2 ? last : first;
}
