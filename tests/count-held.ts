import type { Page } from 'playwright';

/** Gives a function that counts what the page holds on to: listeners, and elements on show or not. */
export async function startCounting(page: Page): Promise<() => Promise<number[]>> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  return async () => {
    await session.send('HeapProfiler.collectGarbage');
    const { metrics } = await session.send('Performance.getMetrics');
    const kept = metrics.filter(({ name }) => name === 'JSEventListeners' || name === 'Nodes');
    return kept.map(({ value }) => value);
  };
}
