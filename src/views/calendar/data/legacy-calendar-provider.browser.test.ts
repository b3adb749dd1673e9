/*
 * Creates five tasks on a test server and loads February 2031 through the calendar's provider. The
 * tasks lie before, in, across and after the month, so both ends of the date filter are tested.
 */
import { expect, test, vi } from 'vitest';
import { app } from '../../../framework/app';
import { create, startWithServer } from '../../edit/test-server-form';
import { CalendarDataProvider } from './calendar-data-provider';

test('an older server finds the tasks of a month that begin, go on or are due there', async () => {
  await startWithServer('olderCalendar');
  vi.spyOn(app.loginManager, 'getRestVersion').mockReturnValue('11_13');
  app.user.set({ id: 'user-max' });
  // 'March' starts on 2 March and is due later, so it fails at the end of the month. 'January' is
  // due on 5 January, which fails at the start.
  const tasks = [
    { name: 'into March', date_start: '2031-02-20T10:00:00Z', date_due: '2031-03-05T10:00:00Z' },
    { name: 'into February', date_start: '2031-01-20T10:00:00Z', date_due: '2031-02-05T10:00:00Z' },
    { name: 'without a start', date_due: '2031-02-10T10:00:00Z' },
    { name: 'March', date_start: '2031-03-02T10:00:00Z', date_due: '2031-03-05T10:00:00Z' },
    { name: 'January', date_due: '2031-01-05T10:00:00Z' },
  ];
  for (const task of tasks) await create('Tasks', task);
  const provider = new CalendarDataProvider();
  await provider.initialize();
  const { moduleRecords } = await provider.loadActivitiesByMonth('2031-02-01', { count: 1 });
  const names = moduleRecords.Tasks?.map(({ name }) => name);
  expect(new Set(names)).toEqual(new Set(['into March', 'into February', 'without a start']));
});
