import { formatDate } from '../../framework/format/date-formats';
import { readDate, toDay } from '../date/date-text';

/** A moment as the phone's two inputs have it, in local time; both texts are empty when there is none. */
export interface DayAndTime {
  date: string;
  time: string;
}

export function toDayAndTime(value: unknown): DayAndTime {
  const moment = readDate(value);
  return moment ? { date: toDay(moment), time: toTime(moment) } : { date: '', time: '' };
}

/**
 * Fills in what the user has left out: the first choice of a day takes the present time, and the other way round.
 * Emptying one of the two empties both.
 */
export function completeDayAndTime(entered: DayAndTime, before: DayAndTime, now = new Date()): DayAndTime {
  const { date, time } = entered;
  const isEmptied = (before.date && !date) || (before.time && !time);
  if (isEmptied || !(date || time)) return { date: '', time: '' };
  return { date: date || toDay(now), time: time || toTime(now) };
}

/** The moment as records have it. */
export function toMoment({ date, time }: DayAndTime): string {
  return date && time ? new Date(`${date}T${time}`).toISOString() : '';
}

function toTime(date: Date): string {
  return formatDate(date, 'H:i');
}
