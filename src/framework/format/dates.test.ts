/*
 * Checks the date service through `app.date`, from parsing and default expressions to labels,
 * formats, durations and comparison. Each test gets a new service with a stubbed logger and with
 * labels that come back as their own keys. Tests that depend on the current time freeze the clock
 * first, and real timers return after each test. The library's locale is global, so the language
 * test has to switch back to English.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { app } from '../app';
import { createDateHelper } from './date-helper';

// The older operations log a warning through `app.logger` before they run, so they need the stub.
beforeEach(() => {
  Object.assign(app, {
    date: createDateHelper(),
    lang: { get: (key: string) => key },
    logger: { warn: vi.fn() },
  });
});
afterEach(() => vi.useRealTimers());

describe('parses dates', () => {
  // The text with a "T" has no space, so only a date format is guessed: the day is read from
  // "05T10:30:00" as 5 and the time is dropped.
  test.each([
    ['02/29/2024', 'm/d/Y', new Date(2024, 1, 29)],
    ['29.02.2024 9.30', 'd.m.Y H.i', new Date(2024, 1, 29, 9, 30)],
    ['02/28/2024 12:05am', 'm/d/Y h:ia', new Date(2024, 1, 28, 0, 5)],
    ['2024-02-29 10:30:15 PM', undefined, new Date(2024, 1, 29, 22, 30, 15)],
    ['2024-01-05T10:30:00', undefined, new Date(2024, 0, 5)],
    ['02/29/2023', 'm/d/Y', false],
    ['13/01/2023', 'm/d/Y', false],
    ['yesterday', undefined, false],
  ])('%s in the format %s', (text, format, date) => {
    expect(app.date.parse(text, format)).toEqual(date);
  });

  test('treats digits as milliseconds', () => {
    expect(app.date.parse('86400000')).toEqual(new Date(86400000));
  });
});

// Adding months or years stops at the end of a shorter month, and "next friday" from a Friday is a
// week later.
test.each([
  ['+1 month', '2024-01-31 08:00', '2024-02-29 08:00'],
  ['+1 year', '2024-02-29 08:00', '2025-02-28 08:00'],
  ['-2 weeks&06:30pm', '2024-03-01 08:00', '2024-02-16 18:30'],
  ['+1 day&12:00am', '2024-02-28 08:00', '2024-02-29 00:00'],
  ['+0 day', '2024-02-28 08:00', '2024-02-28 08:00'],
  ['next friday', '2024-03-01 08:00', '2024-03-08 08:00'],
  ['next monday', '2024-03-03 08:00', '2024-03-04 08:00'],
  ['first day of next month', '2024-01-31 08:00', '2024-02-01 08:00'],
  ['now&12:00pm', undefined, '2024-05-05 12:00'],
  ['some day', undefined, undefined],
])('the default "%s" from %s on is %s', (expression, base, expected) => {
  // Rows without a base date count from this frozen moment.
  vi.useFakeTimers({ now: new Date(2024, 4, 5, 9, 15) });
  const date = app.date.parseDisplayDefault(expression, base ? new Date(base) : undefined);
  expect(date).toEqual(expected && new Date(expected));
});

test.each([
  [-1, 'LBL_TIME_AGO_NOW', undefined],
  [-90, 'LBL_TIME_AGO_MINUTE', undefined],
  [3 * 3600 + 60, 'LBL_TIME_UNTIL_HOURS', 3],
  [-30 * 3600, 'LBL_TIME_AGO_DAY', undefined],
  [-50 * 3600, 'LBL_TIME_AGO_DAYS', 2],
  [Number.NaN, '', undefined],
])('%d seconds from now is labelled %s', (seconds, str, value) => {
  // With the clock at zero, the seconds times 1000 are both the timestamp and the distance from
  // now.
  vi.useFakeTimers({ now: 0 });
  expect(app.date.getRelativeTimeLabel(new Date(seconds * 1000))).toEqual({ str, value });
});

test('formats dates with the letters of a user format', () => {
  const date = new Date(2024, 1, 9, 0, 5, 7);
  // Midnight is 12 for `g` and `h` but 0 for `G`, and the backslashes keep "at" from being read as
  // letters of the format.
  expect(app.date.format(date, 'n/j/Y g:i:s A \\a\\t h, G')).toBe('2/9/2024 12:05:07 AM at 12, 0');
  expect(app.date.format('2024-02-09', 'Y')).toBe('');
  expect(app.date.convertFormat('g:i a, d.m.Y')).toBe('h:mm a, DD.MM.YYYY');
});

test('formats dates in the language of the user, but always the same way for the server', async () => {
  await app.date.locale('de_DE');
  expect(app.date.locale()).toBe('de');
  const day = app.date('2024-03-09');
  expect(day.format('MMMM')).toBe('März');
  expect(day.formatServer(true)).toBe('2024-03-09');
  await app.date.locale('en_us');
  // A date keeps the locale it was created with, so `day` would still say "März"; a new one is
  // made from it.
  expect(app.date(day.toDate()).format('MMMM')).toBe('March');
});

test('a range includes its ends by default', () => {
  const start = app.date('2024-02-29');
  expect(start.isBetween(start, '2024-03-01')).toBe(true);
  expect(start.isBetween(start, '2024-03-01', false)).toBe(false);
});

test('describes durations in days, hours and minutes', () => {
  const HOUR = 3600 * 1000;
  // 26 hours leave 2 after the whole day, and the 30 seconds don't fill a minute, so that part is
  // omitted.
  expect(app.date.duration(26 * HOUR + 30_000).format()).toBe('1 LBL_DURATION_DAY 2 LBL_DURATION_HOURS');
  expect(app.date.duration(31 * 24 * HOUR).format()).toBe('31 LBL_DURATION_DAYS');
  expect(app.date.duration(59_000).format()).toBe('');
});

test('throws when comparing an invalid date', () => {
  expect(app.date.compare('2024-02-29', '2024-03-01')).toBe(-1);
  expect(() => app.date.compare('2024-02-29', 'soon')).toThrow('Invalid date passed for comparison.');
});
