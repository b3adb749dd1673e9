import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';
import { repeatedDays } from './series.ts';

it.each<[what: string, rule: Record<string, unknown>, days: number[]]>([
  ['every second day', { repeat_type: 'Daily', repeat_interval: 2, repeat_count: 3 }, [2, 4]],
  ['until a day, which counts', { repeat_type: 'Daily', repeat_until: '2026-06-05' }, [1, 2]],
  ['Mondays and Wednesdays', { repeat_type: 'Weekly', repeat_dow: '13', repeat_count: 4 }, [5, 7, 12]],
  [
    'every second week',
    { repeat_type: 'Weekly', repeat_interval: 2, repeat_dow: '23', repeat_count: 3 },
    [13, 14],
  ],
  [
    'the same day of the month',
    { repeat_type: 'Monthly', repeat_selector: 'None', repeat_count: 3 },
    [30, 61],
  ],
  [
    'days of the month',
    { repeat_type: 'Monthly', repeat_selector: 'Each', repeat_days: '3,5', repeat_count: 3 },
    [2, 30],
  ],
  [
    'the last Friday',
    {
      repeat_type: 'Monthly',
      repeat_selector: 'On',
      repeat_ordinal: 'last',
      repeat_unit: 'Fri',
      repeat_count: 2,
    },
    [23],
  ],
  [
    'the second Monday, once a year',
    {
      repeat_type: 'Yearly',
      repeat_selector: 'On',
      repeat_ordinal: 'second',
      repeat_unit: 'Mon',
      repeat_count: 2,
    },
    [5],
  ],
  ['no rule', {}, []],
])('an appointment is repeated on %s', (_what, rule, days) => {
  const wednesday = '2026-06-03T09:00';
  expect(repeatedDays({ date_start: wednesday, ...rule })).toEqual(days);
});

let server: TestServer;
let sally: TestClient;

beforeAll(async () => {
  server = await startServer({ data: { records: {}, links: {} } });
  sally = await server.signIn('sally');
});
afterAll(() => server.close());

it('creating the first appointment creates its series, which can be changed as a whole', async () => {
  const body = {
    name: 'Round',
    date_start: '2026-06-03T09:00:00Z',
    date_end: '2026-06-03T10:00:00Z',
    repeat_type: 'Weekly',
    repeat_count: 3,
    users: { add: ['user-lin'] },
  };
  const first = (await sally.send('POST Meetings', { body })).body;
  const all_recurrences = true;
  const change = (values: object) =>
    sally.send(`PUT Meetings/${first.id}`, { query: { all_recurrences }, body: values });
  const list = async () => {
    const { records } = (
      await sally.send('GET Users/user-lin/link/meetings', { query: { order_by: 'date_start' } })
    ).body;
    return records.map(
      (record: Record<string, string>) => `${record.name} ${record.date_start?.slice(5, 13)}`,
    );
  };
  expect(await list()).toEqual(['Round 06-03T09', 'Round 06-10T09', 'Round 06-17T09']);

  await change({ name: 'Talk' });
  expect(await list()).toEqual(['Talk 06-03T09', 'Talk 06-10T09', 'Talk 06-17T09']);
  await change({ date_start: '2026-06-04T11:00:00Z', date_end: '2026-06-04T12:00:00Z', repeat_count: 2 });
  expect(await list()).toEqual(['Talk 06-04T11', 'Talk 06-11T11']);

  const refused = await change({ repeat_until: '2026-06-01' });
  expect(refused).toMatchObject({
    status: 422,
    body: { error_message: 'Recurrence rules do not result in an event' },
  });
  expect(await list()).toHaveLength(2);
});

it('the next appointment begins the series when the first one is deleted', async () => {
  const times = { date_start: '2026-06-03T09:00:00Z', date_end: '2026-06-03T10:00:00Z' };
  const rule = { repeat_type: 'Daily', repeat_count: 4 };
  const { id } = (await sally.send('POST Meetings', { body: { name: 'Chain', ...times, ...rule } })).body;
  const query = { filter: [{ name: 'Chain' }], order_by: 'date_start' };
  const second = (await sally.ids('GET Meetings', query))[1];
  await sally.send(`DELETE Meetings/${id}`);
  const later = { date_start: '2026-06-04T11:00:00Z', date_end: '2026-06-04T12:00:00Z' };
  await sally.send(`PUT Meetings/${second}`, { query: { all_recurrences: true }, body: later });
  const { records } = (await sally.send('GET Meetings', { query })).body;
  const starts = records.map((meeting: Record<string, string>) => meeting.date_start?.slice(5, 13));
  expect(starts).toEqual(['06-04T11', '06-05T11', '06-06T11']);
});

it('when a running series moves, past appointments keep their status, and the others are planned again', async () => {
  const times = (days: number) => {
    const start = Date.now() + days * 24 * 60 * 60 * 1000;
    return {
      date_start: new Date(start).toISOString(),
      date_end: new Date(start + 60 * 60 * 1000).toISOString(),
    };
  };
  const rule = { repeat_type: 'Daily', repeat_interval: 7, repeat_count: 4 };
  const first = (await sally.send('POST Meetings', { body: { name: 'Standup', ...times(-10), ...rule } }))
    .body;
  const query = { filter: [{ name: 'Standup' }], order_by: 'date_start' };
  const ids = await sally.ids('GET Meetings', query);
  await sally.send(`PUT Meetings/${ids[0]}`, { body: { status: 'Held' } });
  await sally.send(`PUT Meetings/${ids[1]}`, { body: { status: 'Not Held' } });
  for (const days of [-9, -10]) {
    await sally.send(`PUT Meetings/${first.id}`, { query: { all_recurrences: true }, body: times(days) });
    const { records } = (await sally.send('GET Meetings', { query })).body;
    const statuses = records.map(({ status }: Record<string, string>) => status);
    expect(statuses).toEqual(['Held', 'Not Held', 'Planned', 'Planned']);
  }
});

it('a series stays on its weekday and at its time where the user lives, also when the clocks change', async () => {
  await sally.send('PUT me/preferences', { body: { timezone: 'America/New_York' } });
  const rule = { repeat_type: 'Weekly', repeat_dow: '1', repeat_count: 3 };
  // Mondays at 20:00. Summer time ends on the first of November.
  const times = { date_start: '2026-10-27T00:00:00Z', date_end: '2026-10-27T01:00:00Z' };
  await sally.send('POST Calls', { body: { name: 'Evening', ...times, ...rule } });
  const { records } = (await sally.send('GET Calls', { query: { order_by: 'date_start' } })).body;
  expect(records.map((call: Record<string, string>) => call.date_start)).toEqual([
    '2026-10-27T00:00:00Z',
    '2026-11-03T01:00:00Z',
    '2026-11-10T01:00:00Z',
  ]);
});
