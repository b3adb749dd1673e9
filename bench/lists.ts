/*
 * Takes the contacts list through its life: opened from scratch, extended by scrolling, covered by
 * the menu, left for a record and returned to. The phases build on each other, because the long
 * list that scrolling leaves behind is the one used for the menu and the return. Times of the long
 * list are compared with those of a short one, taken in the first loop.
 */
import type { Page } from 'playwright';
import { type Figure, median } from './figures.ts';
import { bring, copyByHand, follow, forgetScreens, startMeter } from './measure.ts';

const RUNS = 11;
const PAGE = 20;

/** Opens a list from scratch each time, then scrolls through a long one, and returns to it from a record. */
export async function measureLists(page: Page): Promise<Figure[]> {
  const measure = await startMeter(page);
  // The browser's own share grows with the length of a list, for plain rows as well.
  const measureScript = await startMeter(page, 'Script');
  const open = () => bring(page, 'article', PAGE, () => follow(page, '#Contacts'));
  // `count` is the number of rows already there, so this waits for one page more.
  const append = (count: number) => bring(page, 'article', count + PAGE, () => page.evaluate(scrollToEnd));

  const opened: number[] = [];
  const copied: number[] = [];
  const second: number[] = [];
  const later: number[] = [];
  const menuOverFew: number[] = [];
  const menuOverMany: number[] = [];
  const back: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    await forgetScreens(page);
    opened.push(await measure(open));
    menuOverFew.push(await measure(() => page.evaluate(useMenu)));
    // Comes after the menu, because it replaces the app's rows with copies that have no event
    // listeners.
    copied.push(await measure(() => copyByHand(page, ':has(> article)')));
    // Drops the copied rows. The next page has to be added to a list that the app itself has
    // drawn.
    await forgetScreens(page);
    await open();
    second.push(await measureScript(() => append(PAGE)));
  }
  // The last run left two pages. From 40 rows, the first loop goes on to exactly 500.
  let count = 2 * PAGE;
  for (; count < 500; count += PAGE) await append(count);
  // `end` is worked out once, while `count` moves on: from 500 to 720 in 11 steps of 20.
  for (const end = count + RUNS * PAGE; count < end; count += PAGE) {
    later.push(await measureScript(() => append(count)));
  }

  for (let run = 0; run < RUNS; run++) menuOverMany.push(await measure(() => page.evaluate(useMenu)));

  let drawn = 0;
  for (let run = 0; run < RUNS; run++) {
    await page.evaluate(rememberElements);
    await bring(page, '.record-summary__fields', 1, () => page.evaluate(openLastRow));
    back.push(await measure(() => bring(page, 'article', PAGE, () => page.goBack())));
    // Keeps the worst run. As reaching a goal counts as a miss, a goal of 1 means that not a
    // single element may be new.
    drawn = Math.max(drawn, await page.evaluate(countNewElements));
  }

  return [
    {
      what: 'Opening a list of 20',
      value: median(opened),
      unit: 'ms',
      yardstick: { what: 'the same rows by plain DOM code', value: median(copied) },
      goal: 4,
    },
    {
      what: 'Script for a further page at 500 rows',
      value: median(later),
      unit: 'ms',
      yardstick: { what: 'at 20 rows', value: median(second) },
      goal: 1.5,
    },
    {
      what: 'Opening and closing the menu over 500 rows',
      value: median(menuOverMany),
      unit: 'ms',
      yardstick: { what: 'over 20 rows', value: median(menuOverFew) },
      goal: 3,
    },
    {
      what: 'Coming back to 500 rows',
      value: median(back),
      unit: 'ms',
      yardstick: { what: 'opening 20', value: median(opened) },
    },
    { what: 'Elements redrawn for it', value: drawn, goal: 1 },
  ];
}

// These functions run in the page.

/** Opens the main menu, and closes it when it has been painted. */
async function useMenu(): Promise<void> {
  // The callback of a frame runs before the frame is painted, and the timeout set in it after
  // that.
  const paint = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  document.querySelector<HTMLElement>('.menuBtn')?.click();
  await paint();
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  await paint();
}

function openLastRow(): void {
  const rows = document.getElementsByTagName('article');
  rows[rows.length - 1]?.click();
}

function rememberElements(): void {
  // Kept on `window`, because separate `page.evaluate` calls share no variables. The weak set
  // doesn't hold on to elements that the app drops.
  Object.assign(window, { known: new WeakSet(document.querySelectorAll('#content *')) });
}

function countNewElements(): number {
  const known = Reflect.get(window, 'known');
  // Compares elements by identity: one that was put back is known, but one rebuilt with the same
  // content counts as new.
  return Array.from(document.querySelectorAll('#content *')).filter((element) => !known.has(element)).length;
}

function scrollToEnd(): void {
  const rows = document.getElementsByTagName('article');
  rows[rows.length - 1]?.scrollIntoView();
}
