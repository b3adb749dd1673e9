import { app } from '../../framework/app';
import { formatDate } from '../../framework/format/date-formats';

const DAY = /^(\d{4})-(\d\d)-(\d\d)$/;

export function getDateFormat(): string {
  return String(app.user.getPreference('datepref') || 'Y-m-d');
}

export function getTimeFormat(): string {
  return String(app.user.getPreference('timepref') || 'H:i');
}

/** A moment from the server, or the start of a day: a day is the same one in every time zone. */
export function readDate(value: unknown): Date | undefined {
  if (!value) return undefined;
  const text = String(value);
  const [year, month, day] = DAY.exec(text)?.slice(1).map(Number) ?? [];
  const date = year ? new Date(year, Number(month) - 1, day) : new Date(text);
  return Number.isNaN(date.getTime()) ? undefined : date;
}

/** The day as records and the phone's inputs have it. */
export function toDay(date: Date): string {
  return formatDate(date, 'Y-m-d');
}

/** The day in the user's format. What is no date stays as it is. */
export function formatDay(value: unknown): string {
  const date = readDate(value);
  return date ? formatDate(date, getDateFormat()) : String(value ?? '');
}

/** The day and the time in the user's formats. */
export function formatMoment(value: unknown): string {
  const date = readDate(value);
  return date ? formatDate(date, `${getDateFormat()} ${getTimeFormat()}`) : String(value ?? '');
}

/** When something happened, as short as it can be said: the time today, the day before that. */
export function formatRecent(value: unknown, now = new Date()): string {
  const date = readDate(value);
  const isToday = date?.toDateString() === now.toDateString();
  return date && isToday ? formatDate(date, getTimeFormat()) : formatDay(value);
}
