import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startApp } from '../../test-app';
import { getTabFilters } from './tab-filters';

beforeEach(() => {
  startApp({ user: { id: 'sally' } });
  vi.useFakeTimers();
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

const own = { assigned_user_id: 'sally' };
const planned = { status: { $in: ['Planned'] } };

test("shows the user's own records, including those that others invited them to", () => {
  const tab = { module: 'Meetings', filters: planned, filter_applied_to: 'date_start' };
  vi.setSystemTime('2024-05-31T12:00:00');
  const getDays = (name: string, value: unknown) => getTabFilters(tab, { days: { [name]: value } })[1];
  expect(getTabFilters(tab, { visibility: 'user', days: {} })).toEqual([
    planned,
    { $or: [own, { 'users.id': 'sally' }] },
  ]);
  expect(getTabFilters({ ...tab, module: 'Tasks' }, { visibility: 'user', days: {} })[1]).toEqual(own);
  expect(getTabFilters(tab, { visibility: 'group', days: {} })).toEqual([planned]);
  expect(getDays('date', 'today')).toEqual({ date_start: { $lte: '2024-05-31' } });
  expect(getDays('date', 'future')).toEqual({ date_start: { $gt: '2024-05-31' } });
  expect(getDays('filter', '30')).toEqual({ date_start: { $gt: '2024-05-01' } });
});

// The last two days have 23 and 25 hours.
test.each([
  ['America/Los_Angeles', '2024-06-01T05:00:00Z', '2024-06-01T06:59:59.000Z', '2024-05-30'],
  ['Pacific/Auckland', '2024-05-31T13:00:00Z', '2024-06-01T11:59:59.000Z', '2024-05-31'],
  ['Europe/Berlin', '2024-03-31T12:00:00Z', '2024-03-31T21:59:59.000Z', '2024-03-30'],
  ['Europe/Berlin', '2024-10-27T00:30:00Z', '2024-10-27T22:59:59.000Z', '2024-10-26'],
])('in %s at %s, today ends at %s', (zone, now, end, yesterday) => {
  vi.stubEnv('TZ', zone);
  vi.setSystemTime(now);
  const tab = { module: 'Tasks', filters: { date_due: { $lte: 'today' } }, filter_applied_to: 'date_due' };
  expect(getTabFilters(tab, { days: { filter: 1 } })).toEqual([
    { date_due: { $lte: end } },
    { date_due: { $gt: yesterday } },
  ]);
});
