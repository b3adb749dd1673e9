/*
 * Times the opening of one account record, first at rest and then while the page synchronizes its
 * callers. The calls go back and forth: this process starts the synchronization in the page, then
 * asks for its state before each further opening and stops when it is complete. The resting time
 * has to come first, because nothing here ends a synchronization once it runs.
 */
import type { Page } from 'playwright';
import { signInAt } from '../server/test-client.ts';
import type { App } from '../src/framework/app.ts';
import { type Figure, median } from './figures.ts';
import { measureScreen, repeat } from './measure.ts';

/** Opens a record again and again while the phone stores the names of 10,000 callers. */
export async function measureCallers(page: Page): Promise<Figure[]> {
  const user = await signInAt(new URL(page.url()).origin, 'max');
  const [id] = await user.ids('GET Accounts');
  const record = { address: `#Accounts/${id}`, selector: '.record-summary__fields', count: 1 };
  const idle = await repeat(page, (each) => measureScreen(each, record));
  await page.evaluate(fetchCallers);
  const during: number[] = [];
  // The number of runs isn't fixed, but follows from how long the synchronization lasts.
  while (await page.evaluate(isFetching)) during.push(await measureScreen(page, record));
  return [
    {
      what: 'Opening a record while callers are fetched',
      value: median(during),
      unit: 'ms',
      yardstick: { what: 'at rest', value: idle },
      goal: 2,
    },
  ];
}

// These functions run in the page, and use the global `app` like extensions.

function fetchCallers(): void {
  localStorage.setItem('phone:callers', 'named');
  const { callerId } = Reflect.get(window, 'app') as App;
  // The promise isn't returned, so `page.evaluate` comes back at once and the record can be opened
  // in the meantime.
  callerId?.synchronize();
}

function isFetching(): boolean {
  const { callerId } = Reflect.get(window, 'app') as App;
  // An error isn't `complete`, so without this the loop in `measureCallers` would go on forever.
  if (callerId?.status === 'error') throw new Error("The callers can't be fetched");
  return callerId?.status !== 'complete';
}
