import { expect, it } from 'vitest';
import { getClosingPeriod } from './closing-period';

it.each([
  ['2026-02-15', 'current', '2026-01-01', '2026-03-31'],
  ['2026-02-15', '3', '2026-04-01', '2026-06-30'],
  ['2026-02-15', 'year', '2026-01-01', '2026-12-31'],
  ['2026-11-15', 'next', '2027-01-01', '2027-03-31'],
])('on %s, the period "%s" lasts from %s to %s', (today, duration, begin, end) => {
  expect(getClosingPeriod(duration, new Date(`${today}T12:00`))).toEqual({ begin, end });
});
