import { formatDate } from '../../framework/format/date-formats';
import { readDate, toDay } from '../date/date-text';

/** The values of the phone's two inputs, in local time. Both are empty if there is no date. */
export interface DayAndTime {
  date: string;
  time: string;
}

export function toDayAndTime(value: unknown): DayAndTime {
  const moment = readDate(value);
  return moment ? { date: toDay(moment), time: toTime(moment) } : { date: '', time: '' };
}

/**
 * Fills in what the user left out: a date gets the current time, and a time gets the current date. Clearing one of the
 * two clears both.
 */
export function completeDayAndTime(entered: DayAndTime, before: DayAndTime, now = new Date()): DayAndTime {
  const { date, time } = entered;
  const isEmptied = (before.date && !date) || (before.time && !time);
  if (isEmptied || !(date || time)) return { date: '', time: '' };
  return { date: date || toDay(now), time: time || toTime(now) };
}

/** Formats a date and time as records store it. */
export function toMoment({ date, time }: DayAndTime): string {
  return date && time ? new Date(`${date}T${time}`).toISOString() : '';
}

function toTime(date: Date): string {
  return formatDate(date, 'H:i');
}
