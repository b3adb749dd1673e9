import { type TimeLocaleObject, timeFormatLocale } from 'd3-time-format';
import { buildLocality, type LocalityChanges } from './locality';

/**
 * The parts of a date from the smallest to the largest, each with the format that shows it. The last one fits every
 * date.
 */
const FORMATS_BY_PART: [format: string, isPresent: (parts: DateParts) => boolean][] = [
  ['%x, %I:%M:%S.%L %p', ({ milliseconds }) => milliseconds > 0],
  ['%x, %I:%M:%S %p', ({ seconds }) => seconds > 0],
  ['%x, %I:%M %p', ({ minutes }) => minutes > 0],
  ['%x, %I %p', ({ hours }) => hours > 0],
  ['%x', ({ day }) => day > 1],
  ['%B %Y', ({ month }) => month > 0],
  ['%Y', () => true],
];

interface DateParts {
  milliseconds: number;
  seconds: number;
  minutes: number;
  hours: number;
  day: number;
  month: number;
}

const MINUTE = 60_000;

export function daysInMonth(month: number, year: number): number {
  return new Date(Date.UTC(year, month + 1, 0)).getUTCDate();
}

export const isValidDate = (value: unknown): value is Date =>
  value instanceof Date && !Number.isNaN(value.getTime());

/**
 * Parses a date: a four-digit year, milliseconds, or text. A time without a time zone counts as UTC, so that it reads
 * the same on every device. Returns other values unchanged.
 */
export function parseDatetime(value: unknown): unknown {
  const text = String(value);
  if (/^\d{4}$/.test(text)) return new Date(Date.UTC(Number(text), 0));
  const isWhole = typeof value === 'number' ? Number.isInteger(value) : /^(0|-?[1-9]\d*)$/.test(text);
  const date = isWhole ? new Date(Number(value)) : value instanceof Date ? value : parseText(text);
  return isValidDate(date) ? date : value;
}

/** Parses the label of a group as a date. Numbers are always milliseconds here, even with four digits. */
export function parseLabel(label: unknown): unknown {
  const date = typeof label === 'number' ? new Date(label) : parseDatetime(label);
  return isValidDate(date) ? date : label;
}

function parseText(text: string): Date {
  const [, day, time] = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?))?$/.exec(text.trim()) ?? [];
  if (day) return new Date(`${day}T${time ?? '00:00'}Z`);
  const hasZone = /Z$|GMT|UTC|\d[+-]\d\d:?\d\d$/.test(text);
  return new Date(hasZone ? text : `${text} GMT`);
}

/** Returns the coarsest format that shows all dates exactly, in the device's time zone. */
export function getDateFormat(dates: Date[], isShifted?: boolean): string {
  if (isShifted === true) {
    for (const date of dates) date.setTime(date.getTime() + date.getTimezoneOffset() * MINUTE);
  }
  return chooseFormat(dates, (date) => ({
    milliseconds: date.getMilliseconds(),
    seconds: date.getSeconds(),
    minutes: date.getMinutes(),
    hours: date.getHours(),
    day: date.getDate(),
    month: date.getMonth(),
  }));
}

/** Returns the coarsest format that shows all dates exactly in UTC. */
export function getDateFormatUTC(dates: Date[]): string {
  return chooseFormat(dates, (date) => ({
    milliseconds: date.getUTCMilliseconds(),
    seconds: date.getUTCSeconds(),
    minutes: date.getUTCMinutes(),
    hours: date.getUTCHours(),
    day: date.getUTCDate(),
    month: date.getUTCMonth(),
  }));
}

function chooseFormat(dates: Date[], read: (date: Date) => DateParts): string {
  const parts = dates.map(read);
  return FORMATS_BY_PART.find(([, isPresent]) => parts.some(isPresent))?.[0] ?? '%Y';
}

export function multiFormat(date: Date, isUTC?: boolean): string {
  return isUTC === false ? getDateFormat([date]) : getDateFormatUTC([date]);
}

/**
 * Formats a date in UTC, with a pattern or the name of one of the locality's formats. Returns other values unchanged.
 */
export function dateFormat(
  value: unknown,
  format?: string,
  locality?: LocalityChanges | TimeLocaleObject,
): unknown {
  const date = parseDatetime(value);
  if (!isValidDate(date)) return value;
  const isReady = locality !== undefined && 'utcFormat' in locality;
  const complete = buildLocality(isReady ? {} : locality);
  const named: unknown = !isReady && format && Reflect.get(complete, format);
  const pattern = format?.includes('%') ? format : typeof named === 'string' ? named : multiFormat(date);
  const locale = isReady ? locality : timeFormatLocale(complete);
  return locale.utcFormat(format ? pattern : '%Y')(date);
}
