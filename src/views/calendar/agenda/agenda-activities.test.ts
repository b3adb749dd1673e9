/*
 * Checks the labels, durations and hour lines that prepareActivities derives from the times of a
 * day's activities.
 */
import { expect, test } from 'vitest';
import { prepareActivities } from './agenda-activities';

test('shows when the activities of a day start, how long they take, and where an hour ends', () => {
  // Without an end, the activity ends when it starts and so takes 0 minutes.
  const at = (start: string, end = start) => ({
    id: start,
    name: start,
    _module: 'Meetings',
    date_start: `2026-03-05T${start}:00`,
    date_end: `2026-03-05T${end}:00`,
    originalItem: {},
  });
  const task = { ...at(''), _module: 'Tasks', date_start: undefined, date_end: undefined };
  const activities = [
    at('09:10', '10:40'),
    at('09:40'),
    at('10:05', '11:05'),
    { ...task, date_end: '2026-03-05T14:00:00' },
    { ...at(''), date_start: '2026-03-06', date_end: '2026-03-07' },
  ];
  const shown = prepareActivities(activities, 'HH:mm').map((activity) =>
    [activity.startLabel, activity.durationHours, activity.durationMinutes, activity.isOutlined].join(' '),
  );
  // A line needs a next activity in another hour: 09:10 has none before 09:40, and the last
  // activity has no next one. The task with only an end at 14:00 starts 15 minutes earlier.
  expect(shown).toEqual([
    '09:10 1 30 false',
    '09:40 0 0 true',
    '10:05 1 0 true',
    '13:45 0 15 true',
    '00:00 48 0 false',
  ]);
});
