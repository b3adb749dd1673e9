/*
 * Checks that dates are read and written in UTC, so that the device's time zone doesn't change the
 * result. The table runs once per zone, with `TZ` stubbed inside each case and restored after it.
 * The other tests cover localized names, the choice of a format and numeric labels.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { dateFormat, getDateFormatUTC, parseDatetime, parseLabel } from './dates';

/**
 * `buildLocality` fills in the other members. `yMMMd` stands for `%x`, which takes its pattern
 * from `date`.
 */
const GERMAN = {
  shortMonths: ['Jan', 'Feb', 'Mär', 'Apr', 'Mai', 'Jun', 'Jul', 'Aug', 'Sep', 'Okt', 'Nov', 'Dez'],
  date: '%-d. %b %Y',
} as Parameters<typeof dateFormat>[2];

afterEach(() => {
  vi.unstubAllEnvs();
});

describe.each(['America/Los_Angeles', 'Pacific/Auckland'])('in the time zone %s', (zone) => {
  // Clocks change in Los Angeles on March 11, 2018, and in Auckland on April 1.
  it.each<[value: unknown, format: string | undefined, expected: unknown]>([
    ['2018-03-05T00:00:00Z', 'yMMMd', 'Mar 5, 2018'],
    ['2018-03-05', 'yMMMd', 'Mar 5, 2018'],
    ['2018-03-11 02:30', '%x, %H:%M', 'Mar 11, 2018, 02:30'],
    ['2018-03-11T02:30:00', '%x, %H:%M', 'Mar 11, 2018, 02:30'],
    ['2018-04-01 02:30:00', '%x, %H:%M', 'Apr 1, 2018, 02:30'],
    ['March 11, 2018 02:30', '%x, %H:%M', 'Mar 11, 2018, 02:30'],
    [2017, '%x', 'Jan 1, 2017'],
    [3_600_000, '%x, %H:%M', 'Jan 1, 1970, 01:00'],
    ['2018-06-01', undefined, '2018'],
    ['2018-06-01', 'whatever fits', 'June 2018'],
    ['soon', 'yMMMd', 'soon'],
  ])('writes %s as %s', (value, format, expected) => {
    // The zones lie on both sides of UTC, so local parts would show: midnight UTC on March 5 is
    // still March 4 in Los Angeles.
    vi.stubEnv('TZ', zone);
    expect(dateFormat(value, format)).toBe(expected);
  });
});

it("formats dates in the user's language", () => {
  expect(dateFormat('2018-03-05', 'yMMMd', GERMAN)).toBe('5. Mär 2018');
});

it('uses the coarsest format that shows all dates', () => {
  const read = (...texts: string[]) => texts.map((text) => new Date(`${text}T00:00Z`));
  // Without dates, no part is present, and only the last format applies.
  expect(getDateFormatUTC([])).toBe('%Y');
  expect(getDateFormatUTC(read('2018-01-01', '2018-06-01'))).toBe('%B %Y');
  expect(getDateFormatUTC(read('2018-01-01', '2018-06-15'))).toBe('%x');
});

it('reads the number of a group as milliseconds, and other numbers of four digits as years', () => {
  expect(parseLabel(2017)).toEqual(new Date(2017));
  expect(parseDatetime(2017)).toEqual(new Date('2017-01-01T00:00Z'));
});
