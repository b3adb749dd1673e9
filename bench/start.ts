import { readFile } from 'node:fs/promises';
import { gzipSync } from 'node:zlib';
import type { Page } from 'playwright';
import { readStoredValue, restart } from '../tests/device-store.ts';
import { type Figure, median } from './figures.ts';

const RUNS = 9;

/** Of the build for trying it out: the stand-in phone is in them, and they are many small files. */
export const SCRIPTS = 'Its scripts, with those of the stand-in phone';

/** What an observer in the page has seen of its start. */
interface Start {
  /** When the first records could be seen. */
  shown?: number;
  longestTask: number;
  /** What had to be there before the screen could open. Afterwards scripts are fetched ahead of need. */
  scripts: string[];
}

/** From a stored login to the first screen: the time, what holds it up most, and the scripts it needs. */
export async function measureStart(page: Page, mode = ''): Promise<Figure[]> {
  const metadata = await readStoredValue(page, 'meta:data');
  const parsing: number[] = [];
  const starts = await startRepeatedly(page, async () => {
    parsing.push(await page.evaluate(parse, metadata));
  });

  const yardstick = { what: 'parsing the metadata', value: median(parsing) };
  const scripts = new Set(starts.flatMap((start) => start.scripts));
  const sizes = await Promise.all([...scripts].map(getCompressedSize));
  return [
    {
      what: `Start with a stored login${mode}`,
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
      what: `${SCRIPTS}${mode}`,
      value: sizes.reduce((sum, size) => sum + size, 0),
      unit: 'kB',
    },
  ];
}

/** The script that goes to phones, as the page in `dist/` names it. */
export async function measureStartUpScript(): Promise<Figure> {
  const [, name] = /<script[^>]* src="([^"]+)"/.exec(await readFile('dist/index.html', 'utf8')) ?? [];
  const value = gzipSync(await readFile(`dist/${name}`)).length / 1000;
  return { what: 'Start-up script, compressed', value, unit: 'kB', goal: 350 };
}

/** Starts the app anew several times, and does something else after each start. */
export async function startRepeatedly(page: Page, onStarted?: () => Promise<void>): Promise<Start[]> {
  await page.addInitScript(watchStart);
  const starts: Start[] = [];
  for (let run = 0; run < RUNS; run++) {
    await restart(page, '/');
    await page.waitForFunction(() => Reflect.get(window, 'start').shown);
    starts.push(await page.evaluate(() => Reflect.get(window, 'start')));
    await onStarted?.();
  }
  return starts;
}

/** In thousands of bytes. */
async function getCompressedSize(address: string): Promise<number> {
  const answer = await fetch(address);
  return gzipSync(await answer.arrayBuffer()).length / 1000;
}

/** Runs in the page before everything else. */
function watchStart(): void {
  const start: Start = { longestTask: 0, scripts: [] };
  Reflect.set(window, 'start', start);
  new PerformanceObserver((list) => {
    const durations = list.getEntries().map(({ duration }) => duration);
    if (!start.shown) start.longestTask = Math.max(start.longestTask, ...durations);
  }).observe({ type: 'longtask', buffered: true });
  const observer = new MutationObserver(() => {
    if (!start.scripts.length && document.querySelector('#content > :not(.background)')) {
      const names = performance.getEntriesByType('resource').map(({ name }) => name);
      // A phone has a database of its own.
      start.scripts = names.filter((name) => name.endsWith('.js') && !/database-worker|sqlite/.test(name));
    }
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
