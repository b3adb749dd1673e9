import { app } from '../../framework/app';

/** The first and last day of a period, and its kind. A single day has neither. */
export type Period = [day: string] | [start: string, end: string, kind: string];

const DAY = 24 * 60 * 60 * 1000;

/** Calculates days in UTC, so that time zones and clock changes don't shift them. */
const toDay = (year: number, month: number, day: number) =>
  new Date(Date.UTC(year, month, day)).toISOString().slice(0, 10);

const months = (year: number, month: number, count: number, day = 1): [string, string] => [
  toDay(year, month, day),
  toDay(year, month + count, day - 1),
];

/** Returns part of a fiscal year. The server writes its days without leading zeros. */
function fiscalMonths(year: number, month: number, count: number, start = ''): [string, string] {
  const [, first = 1, day = 1] = /^\d{4}-(\d\d?)-(\d\d?)/.exec(start) ?? [];
  const [from, to] = months(year, Number(first) - 1 + month, count, Number(day));
  return [from.replace(/-0/g, '-'), to.replace(/-0/g, '-')];
}

/** Parses the label of each kind of period ("Q2 2026", "March 2026", "12 2026") and returns its first and last day. */
const READERS: Record<string, (label: string, start?: string) => [start: string, end: string] | undefined> = {
  year: (label) => onYear(label, (year) => months(year, 0, 12)),
  fiscalYear: (label, start) => onYear(label, (year) => fiscalMonths(year, 0, 12, start)),
  quarter: (label) => onNumber(label, (quarter, year) => months(year, 3 * (quarter - 1), 3)),
  fiscalQuarter: (label, start) =>
    onNumber(label, (quarter, year) => fiscalMonths(year, 3 * (quarter - 1), 3, start)),
  week: (label) => onNumber(label, getWeek),
  month(label) {
    const [, name = '', year = ''] = /^(.+?) (\d{4})$/.exec(label.trim()) ?? [];
    const month = findMonth(name);
    return month < 0 ? undefined : months(Number(year), month, 1);
  },
};

/**
 * Returns the days that the label of a group covers, or nothing if the label can't be parsed. `fiscalStart` is the first
 * day of any fiscal year, by default that of a calendar year.
 */
export function getDateValues(label: string, kind: string, fiscalStart?: string): Period | undefined {
  if (kind === 'day') return /^\d{4}-\d\d-\d\d$/.test(label) ? [label] : undefined;
  const days = READERS[kind]?.(label, fiscalStart);
  return days && [...days, kind];
}

export const isPeriodKind = (kind = '') => kind === 'day' || kind in READERS;

function onYear<Result>(label: string, read: (year: number) => Result): Result | undefined {
  const [year] = /\d{4}/.exec(label) ?? [];
  return year ? read(Number(year)) : undefined;
}

function onNumber<Result>(label: string, read: (number: number, year: number) => Result): Result | undefined {
  const [, number, year] = /^\D*(\d{1,2})\D+(\d{4})$/.exec(label) ?? [];
  return year ? read(Number(number), Number(year)) : undefined;
}

/** The first week of a year is the one with its first Thursday. */
function getWeek(week: number, year: number): [string, string] {
  const fourth = Date.UTC(year, 0, 4);
  const monday = fourth - ((new Date(fourth).getUTCDay() + 6) % 7) * DAY + (week - 1) * 7 * DAY;
  return [monday, monday + 6 * DAY].map((time) => new Date(time).toISOString().slice(0, 10)) as [
    string,
    string,
  ];
}

/** Finds a month by its name in the user's language. */
function findMonth(name: string): number {
  const [language] = (app.lang.getLanguage() ?? 'en_us').split('_');
  const names = Array.from({ length: 12 }, (_, month) =>
    new Date(Date.UTC(2000, month)).toLocaleDateString([language ?? 'en', 'en'], {
      month: 'long',
      timeZone: 'UTC',
    }),
  );
  const listed = Object.values(app.lang.getAppListStrings('dom_cal_month_long')).filter(Boolean);
  return Math.max(names.indexOf(name), listed.indexOf(name));
}
