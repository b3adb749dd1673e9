import { gzipSync } from 'node:zlib';
import type { Page, Request } from 'playwright';
import { readStoredValue, restart } from '../tests/device-store.ts';
import { type Figure, median } from './figures.ts';

const RUNS = 9;

/** What an observer in the page has seen of its start. */
interface Start {
  /** When the first records could be seen. */
  shown?: number;
  longestTask: number;
}

/** From a stored login to the first screen: the time, what holds it up most, and the scripts it needs. */
export async function measureStart(page: Page): Promise<Figure[]> {
  await page.addInitScript(watchStart);
  const starts: Start[] = [];
  const scripts = new Set<string>();
  const noteScript = (request: Request) => {
    const isOfPhone = request.url().includes('database-worker');
    if (request.resourceType() === 'script' && !isOfPhone) scripts.add(request.url());
  };
  page.on('request', noteScript);
  const metadata = await readStoredValue(page, 'meta:data');
  const parsing: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    await restart(page, '/');
    await page.waitForFunction(() => Reflect.get(window, 'start').shown);
    starts.push(await page.evaluate(() => Reflect.get(window, 'start')));
    parsing.push(await page.evaluate(parse, metadata));
  }
  page.off('request', noteScript);

  const yardstick = { what: 'parsing the metadata', value: median(parsing) };
  const sizes = await Promise.all([...scripts].map(getCompressedSize));
  return [
    {
      what: 'Start with a stored login',
      value: median(starts.map(({ shown = Number.NaN }) => shown)),
      unit: 'ms',
      yardstick,
    },
    {
      what: 'Its longest task (50 ms at least)',
      value: median(starts.map((start) => Math.max(50, start.longestTask))),
      unit: 'ms',
      yardstick,
    },
    {
      what: 'Its scripts, compressed',
      value: sizes.reduce((sum, size) => sum + size, 0),
      unit: 'kB',
      goal: 350,
    },
  ];
}

/** In thousands of bytes. */
async function getCompressedSize(address: string): Promise<number> {
  const answer = await fetch(address);
  return gzipSync(await answer.arrayBuffer()).length / 1000;
}

/** Runs in the page before everything else. */
function watchStart(): void {
  const start: Start = { longestTask: 0 };
  Reflect.set(window, 'start', start);
  new PerformanceObserver((list) => {
    const durations = list.getEntries().map(({ duration }) => duration);
    if (!start.shown) start.longestTask = Math.max(start.longestTask, ...durations);
  }).observe({ type: 'longtask', buffered: true });
  const observer = new MutationObserver(() => {
    if (!document.querySelector('article')) return;
    observer.disconnect();
    // The next frame shows them, and the task after it finds the page ready for a touch.
    requestAnimationFrame(() =>
      setTimeout(() => {
        start.shown = performance.now();
      }),
    );
  });
  observer.observe(document, { childList: true, subtree: true });
}

/** Runs in the page. */
function parse(text: string): number {
  const before = performance.now();
  JSON.parse(text);
  return performance.now() - before;
}
