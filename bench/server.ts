/*
 * Times the sample server without a browser: first the making of its large data, then a page of
 * contacts for each filter and order in the list. Turning 2,000 fetched contacts into JSON in this
 * process is the yardstick, so the goal moves with the speed of the machine. The records for it
 * are fetched once, before the timed requests begin.
 */
import { createSampleData } from '../server/data/index.ts';
import { startServer } from '../server/test-client.ts';
import { type Figure, median } from './figures.ts';

const RUNS = 25;

const QUERIES: [order: string, query: Record<string, unknown>][] = [
  ['last name', { filter: [{ last_name: { $contains: 'a' } }], order_by: 'last_name:asc' }],
  ['account', { filter: [{ account_name: { $contains: 'a' } }], order_by: 'account_name:desc' }],
  ['a rare name', { filter: [{ name: { $contains: 'zz' } }], order_by: 'name:asc' }],
  ['date', { filter: [{ date_modified: { $gte: '2001-01-01' } }], order_by: 'date_modified:desc' }],
];

/** Measures the sample server with large data, to make sure that it doesn't distort the results for the app. */
export async function measureServer(): Promise<Figure[]> {
  const making = await time(() => createSampleData({ now: new Date(), large: true }));
  const server = await startServer({ large: true });
  const sally = await server.signIn('sally');
  const { records } = (await sally.send('GET Contacts', { query: { max_num: 2000 } })).body;
  const figures: Figure[] = [{ what: 'Sample data, 10,000 contacts', value: making, unit: 'ms', goal: 2000 }];
  for (const [order, query] of QUERIES) {
    const pages: number[] = [];
    const prints: number[] = [];
    // Request and printing take turns, so that both medians come from the same stretch of time.
    for (let run = 0; run < RUNS; run++) {
      pages.push(await time(() => sally.send('GET Contacts', { query })));
      prints.push(await time(() => JSON.stringify(records)));
    }
    const yardstick = { what: 'printing 2,000 contacts', value: median(prints) };
    figures.push({
      what: `A page of them by ${order}`,
      value: median(pages),
      unit: 'ms',
      yardstick,
      goal: 1,
    });
  }
  await server.close();
  return figures;
}

/**
 * Awaits whatever run returns, so it suits a request as well as the synchronous JSON.stringify. An
 * error passes on to the caller, and no time is returned.
 */
async function time(run: () => unknown): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}
