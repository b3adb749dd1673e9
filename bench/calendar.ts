import type { Page } from 'playwright';
import { type Figure, median } from './figures.ts';
import { bring, follow, forgetScreens, startMeter } from './measure.ts';

const RUNS = 11;
const PER_DAY = 5;
const ACTIVITIES = 150;
const HOUR = 3_600_000;

/** Five activities a day, some at the same time, for the given number of days, up to 150. */
function createEvents({ startDate, endDate }: { startDate: string; endDate: string }) {
  const hours = (Date.parse(endDate) - Date.parse(startDate)) / HOUR;
  const count = Math.min(ACTIVITIES, Math.round(hours / 24) * PER_DAY);
  return Array.from({ length: count }, (_, index) => {
    const start =
      Date.parse(startDate) + (Math.floor(index / PER_DAY) * 24 + 9 + (index % PER_DAY) / 2) * HOUR;
    const [from, to] = [start, start + HOUR].map((time) => new Date(time).toISOString());
    return { id: `e${index}`, module: 'Calls', title: `Call ${index}`, start: from, end: to };
  });
}

/** Opens a full month from scratch each time, and then goes from day to day. */
export async function measureCalendar(page: Page, openingList: number): Promise<Figure[]> {
  await page.route('**/Calendar/getEvents*', (route) =>
    route.fulfill({ json: { data: createEvents(route.request().postDataJSON()) } }),
  );
  const measure = await startMeter(page);
  const open = () =>
    bring(page, '.calendar-list .calendar-activity-bar', ACTIVITIES, () => follow(page, '#Calendar'));
  await open();
  const opened: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    await forgetScreens(page);
    opened.push(await measure(open));
  }
  const openDay = (index: number) =>
    bring(page, '.timeline__place', PER_DAY, () => page.evaluate(pickDay, index));
  await bring(page, '.timeline__place', PER_DAY, () => page.evaluate(showDay));
  // The first day of the week is already open, so the app draws nothing.
  await page.evaluate(pickDay, 0);
  await page.waitForTimeout(500);
  const moved: number[] = [];
  for (let run = 0; run < RUNS; run++) moved.push(await measure(() => openDay((run % 6) + 1)));
  await page.unroute('**/Calendar/getEvents*');

  const yardstick = { what: 'opening a list of 20', value: openingList };
  return [
    { what: 'Opening an agenda of 150 activities', value: median(opened), unit: 'ms', yardstick, goal: 5 },
    { what: 'The next day of the timeline', value: median(moved), unit: 'ms', yardstick, goal: 2 },
  ];
}

function showDay(): void {
  document.querySelector<HTMLElement>('[data-action="day"]')?.click();
}

/** Selects a day of the visible week. */
function pickDay(index: number): void {
  const days = [...document.querySelectorAll<HTMLElement>('.calendar-week-scroller .snap-scroller__item')];
  const selected = days.findIndex((day) => day.ariaPressed === 'true');
  days[selected - (selected % 7) + index]?.click();
}
