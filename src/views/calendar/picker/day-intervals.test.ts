import dayjs from 'dayjs';
import 'dayjs/locale/de';
import { expect, onTestFinished, test } from 'vitest';
import { getActiveDay, getMonth } from './day-intervals';

const day = (text: string) => dayjs(text).valueOf();

test.each([
  ['2024-05-10', 0, 4],
  ['2024-05-10', 1, 3],
  ['2026-02-10', 0, 1],
])('the month of %s, with weeks starting on day %d, begins in column %d', (date, weekStart, column) => {
  expect(getMonth(day(date), 'current', weekStart)[0]).toMatchObject({ label: '1', column });
});

test.each([
  ['2024-01-29', '2024-02-04', 'February'],
  ['2024-01-27', '2024-02-02', 'January'],
  ['2024-01-28', '2024-02-03', 'January'],
  ['2024-12-29', '2025-01-04', 'January'],
])('the week from %s to %s belongs to %s', (first, last, month) => {
  expect(dayjs(getActiveDay(day(first), day(last))).format('MMMM')).toBe(month);
});

test('days are read out as the language writes them', () => {
  dayjs.locale('de');
  onTestFinished(() => void dayjs.locale('en'));
  const [first] = getMonth(day('2026-12-27'), 'current', 0);
  expect(first?.title).toBe('Dienstag, 1. Dezember 2026');
});
