const HOUR = 60 * 60 * 1000;
const MINUTE = 60 * 1000;

/** Returns the name of the device's time zone, such as "Europe/London". It changes when the user travels. */
export function getTimeZone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone;
}

/** The date's local year, day and time interpreted as UTC, in milliseconds. */
export function toUTC<Value>(date: Value): Value | number {
  return date instanceof Date ? date.getTime() - date.getTimezoneOffset() * MINUTE : date;
}

export function UTCtoLocalTime<Value>(date: Value): Value | Date {
  return date instanceof Date ? new Date(Number(toUTC(date))) : date;
}

/** Shifts the date by the UTC offset of a time zone. */
export function UTCtoTimezone<Value>(date: Value, offsetHours?: number | null): Value | Date {
  if (!(date instanceof Date) || offsetHours == null) return date;
  return new Date(date.getTime() + offsetHours * HOUR);
}

/** Rounds the time up to the next quarter of an hour. Changes the date itself. */
export function roundTime(date: Date): Date {
  date.setMinutes(date.getMinutes() > 45 ? 60 : Math.ceil(date.getMinutes() / 15) * 15);
  return date;
}
