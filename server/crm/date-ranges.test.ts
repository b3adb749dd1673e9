/*
 * Checks the first and last day of named ranges against one fixed moment.
 */
import { expect, it } from 'vitest';
import { dateRange } from './date-ranges.ts';

it.each([
  ['today', '2024-01-31', '2024-01-31'],
  ['last_7_days', '2024-01-25', '2024-01-31'],
  ['next_30_days', '2024-01-31', '2024-02-29'],
  ['last_month', '2023-12-01', '2023-12-31'],
  ['next_month', '2024-02-01', '2024-02-29'],
  ['tp_last_quarter', '2023-10-01', '2023-12-31'],
  ['next_year', '2025-01-01', '2025-12-31'],
])('the range %s goes from %s to %s', (name, first, last) => {
  // This is local time: west of Greenwich it's already February in UTC, yet today must stay
  // January 31.
  expect(dateRange(name, new Date('2024-01-31T23:30'))).toEqual([first, last]);
});
