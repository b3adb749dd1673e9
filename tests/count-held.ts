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

/** Loads the page again so that it knows its timers, and gives a function that counts those that still run. */
export async function countTimers(page: Page): Promise<() => Promise<number>> {
  await page.addInitScript(() => {
    const running = new Set<number>();
    const { setTimeout, setInterval, clearTimeout } = window;
    const note = (id: number) => {
      running.add(id);
      return id;
    };
    const end = (id: number) => {
      running.delete(id);
      // Both end any timer.
      clearTimeout(id);
    };
    Object.assign(window, {
      setTimeout: (run: (...values: unknown[]) => void, delay: number, ...values: unknown[]) => {
        const id = setTimeout(() => {
          running.delete(id);
          run(...values);
        }, delay);
        return note(id);
      },
      setInterval: (run: () => void, delay: number) => note(setInterval(run, delay)),
      clearTimeout: end,
      clearInterval: end,
      countTimers: () => running.size,
    });
  });
  await page.reload();
  return () => page.evaluate('countTimers()');
}
