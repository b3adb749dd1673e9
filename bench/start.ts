import { gzipSync } from 'node:zlib';
import type { Page } from 'playwright';
import { enter } from '../tests/sign-in.ts';
import { getMedian, inMilliseconds, repeat } from './measure.ts';

/** From a stored login to the first screen on which the user can do something. */
export async function measureStart(page: Page): Promise<Record<string, string>> {
  await page.goto('/');
  const metadata = page.waitForResponse((answer) => answer.url().includes('/metadata'));
  await enter(page);
  const text = await (await metadata).text();
  await page.locator('article').first().waitFor();

  await page.addInitScript(watchStart);
  await restart(page);
  const scripts = await page.evaluate(() => Array.from(document.scripts, ({ src }) => src).filter(Boolean));
  const sizes = await Promise.all(scripts.map(getCompressedSize));

  const starts = await repeat(() => restart(page));
  const longestTask = getMedian(starts.map((start) => start.longestTask));
  const parseTimes = await repeat(() => page.evaluate(parseText, text));
  return {
    'Start with a stored login, until the first screen': inMilliseconds(
      getMedian(starts.map(({ firstScreen }) => firstScreen)),
    ),
    'its longest task': longestTask ? inMilliseconds(longestTask) : 'less than 50 ms',
    'beside: parsing the same metadata': inMilliseconds(getMedian(parseTimes)),
    'Compressed script before that screen (limit 350 kB)':
      `${Math.round(sizes.reduce((a, b) => a + b) / 1000)} kB`.padStart(8),
  };
}

async function getCompressedSize(address: string): Promise<number> {
  const answer = await fetch(address);
  return gzipSync(await answer.text()).length;
}

interface Start {
  firstScreen: number;
  longestTask: number;
}

async function restart(page: Page): Promise<Start> {
  await page.reload();
  const start = await page.waitForFunction(
    () => Reflect.get(window, 'start').firstScreen && Reflect.get(window, 'start'),
  );
  return start.jsonValue();
}

/** Runs in the page before the app. */
function watchStart(): void {
  const start: Start = { firstScreen: 0, longestTask: 0 };
  Object.assign(window, { start });
  // A browser that is measured sends every line of the log away, which takes longer than many a screen.
  console.log = () => {};
  const tasks = new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) start.longestTask = Math.max(start.longestTask, duration);
  });
  tasks.observe({ type: 'longtask', buffered: true });
  const pages = new MutationObserver(() => {
    if (!document.querySelector('article')) return;
    pages.disconnect();
    // When the frame with the records is there.
    requestAnimationFrame(() => setTimeout(() => (start.firstScreen = performance.now())));
  });
  pages.observe(document, { childList: true, subtree: true });
}

function parseText(text: string): number {
  const start = performance.now();
  JSON.parse(text);
  return performance.now() - start;
}
