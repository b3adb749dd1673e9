import { readFile } from 'node:fs/promises';
import { gzipSync } from 'node:zlib';
import type { Page } from 'playwright';
import { readStoredMetadata, restart } from '../tests/device-store.ts';
import { type Figure, median } from './figures.ts';

const RUNS = 9;
const SHOWN = 'The first records are visible';

/** What an observer in the page has recorded during the start. */
interface Start {
  /** When the first records were visible. */
  shown?: number;
  /** Milliseconds in which the app waited for the stand-in phone's database, which first has to start and compile itself. */
  waited: number;
  longestTask: number;
  /** The scripts that the first screen needed. Later ones are loaded in advance. */
  scripts: string[];
}

/** Measures the start from a stored login to the first screen: the time, and the longest delay. */
export async function measureStart(page: Page, mode = ''): Promise<Figure[]> {
  const metadata = await readStoredMetadata(page);
  const parsing: number[] = [];
  const starts = await startRepeatedly(page, async () => {
    parsing.push(await page.evaluate(parse, metadata));
  });

  const yardstick = { what: 'parsing the metadata', value: median(parsing) };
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
  ];
}

/**
 * Measures the scripts that the last start with offline mode needed. They are those of the local build, which include
 * the stand-in phone. The page itself names all but those of offline mode.
 */
export async function measureScripts(page: Page): Promise<Figure[]> {
  const { scripts }: Start = await page.evaluate(() => Reflect.get(window, 'start'));
  const html = await (await fetch(new URL('/', page.url()))).text();
  const added = scripts.filter((address) => !html.includes(new URL(address).pathname));
  return [
    {
      what: 'Scripts of that start, with those of the stand-in phone',
      value: await getCompressedSize(scripts),
      unit: 'kB',
    },
    { what: 'Those of offline mode among them', value: await getCompressedSize(added), unit: 'kB', goal: 75 },
  ];
}

/** The script for phones, which the page in `dist/` loads. */
export async function measureStartUpScript(): Promise<Figure> {
  const [, name] = /<script[^>]* src="([^"]+)"/.exec(await readFile('dist/index.html', 'utf8')) ?? [];
  const value = gzipSync(await readFile(`dist/${name}`)).length / 1000;
  return { what: 'Start-up script, compressed', value, unit: 'kB', goal: 350 };
}

/** Restarts the app several times, and runs an action after each start. */
export async function startRepeatedly(page: Page, onStarted?: () => Promise<void>): Promise<Start[]> {
  await page.addInitScript(watchStart, SHOWN);
  const starts: Start[] = [];
  for (let run = 0; run < RUNS; run++) {
    // Calling a function in the page to find this out would delay the start.
    const isShown = page.waitForEvent('console', (message) => message.text() === SHOWN);
    await restart(page, '/');
    await isShown;
    starts.push(await page.evaluate(() => Reflect.get(window, 'start')));
    await onStarted?.();
  }
  return starts;
}

/** In kilobytes. */
async function getCompressedSize(addresses: string[]): Promise<number> {
  let size = 0;
  for (const address of new Set(addresses)) {
    const answer = await fetch(address);
    size += gzipSync(await answer.arrayBuffer()).length / 1000;
  }
  return size;
}

/** Runs in the page before everything else. */
function watchStart(message: string): void {
  const start: Start = { waited: 0, longestTask: 0, scripts: [] };
  Reflect.set(window, 'start', start);
  let asked = 0;
  window.Worker = class extends Worker {
    #waiting = 0;

    constructor(url: string | URL, options?: WorkerOptions) {
      super(url, options);
      this.addEventListener('message', () => {
        this.#waiting -= 1;
        if (!this.#waiting && !start.shown) start.waited += performance.now() - asked;
      });
    }

    override postMessage(message: unknown): void {
      if (!this.#waiting) asked = performance.now();
      this.#waiting += 1;
      super.postMessage(message);
    }
  };
  new PerformanceObserver((list) => {
    const durations = list.getEntries().map(({ duration }) => duration);
    if (!start.shown) start.longestTask = Math.max(start.longestTask, ...durations);
  }).observe({ type: 'longtask', buffered: true });
  const observer = new MutationObserver(() => {
    if (!start.scripts.length && document.querySelector('#content > :not(.background)')) {
      const names = performance.getEntriesByType('resource').map(({ name }) => name);
      // A phone has its own database.
      start.scripts = names.filter((name) => name.endsWith('.js') && !/database-worker|sqlite/.test(name));
    }
    if (!document.querySelector('article')) return;
    observer.disconnect();
    // The next frame shows the records, and in the task after it the page can react to a touch.
    requestAnimationFrame(() =>
      setTimeout(() => {
        start.shown = performance.now();
        console.info(message);
      }),
    );
  });
  observer.observe(document, { childList: true, subtree: true });
}

/** Runs in the page. */
function parse(texts: string[]): number {
  const before = performance.now();
  for (const text of texts) JSON.parse(text);
  return performance.now() - before;
}
