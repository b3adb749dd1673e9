import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';
import { median } from './figures.ts';

/** A page is done after this many milliseconds without a change. */
const REST = 200;
const REPEATS = 11;
/** After this many milliseconds, a screen won't appear any more. */
const PATIENCE = 120_000;

/** The address of a screen, and how many elements it must have. */
interface Screen {
  address: string;
  selector: string;
  count: number;
}

/**
 * Returns a function that measures for how many milliseconds an action and its consequences keep the page busy: in
 * total, or with scripts only.
 */
export async function startMeter(page: Page, part: 'Task' | 'Script' = 'Task') {
  const session = await page.context().newCDPSession(page);
  // Uses the CPU time of the page's own thread, so that other processes on the machine don't count.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const readWork = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === `${part}Duration`)?.value ?? Number.NaN);
  };
  return async (action: () => Promise<unknown>): Promise<number> => {
    await session.send('HeapProfiler.collectGarbage');
    const before = await readWork();
    await action();
    return (await readWork()) - before;
  };
}

/**
 * Waits in the page itself until an action has created that many elements: checking from outside would add to the
 * measured time.
 */
export async function bring(page: Page, selector: string, count: number, action: () => Promise<unknown>) {
  const isThere = page.evaluate(
    ([wanted, least, rest]) =>
      new Promise<void>((resolve) => {
        const observer = new MutationObserver(() => {
          if (document.querySelectorAll(wanted).length < least) return;
          observer.disconnect();
          setTimeout(resolve, rest);
        });
        observer.observe(document.body, { childList: true, subtree: true });
      }),
    [selector, count, REST] as const,
  );
  await action();
  await expectSoon(page, selector, isThere);
}

/** Fails if the elements don't appear. Otherwise the whole run would wait forever. */
export function expectSoon<Result>(page: Page, selector: string, isThere: Promise<Result>): Promise<Result> {
  const isLate = wait(PATIENCE, undefined, { ref: false }).then((): never => {
    throw new Error(`"${selector}" has not appeared on ${page.url()}`);
  });
  return Promise.race([isThere, isLate]);
}

/** Opens a screen like a link. */
export function follow(page: Page, address: string): Promise<void> {
  return page.evaluate((hash) => {
    location.hash = hash;
  }, address);
}

/** Leaves only a small screen in the app, as when the device runs out of memory. */
export async function forgetScreens(page: Page): Promise<void> {
  const isOpen = await page.locator('.page__about').isVisible();
  if (!isOpen) await bring(page, '.page__about', 1, () => follow(page, '#About'));
  await page.evaluate(() => document.dispatchEvent(new Event('memoryWarning')));
}

/** Leaves a form that would otherwise ask whether to discard what was entered, and so stay open. */
export async function discardForm(page: Page): Promise<void> {
  for (const name of ['Cancel', 'Discard']) await page.getByRole('button', { name }).click();
}

/** Adds the same elements to the page again, with plain DOM code. */
export function copyByHand(page: Page, selector: string): Promise<void> {
  return page.evaluate(
    ([wanted, rest]) => {
      const copy = (node: Node): Node => {
        if (!(node instanceof Element)) return document.createTextNode(node.textContent ?? '');
        const element = document.createElement(node.tagName);
        for (const { name, value } of node.attributes) element.setAttribute(name, value);
        element.append(...Array.from(node.childNodes, copy));
        return element;
      };
      const original = document.querySelector(wanted);
      if (original) original.replaceWith(copy(original));
      return new Promise<void>((resolve) => setTimeout(resolve, rest));
    },
    [selector, REST] as const,
  );
}

/** The median of several runs. */
export async function repeat(page: Page, measure: (page: Page) => Promise<number>): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < REPEATS; run++) times.push(await measure(page));
  return median(times);
}

/** Measures a screen that the app has to build from scratch. */
export async function measureScreen(page: Page, screen: Screen): Promise<number> {
  await forgetScreens(page);
  return openScreen(page, screen);
}

/**
 * Measures how long it takes until a screen has its elements. Uses real time, because other processes do part of the
 * work.
 */
function openScreen(page: Page, screen: Screen): Promise<number> {
  const opening = page.evaluate(
    ({ address, selector, count }) =>
      new Promise<number>((resolve) => {
        const start = performance.now();
        const observer = new MutationObserver(() => {
          if (document.querySelectorAll(selector).length < count) return;
          observer.disconnect();
          resolve(performance.now() - start);
        });
        observer.observe(document.body, { childList: true, subtree: true });
        location.hash = address;
      }),
    screen,
  );
  return expectSoon(page, screen.selector, opening);
}
