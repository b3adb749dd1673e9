/*
 * Compares two views of the same forecast, the chart and the progress figures, for a seller and
 * for a manager. One server with three line items serves both cases, as they only read.
 */
import { sumBy } from 'lodash-es';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServer, type TestServer } from '../test-client.ts';

/**
 * Closing today puts each item into the current period, which the test asks for.
 */
const item = (id: string, sales_stage: string, likely_case: number, assigned_user_id = 'user-sally') => ({
  ...{ id, sales_stage, likely_case, assigned_user_id, date_closed: new Date().toISOString().slice(0, 10) },
});

let server: TestServer;

beforeAll(async () => {
  const RevenueLineItems = [
    item('ovens', 'Proposal', 1000),
    item('van', 'Closed Won', 500),
    item('sign', 'Closed Lost', 70),
  ];
  server = await startServer({ data: { records: { RevenueLineItems }, links: {} } });
});
afterAll(() => server.close());

// Sally has 1000 open and 500 won, so 1500; the lost 70 is left out. For the manager only the open
// part shrinks: 1000 * 0.9 + 500 = 1400.
it.each([
  { user: 'sally', chart: 'ForecastWorksheets', progress: 'progressRep', expected: 'amount', total: 1500 },
  {
    ...{ user: 'teresa', chart: 'ForecastManagerWorksheets', progress: 'progressManager' },
    ...{ expected: 'likely_adjusted', total: 1400 },
  },
])('the chart of $user adds up to the details, without lost deals', async ({ user, ...names }) => {
  const client = await server.signIn(user);
  const { id } = (await client.send('GET TimePeriods/current')).body;
  const chart = (await client.send(`GET ${names.chart}/chart/${id}/user-${user}`)).body;
  const details = (await client.send(`GET Forecasts/${id}/${names.progress}/user-${user}`)).body;
  const column = user === 'sally' ? 'likely' : names.expected;
  expect(sumBy(chart.data, column)).toBe(names.total);
  expect(details[names.expected] + (details.won_amount ?? details.closed_amount)).toBe(names.total);
});
