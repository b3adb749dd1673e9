import { expect, test } from 'vitest';
import { getDuration } from './call-logging';

test.each([
  ['1', '30', '1', '30'],
  ['0', '60', '1', '0'],
  [undefined, undefined, '0', '0'],
])('logs a call of %s hours and %s minutes with %s and %s', (hours, minutes, loggedHours, loggedMinutes) => {
  const duration = getDuration({ durationHours: hours, durationMinutes: minutes });
  expect(duration).toEqual({ duration_hours: loggedHours, duration_minutes: loggedMinutes });
});
