/*
 * Checks how dates in formulas are recognized and read, and then the date functions themselves
 * with a fixed clock in two time zones.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { guessFormat, parseDate } from './dates';
import { evaluateFormula } from './index';

beforeEach(() => {
  // Fakes only the date, so real timers keep running.
  vi.useFakeTimers({ toFake: ['Date'] });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test.each([
  ['2023-01-05', 'Y-m-d'],
  ['01/05/2023', 'm/d/Y'],
  ['05.01.2023', 'm.d.Y'],
  ['2023-01-05 10:30', 'Y-m-d H:i'],
  ['2023-01-05T10:30:00', 'Y-m-dTH:i'],
  ['01/05/2023 10:30pm', 'm/d/Y h:iA'],
  ['01/05/2023 10:30 pm', 'm/d/Y h:i a'],
  ['2023', false],
  ['01/2023', false],
])('detects the format of "%s" as %s', (text, format) => {
  expect(guessFormat(text)).toBe(format);
});

// Months count from 0 here. 12:15am is hour 0, the seconds and the offset "+02:00" are ignored,
// and 31 February 2023 rolls over to 3 March.
test.each([
  ['01/05/2023 10:30pm', [2023, 0, 5, 22, 30]],
  ['01/05/2023 12:15am', [2023, 0, 5, 0, 15]],
  ['01/05/2023 12:15 pm', [2023, 0, 5, 12, 15]],
  ['2023-01-05T10:30:45+02:00', [2023, 0, 5, 10, 30]],
  ['02/29/2024', [2024, 1, 29]],
  ['02/31/2023', [2023, 2, 3]],
] as const)('"%s" is read', (text, [year, month, ...rest]) => {
  expect(parseDate(text)).toEqual(new Date(year, month, ...rest));
});

test('rejects text that is not a date', () => {
  // The arrow function keeps `map` from passing the index as the format.
  expect(['13/05/2023', '2023-05-00', 'soon', undefined].map((text) => parseDate(text))).toEqual(
    Array(4).fill(false),
  );
});

describe.each(['America/Los_Angeles', 'Asia/Tokyo'])('in %s', (zone) => {
  beforeEach(() => {
    vi.stubEnv('TZ', zone);
    // These are local parts, so the zone must be set first for the clock to show 13:45:27 in both.
    vi.setSystemTime(new Date(2024, 4, 1, 13, 45, 27));
  });

  // A date without a time isn't measured from the current time: tomorrow is 24 hours away,
  // although midnight is about 10 hours off. Fractions are dropped: -31.9 goes back 31 days, and
  // 15:50 is 2 hours away.
  test.each([
    ['now()', '2024-05-01 13:45:00'],
    ['today()', '2024-05-01'],
    ['addDays("2024-01-31", 1)', '2024-02-01'],
    ['addDays("01/31/2024", -31.9)', '2023-12-31'],
    ['addDays("", 3)', ''],
    ['addDays("2024-13-01", 3)', ''],
    ['daysUntil("2024-05-01")', 0],
    ['daysUntil(addDays(today(), 1))', 1],
    ['daysUntil("2024-04-30 23:00")', -1],
    ['hoursUntil("2024-05-02")', 24],
    ['hoursUntil("2024-05-01 15:50")', 2],
    ['hoursUntil("2024-13-01")', ''],
    ['monthofyear("2024-05-01")', 5],
    ['dayofweek("2024-05-05")', '0'],
    ['hourOfDay(now())', 13],
    ['isBefore(today(), "2024-05-02")', 'true'],
    ['isBefore("05/02/2024", today())', 'false'],
    ['isAfter("2024-02-01", "2024-01-01")', 'true'],
    ['isAfter("", "2024-01-01")', 'false'],
    ['subtract(timestamp("2024-05-01 00:01"), timestamp("2024-05-01 00:00"))', '60.000000'],
  ])('%s yields %j', (formula, expected) => {
    expect(evaluateFormula(formula)).toBe(expected);
  });
});
