/*
 * Reads, shifts and compares dates for formulas. Most functions read their argument with
 * `parseDate` or `readDate`, and return a text or a number. What happens to an unreadable date
 * depends on the function: those that use `demand` throw, `addDays` and `hoursUntil` return an
 * empty text, and the comparisons yield 'false'.
 */
import dayjs from 'dayjs';
import { formatDate } from '../../framework/format/date-formats.ts';
import { parseDate as parseAnyDate } from '../../framework/format/date-parsing.ts';
import { parseDate } from '../dates.ts';
import type { FunctionTable } from '../function-call.ts';
import { ExpressionError, toBoolean, type Value } from '../values.ts';

const DAY = 24;
const HOUR_IN_MS = 3_600_000;

export const dateFunctions: FunctionTable = {
  date: { type: 'date', takes: ['string'], compute: ([text]) => demand(parseDate(text), 'date') },
  time: {
    type: 'time',
    takes: ['string'],
    // With the `T`, '2024-05-01 10:30' is an ISO date and time in local time. The result is in
    // milliseconds.
    compute: ([text]) => demand(new Date(String(text).replace(' ', 'T')), 'time').getTime(),
  },
  now: { type: 'date', count: 0, compute: () => formatDate(new Date(), 'Y-m-d H:i:00') },
  today: { type: 'date', count: 0, compute: () => formatDate(new Date(), 'Y-m-d') },
  addDays: {
    type: 'date',
    takes: ['date', 'number'],
    // A fraction of a day is dropped toward zero: 1.9 adds one day, and -1.9 takes one away.
    compute: ([value, days]) => {
      const date = value ? parseDate(value) : false;
      return date
        ? formatDate(
            dayjs(date)
              .add(Math.trunc(Number(days)), 'day')
              .toDate(),
            'Y-m-d',
          )
        : '';
    },
  },
  daysUntil: {
    type: 'number',
    takes: ['date'],
    compute: ([value]) => countDays(demand(parseDate(value), 'date')),
  },
  hoursUntil: { type: 'number', takes: ['date'], compute: ([value]) => countHours(value) },
  dayofweek: {
    type: 'number',
    takes: ['date'],
    compute: ([value]) => (value === '' ? '' : readDate(value).format('d')),
  },
  monthofyear: { type: 'number', takes: ['date'], compute: ([value]) => readDate(value).month() + 1 },
  hourOfDay: { type: 'time', count: 1, compute: ([value]) => readDate(value).hour() },
  timestamp: {
    type: 'date',
    count: 1,
    compute: ([value]) => Math.round(demand(parseAnyDate(value), 'date').getTime() / 1000),
  },
  isBefore: { type: 'boolean', takes: ['date', 'date'], compute: ([a, b]) => isInOrder(a, b) },
  isAfter: { type: 'boolean', takes: ['date', 'date'], compute: ([a, b]) => isInOrder(b, a) },
};

/**
 * Covers both signs of failure: `false` from a parser, and the invalid date that `new Date`
 * returns.
 */
function demand(date: Date | false, kind: 'date' | 'time'): Date {
  if (date && !Number.isNaN(date.getTime())) return date;
  throw new ExpressionError(`Incorrect ${kind} format`);
}

function readDate(value: Value) {
  // dayjs would read `undefined` as the current time, but an empty text gives an invalid date.
  return dayjs(Array.isArray(value) || value === undefined ? '' : value);
}

function isInOrder(first: Value, second: Value): 'true' | 'false' {
  const [earlier, later] = [parseDate(first), parseDate(second)];
  return toBoolean(earlier && later && earlier < later);
}

/** Counts whole calendar days. A day with a clock change counts like any other. */
function countDays(date: Date): number {
  // If the clocks go forward in between, two midnights can be 47 hours apart, and 47 / 24 rounds
  // to 2 days.
  const hours = dayjs(date).startOf('day').diff(dayjs().startOf('day'), 'hour');
  // Adding 0 turns -0 into 0.
  return Math.round(hours / DAY) + 0;
}

/** Counts from the start of today if the date has no time. */
function countHours(value: Value): Value {
  const date = parseDate(value);
  if (!date) return '';
  if (typeof value === 'string' && !/[ T]/.test(value)) return countDays(date) * DAY;
  // Truncates toward zero: 90 minutes ahead gives 1, and 30 minutes ago gives 0.
  return Math.trunc((date.getTime() - Date.now()) / HOUR_IN_MS) + 0;
}
