import { app } from '../../framework/app';
import { formatDate } from '../../framework/format/date-formats';

const DAY = /^(\d{4})-(\d\d)-(\d\d)$/;

export function getDateFormat(): string {
  return String(app.user.getPreference('datepref') || 'Y-m-d');
}

export function getTimeFormat(): string {
  return String(app.user.getPreference('timepref') || 'H:i');
}

/**
 * Reads a date from the server. A day without a time starts at local midnight, so it is the same in every time zone.
 */
export function readDate(value: unknown): Date | undefined {
  if (!value) return undefined;
  const text = String(value);
  const [year, month, day] = DAY.exec(text)?.slice(1).map(Number) ?? [];
  const date = year ? new Date(year, Number(month) - 1, day) : new Date(text);
  return Number.isNaN(date.getTime()) ? undefined : date;
}

/** Formats a day as records and native inputs expect it. */
export function toDay(date: Date): string {
  return formatDate(date, 'Y-m-d');
}

/** Writes a date in the form that fields of a type store: as a day, or with its time. */
export function toStoredDate(date: Date, type?: string): string {
  return type === 'date' ? toDay(date) : date.toISOString();
}

/** Formats a day in the user's format. What isn't a date is empty: some databases store no date as "0000-00-00". */
export function formatDay(value: unknown): string {
  const date = readDate(value);
  return date ? formatDate(date, getDateFormat()) : '';
}

/** Formats a day and a time in the user's formats. */
export function formatMoment(value: unknown): string {
  const date = readDate(value);
  return date ? formatDate(date, `${getDateFormat()} ${getTimeFormat()}`) : '';
}
