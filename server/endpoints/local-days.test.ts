/*
 * Checks that quarters, weeks and dates in reports follow the local time zone of the server and
 * not UTC. The test runs once west and once east of UTC, so a mix-up would move times near
 * midnight to the wrong day in either direction. Each run starts its own server, and the real
 * clock and zone come back afterwards.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { startServer, type TestServer } from '../test-client.ts';

let server: TestServer;

afterEach(async () => {
  await server.close();
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

it.each(['America/New_York', 'Asia/Kolkata'])('days begin at local midnight in %s', async (zone) => {
  // Has to precede the dates below, whose parts are read as local time. Months count from 0, so 9
  // is October.
  vi.stubEnv('TZ', zone);
  // In the first minutes of a quarter
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 9, 1, 0, 5) });
  // At both ends of a week
  const entered = [new Date(2026, 8, 28, 0, 5), new Date(2026, 9, 4, 23, 55)];
  // In New York, 23:55 on 4 October is already 5 October in UTC; in Kolkata, 00:05 on 28 September
  // is still 27 September.
  const Cases = entered.map((time, id) => ({ id: String(id), date_entered: time.toISOString() }));
  const Opportunities = [{ id: 'shop', name: 'New shop' }];
  server = await startServer({ data: { records: { Cases, Opportunities }, links: {} } });
  const sally = await server.signIn('sally');

  expect((await sally.send('GET TimePeriods/current')).body.name).toBe('Q4 2026');
  const item = { name: 'Oven', opportunity_id: 'shop', date_closed: '2026-10-01', likely_case: 5 };
  const { date_closed_timestamp: time } = (await sally.send('POST RevenueLineItems', { body: item })).body;
  const forecast = (await sally.send(`GET ForecastWorksheets/chart/${time}/user-sally`)).body;
  expect(forecast).toMatchObject({ title: 'Q4 2026', data: [{ date_closed_timestamp: time }] });
  expect(forecast['x-axis'][0].start_timestamp).toBe(time);

  const all = { record: 'cases-by-type', filtersDef: {} };
  const table = (await sally.send('POST Reports/retrieveSavedReportsRecords', { body: all })).body;
  expect(JSON.stringify(table).match(/\d\d\/\d\d\/2026/g)).toEqual(['28/09/2026', '04/10/2026']);
  const weeks = (await sally.send('POST Reports/cases-by-week/chart', { body: all })).body;
  expect(weeks.chartData.values).toMatchObject([{ label: '40 2026' }]);
});
