/*
 * Compares parsed texts with a clock that stands still on the last day of March, so that steps by
 * month also show how a day missing from the target month is handled: "+1 month" ends on 30 April.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { phpStrToTime } from './php-str-to-time';

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2024-03-31T10:20:30') }));
afterEach(() => void vi.useRealTimers());

test.each([
  ['now', '2024-03-31T10:20:30'],
  ['-7 DAY', '2024-03-24T10:20:30'],
  ['2 weeks ago', '2024-03-17T10:20:30'],
  ['+1 month', '2024-04-30T10:20:30'],
  ['yesterday noon', '2024-03-30T12:00:00'],
  ['first day of this month', '2024-03-01T00:00:00'],
  ['last day of next month', '2024-04-30T23:59:59'],
  ['2020-02-29', '2020-02-29T00:00:00Z'],
  ['2020-02-29T05:00:00+01:00', '2020-02-29T04:00:00Z'],
])('%s is %s', (text, expected) => {
  // `Date.parse` returns milliseconds, but the parser returns whole seconds.
  expect(phpStrToTime(text)).toBe(Date.parse(expected) / 1000);
});

test.each(['', 'soon', '5 moons', 'tomorrow or so'])('"%s" is not a date', (text) => {
  expect(phpStrToTime(text)).toBe(false);
});
