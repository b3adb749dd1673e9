const HOUR = 60 * 60 * 1000;
const MINUTE = 60 * 1000;

/** The date's local year, day and time read as if they were UTC, in milliseconds. */
export function toUTC<Value>(date: Value): Value | number {
  return date instanceof Date ? date.getTime() - date.getTimezoneOffset() * MINUTE : date;
}

export function UTCtoLocalTime<Value>(date: Value): Value | Date {
  return date instanceof Date ? new Date(Number(toUTC(date))) : date;
}

/** The date moved by the hours that a time zone lies from UTC. */
export function UTCtoTimezone<Value>(date: Value, offsetHours?: number | null): Value | Date {
  if (!(date instanceof Date) || offsetHours == null) return date;
  return new Date(date.getTime() + offsetHours * HOUR);
}

/** Rounds the time up to the quarter of an hour, in the date itself. */
export function roundTime(date: Date): Date {
  date.setMinutes(date.getMinutes() > 45 ? 60 : Math.ceil(date.getMinutes() / 15) * 15);
  return date;
}
