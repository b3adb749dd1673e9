/*
 * Checks the first and last day that the day, week and month loaders return, using a provider that
 * was never initialized and so has no server to ask.
 */
import { expect, test } from 'vitest';
import { app } from '../../../framework/app';
import { startApp } from '../../../test-app';
import { CalendarDataProvider } from './calendar-data-provider';

// 11 March 2026 is a Wednesday, so two weeks starting on Sunday run from 8 to 21 March.
test.each([
  ['loadActivitiesByDay', undefined, '2026-03-11', '2026-03-11'],
  ['loadActivitiesByDay', 3, '2026-03-11', '2026-03-13'],
  ['loadActivitiesByWeek', 2, '2026-03-08', '2026-03-21'],
  ['loadActivitiesByMonth', 2, '2026-03-01', '2026-04-30'],
] as const)('%s with the count %s loads %s to %s', async (load, count, first, last) => {
  startApp();
  Object.assign(app, { network: { type: 'none' } });
  const { startDate, endDate } = await new CalendarDataProvider()[load]('2026-03-11', { count });
  expect([startDate, endDate].map((date) => date.format('YYYY-MM-DD'))).toEqual([first, last]);
});
