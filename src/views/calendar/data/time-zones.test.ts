/*
 * Checks that the calendar's days are right where days don't have 24 hours, and that periods begin
 * and end on the right dates. For each time zone and month, the range is calculated, filled with
 * activities and split into days. The starts of these days are then compared with the expected
 * clock changes and with the days of the date picker. The last test covers the ranges alone.
 */
import dayjs from 'dayjs';
import { afterEach, expect, test, vi } from 'vitest';
import { calendar } from '../../../app/utils/calendar';
import { getMonth, getWeek } from '../picker/day-intervals';
import { calculateDateRange } from './date-range';

afterEach(() => {
  // The time zone belongs to the whole process and would otherwise stay set for the next test.
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

/** Time zone and month, with the start and length of each day that has a clock change. */
const cases: [zone: string, month: string, days: number, changes: Record<string, number>][] = [
  ['Europe/Berlin', '2026-03', 31, { '2026-03-29': 23 }],
  ['Europe/Berlin', '2026-10', 31, { '2026-10-25': 25 }],
  ['America/Los_Angeles', '2026-03', 31, { '2026-03-08': 23 }],
  ['America/Los_Angeles', '2026-11', 30, { '2026-11-01': 25 }],
  ['Asia/Kolkata', '2028-02', 29, {}],
  ['Asia/Kolkata', '2026-12', 31, {}],
  // The clocks change at midnight, so the day starts at one o'clock.
  ['America/Santiago', '2026-09', 30, { '2026-09-06': 23 }],
  ['America/Santiago', '2026-04', 30, { '2026-04-04': 25 }],
];

test.each(cases)(
  'lists every day once, with its activities, in the time zone %s and the month %s',
  (zone, month, count, changes) => {
    // Must come before the first date is created, as all local times below depend on it.
    vi.stubEnv('TZ', zone);
    const from = dayjs(`${month}-15T12:00`).valueOf();
    const { startDate, endDate } = calculateDateRange({ interval: 'month', startDate: from }, 1);
    // Calculated with plain dates, independently of the code under test. In December the month
    // after is number 12, which Date turns into January of the next year.
    const midnight = new Date(startDate.year(), startDate.month(), 1).getTime();
    const nextMidnight = new Date(startDate.year(), startDate.month() + 1, 1).getTime();
    expect([startDate.valueOf(), endDate.valueOf()]).toEqual([midnight, nextMidnight - 1]);

    const names = Array.from(
      { length: count },
      (_, index) => `${month}-${String(index + 1).padStart(2, '0')}`,
    );
    // At both ends of the day, in the server's time zone.
    const at = (time: string) =>
      names.map((day) => ({ id: day, date_start: new Date(`${day}T${time}`).toISOString() }));
    // Times without an offset are read as local and then converted to UTC, so many of them fall on
    // another date there. Each day gets one call and one meeting with the day as id, which is why
    // it is expected twice below.
    const moduleRecords = { Calls: at('23:59:00'), Meetings: at('01:00:00') };
    const { records } = calendar.convertToListRecords(startDate, endDate, moduleRecords, 'YYYY-MM-DD', 1);
    expect(records.map(({ dateLabel }) => dateLabel)).toEqual(names);
    expect(records.map(({ activities }) => activities.map(({ id }) => id))).toEqual(
      names.map((day) => [day, day]),
    );

    // A day lasts until the next one starts, and the last one until the next month. On 29 March in
    // Berlin that is 82,800,000 ms, or 23 hours. Days of 24 hours are dropped, so a zone without
    // changes leaves an empty object.
    const ends = [...records.slice(1).map(({ id }) => id), nextMidnight];
    const lengths = records.map(({ id, dateLabel }, index) => [
      dateLabel,
      ((ends[index] ?? 0) - id) / 3_600_000,
    ]);
    expect(Object.fromEntries(lengths.filter(([, hours]) => hours !== 24))).toEqual(changes);

    // The date picker uses the same timestamps for the days.
    const ids = records.map(({ id }) => id);
    expect(getMonth(from, 'current', 1).map(({ id }) => id)).toEqual(ids);
    const week = getWeek(ids[0] ?? 0, 'forward', 1).map(({ id }) => id);
    // The week after the first day of the month has to be seven successive days of the same list.
    expect(ids.slice(ids.indexOf(week[0] ?? 0)).slice(0, 7)).toEqual(week);
  },
);

test.each([
  ['month', '2023-12-20', 2, '2023-12-01 2024-01-31'],
  ['month', '2024-02-29', 1, '2024-02-01 2024-02-29'],
  ['week', '2024-01-07', 1, '2024-01-01 2024-01-07'],
  ['week', '2024-01-08', 2, '2024-01-08 2024-01-21'],
  ['day', '2023-12-31', 1, '2023-12-31 2023-12-31'],
] as const)('%s of %s, %d times, is %s', (interval, startDate, count, expected) => {
  // The 1 makes Monday the first day of the week. 7 January 2024 is a Sunday, so it ends the week
  // that began on the 1st.
  const period = calculateDateRange({ interval, startDate, count }, 1);
  const [start, end] = [period.startDate, period.endDate].map((date) => date.format('YYYY-MM-DD'));
  expect(`${start} ${end}`).toBe(expected);
  // With 0 the week begins on Sunday, so the same date is now the first day.
  expect(calculateDateRange({ interval: 'week', startDate: '2024-01-07' }, 0).startDate.date()).toBe(7);
});
