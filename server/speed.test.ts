/*
 * Measures how long filtered and sorted pages of contacts take on a server with a large data set.
 * The limit is not a fixed time but the time for turning 2,000 records into JSON on the same
 * machine, so it moves with the machine's speed.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from './test-client.ts';

let server: TestServer;
let sally: TestClient;

beforeAll(async () => {
  server = await startServer({ large: true });
  sally = await server.signIn('sally');
}, 60_000);
afterAll(() => server.close());

async function timeOf(run: () => unknown): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}

/**
 * Sorts the given list in place. For 25 times the index is 25 >> 1 = 12, the middle one, so a few
 * slow rounds don't count.
 */
const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1] ?? 0;

it.each([
  ['last name', { filter: [{ last_name: { $contains: 'a' } }], order_by: 'last_name:asc' }],
  ['account', { filter: [{ account_name: { $contains: 'a' } }], order_by: 'account_name:desc' }],
  ['a rare name', { filter: [{ name: { $contains: 'zz' } }], order_by: 'name:asc' }],
  ['date', { filter: [{ date_modified: { $gte: '2001-01-01' } }], order_by: 'date_modified:desc' }],
])(
  'a page of 10,000 contacts by %s takes no longer than printing 2,000 of them',
  async (_name, query) => {
    const { records } = (await sally.send('GET Contacts', { query: { max_num: 2000 } })).body;
    // With fewer records the yardstick would be shorter and the comparison stricter.
    expect(records).toHaveLength(2000);
    const pages: number[] = [];
    const prints: number[] = [];
    // Both measurements alternate, so that a busy moment affects them alike.
    for (let round = 0; round < 25; round++) {
      pages.push(await timeOf(() => sally.send('GET Contacts', { query })));
      prints.push(await timeOf(() => JSON.stringify(records)));
    }
    expect(median(pages)).toBeLessThanOrEqual(median(prints));
  },
  30_000,
);
