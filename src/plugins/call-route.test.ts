/*
 * Checks the route that logs a call: how the duration is split into hours and minutes, and what is
 * passed on about the record it was made from.
 */
import { expect, test } from 'vitest';
import { buildCallRoute } from './call-route';

const startedOn = Date.UTC(2024, 4, 3, 14, 5, 9, 120);
const origin = { parentModule: 'Contacts', parentModelId: 'c1', parentModelName: 'R&D / Ann' };

// Less than a minute counts as one. Exactly 3600 seconds stay 60 minutes, as an hour is only split
// off above that.
test.each([
  [45, '0', '1'],
  [90, '0', '1.5'],
  [3600, '0', '60'],
  [3725, '1', '2.0833333333333357'],
])('a call of %s seconds is logged as %s hours and %s minutes', (seconds, hours, minutes) => {
  const route = buildCallRoute({ phone: '1', startedOn, endedOn: startedOn + seconds * 1000 });
  expect(route).toContain(`/duration_hours/${hours}/duration_minutes/${minutes}/status/Held/`);
});

// Id and type are passed on only with a link. The name is encoded, so its slash doesn't split the
// route.
test.each([
  [
    { ...origin, link: 'calls' },
    'parent_id/c1/parent_name/R%26D%20%2F%20Ann/parent_type/Contacts/link/calls',
  ],
  [origin, 'parent_id/undefined/parent_name/R%26D%20%2F%20Ann/parent_type/undefined/link/undefined'],
  [{}, 'parent_id/undefined/parent_name/undefined/parent_type/undefined/link/undefined'],
])('a call made from %j is logged there if possible', (from, end) => {
  const route = buildCallRoute({ phone: '1', direction: 'Outbound', startedOn, ...from });
  expect(route).toBe(
    'createCall?direction/Outbound/start_date/2024-05-03T14:05:09.120Z/duration_hours/0/duration_minutes/1' +
      `/status/Held/log_call/true/${end}`,
  );
});
