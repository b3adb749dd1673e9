import type { Page } from 'playwright';

/** Returns a function that counts what the page keeps in memory: listeners, and elements, attached or not. */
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

/** Reloads the page to track its timers from the start. Returns a function that counts the timers still running. */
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
      // Both functions clear any kind of timer.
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
