/*
 * Splits an expression at "&" into a wish and a time. The wish moves the base date, by a count of
 * units or by a keyword's function, and then the time replaces its hour and minute. Dayjs objects
 * are immutable, so each step returns a new date.
 */
import dayjs, { type Dayjs, type ManipulateType } from 'dayjs';

const UNITS: Record<string, ManipulateType> = {
  day: 'day',
  days: 'day',
  week: 'week',
  weeks: 'week',
  month: 'month',
  months: 'month',
  year: 'year',
  years: 'year',
};

const KEYWORDS: Record<string, (base: Dayjs) => Dayjs> = {
  'next monday': (base) => toNextWeekday(base, 1),
  'next friday': (base) => toNextWeekday(base, 5),
  'first of next month': toNextMonth,
  'first day of next month': toNextMonth,
};

/**
 * The date for a field's default value: "now", "+2 weeks", "next monday", each with an optional time, as in "+1
 * day&06:00pm". Returns nothing for unknown text; an empty string is returned unchanged.
 */
export function parseDisplayDefault(expression: string, baseDate?: Date): Date | string | undefined {
  if (!expression) return expression;
  const [wish = '', time = ''] = expression.split('&');
  const date = move(dayjs(baseDate), wish.trim());
  return date && setTime(date, time.trim()).toDate();
}

function move(base: Dayjs, wish: string): Dayjs | undefined {
  if (wish.startsWith('now')) return dayjs();
  const [count, unit = ''] = wish.split(' ');
  const step = UNITS[unit];
  // "+2 weeks" has a known unit and a whole count, so it adds 2 weeks. "next monday" has no known
  // unit and falls through to the keywords.
  return step && Number.isInteger(Number(count)) ? base.add(Number(count), step) : KEYWORDS[wish]?.(base);
}

function toNextWeekday(base: Dayjs, weekday: number): Dayjs {
  // From Wednesday (3) to Monday (1) it is (1 - 3 + 7) % 7 = 5 days. On a Monday the remainder is
  // 0 and becomes 7, so the result is never the base day itself.
  return base.add((weekday - base.day() + 7) % 7 || 7, 'day');
}

function toNextMonth(base: Dayjs): Dayjs {
  return base.date(1).add(1, 'month');
}

function setTime(date: Dayjs, time: string): Dayjs {
  const [, hourText, minutes, halfOfDay] = time.match(/^(\d{1,2}).(\d{2}).?(am|pm)?$/i) ?? [];
  // Without a readable time, the date keeps the hour and minute it has.
  if (!hourText) return date;
  const hours = Number(hourText) === 12 ? 0 : Number(hourText);
  const isAfternoon = halfOfDay?.toLowerCase() === 'pm' && hours < 12;
  return date.hour(isAfternoon ? hours + 12 : hours).minute(Number(minutes));
}
