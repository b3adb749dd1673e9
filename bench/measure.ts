import type { Page } from 'playwright';

const RUNS = 7;
/** Milliseconds after which nothing more is going on. */
const REST = 400;

/** Does something several times over and gives all results. */
export async function repeat<Result>(run: () => Promise<Result>, runs = RUNS): Promise<Result[]> {
  const results: Result[] = [];
  while (results.length < runs) results.push(await run());
  return results;
}

export function getMedian(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}

/** Milliseconds that the page itself works on something, without what it waits for. */
export async function getWork(page: Page, act: () => Promise<unknown>): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const read = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0);
  };
  const before = await read();
  await act();
  await page.waitForTimeout(REST);
  const work = (await read()) - before;
  await session.detach();
  return work;
}

export function inMilliseconds(time: number): string {
  return `${time.toFixed(time < 10 ? 1 : 0).padStart(5)} ms`;
}
