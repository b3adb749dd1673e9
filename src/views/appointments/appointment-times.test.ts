import { expect, test } from 'vitest';
import { getDuration, roundUpStart } from './appointment-times';

test.each([
  ['10:00:40', '10:00:00'],
  ['10:01:00', '10:30:00'],
  ['10:30:00', '10:30:00'],
  ['10:31:00', '11:00:00'],
  ['23:45:00', '00:00:00'],
])('rounds the start %s up to %s', (now, start) => {
  expect(
    roundUpStart(new Date(`2026-07-01T${now}`))
      .toTimeString()
      .slice(0, 8),
  ).toBe(start);
});

test('calculates an hour and 45 minutes for a meeting from 09:00 to 10:45', () => {
  expect(getDuration('2026-07-01T09:00:00Z', '2026-07-01T10:45:00Z')).toEqual({ hours: 1, minutes: 45 });
  expect(getDuration('2026-07-01T09:00:00Z', '')).toBeUndefined();
});
