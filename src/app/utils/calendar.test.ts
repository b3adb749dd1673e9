/*
 * Checks the calendar helpers for colors, participants and the list of days, using fixed inputs.
 */
import { expect, test } from 'vitest';
import { type Activity, calendar } from './calendar';

test('always gives the same text the same color', () => {
  expect(calendar.pastelColor('abc')).toBe('#b58946');
});

test.each([
  ['b', ['b', 'a', 'c']],
  ['d', ['d', 'a', 'b', 'c']],
  ['a', ['a', 'b', 'c', 'd']],
  ['x', ['a', 'b', 'c', 'd']],
])('puts the owner %s before the invitees', (assignedUserId, order) => {
  // With the limit of 3, owner "b" leaves out "d", while owner "d" comes on top of the first
  // three. If the owner is first or not invited, the list is returned whole.
  const invitees = ['a', 'b', 'c', 'd'].map((id) => ({ id }));
  expect(calendar.prepareParticipants({ assignedUserId, invitees }).map(({ id }) => id)).toEqual(order);
});

test('lists a period by day, with each activity on its first one, and tasks without a start on their due date', () => {
  const activities: Record<string, (Activity & { id: string })[]> = {
    Calls: [
      { id: 'late', date_start: '2024-02-29T17:00:00' },
      { id: 'early', date_start: '2024-02-29T09:00:00' },
      { id: 'nowhere', date_end: '2024-02-29T09:00:00' },
    ],
    Tasks: [
      { id: 'due', date_end: '2024-03-01T12:00:00' },
      { id: 'begun earlier', date_start: '2024-02-20T09:00:00', date_end: '2024-03-01T13:00:00' },
      { id: 'long', date_start: '2024-02-28T09:00:00', date_end: '2024-03-01T13:00:00' },
      // The calendar shows it 15 minutes earlier.
      { id: 'before the late call', date_end: '2024-02-29T17:10:00' },
    ],
  };
  // Months count from 0, so the period runs from 28 February to the end of 1 March: three days in
  // a leap year.
  const start = new Date(2024, 1, 28);
  const end = new Date(2024, 2, 1, 23, 59, 59, 999);
  const days = calendar.convertToListRecords(start, end, activities, 'D.M.', new Date(2024, 1, 20));
  expect(days.records.map((day) => [day.dateLabel, day.activities.map(({ id }) => id)])).toEqual([
    ['28.2.', ['long']],
    ['29.2.', ['early', 'before the late call', 'late']],
    ['1.3.', ['due']],
  ]);
  expect(days.records[0]?.id).toBe(start.getTime());
  // From 20 February to the last millisecond of 1 March is just under 11 days, and only whole days
  // count.
  expect(days.next_offset).toBe(10);
});
