import type { Attributes } from '../../framework/records/model';

/** The duration of a call or meeting. */
export interface Duration {
  hours: number;
  minutes: number;
}

const MINUTE = 60 * 1000;
const HALF_HOUR = 30;

/** The default is half an hour. */
export const DEFAULT_DURATION: Duration = { hours: 0, minutes: HALF_HOUR };

/** Rounds up to the next full or half hour. Such a time stays unchanged. */
export function roundUpStart(start: Date): Date {
  const rounded = new Date(start);
  rounded.setMinutes(Math.ceil(start.getMinutes() / HALF_HOUR) * HALF_HOUR, 0, 0);
  return rounded;
}

/** Calculates the end from the start and the duration. Both times are in the records' format. */
export function getEnd(start: unknown, { hours, minutes }: Duration): string | undefined {
  const begin = Date.parse(String(start));
  return Number.isNaN(begin) ? undefined : new Date(begin + (hours * 60 + minutes) * MINUTE).toISOString();
}

/** The time between start and end. */
export function getDuration(start: unknown, end: unknown): Duration | undefined {
  const total = Math.floor((Date.parse(String(end)) - Date.parse(String(start))) / MINUTE);
  return Number.isNaN(total) ? undefined : { hours: Math.floor(total / 60), minutes: total % 60 };
}

/** The duration of a new event for which some values have been chosen. */
export function getChosenDuration({
  date_start,
  date_end,
  duration_hours = DEFAULT_DURATION.hours,
  duration_minutes = DEFAULT_DURATION.minutes,
}: Attributes): Duration {
  const duration = { hours: Number(duration_hours), minutes: Number(duration_minutes) };
  return getDuration(date_start, date_end) ?? duration;
}
