/*
 * Draws bar charts in a second tab of the same browser context, and measures how long each keeps
 * that tab busy. A chart of 12 groups is compared with the time for opening a record, which the
 * caller passes in, and one of 200 groups with one of 20, both drawn here. Each drawing replaces
 * the one before, so that charts don't pile up.
 */
import type { Page } from 'playwright';
import { type Figure, median } from './figures.ts';
import { startMeter } from './measure.ts';

const RUNS = 11;

/** Draws bar charts on the gallery page, where the chart library is loaded. */
export async function measureCharts(page: Page, openingRecord: number): Promise<Figure[]> {
  const gallery = await page.context().newPage();
  await gallery.goto('/gallery?data=empty');
  await gallery.waitForFunction('window.fravel');
  const measure = await startMeter(gallery);
  const draw = async (groups: number) => {
    const times: number[] = [];
    for (let run = 0; run < RUNS; run += 1) times.push(await measure(() => drawBars(gallery, groups)));
    return median(times);
  };
  // Draws once without measuring, so that the costs of a first drawing don't fall into the first
  // series.
  await drawBars(gallery, 12);
  const usual = await draw(12);
  const few = await draw(20);
  // Ten times as many groups as in `few`, so growth in proportion gives a ratio of 10. The goal of
  // 15 leaves room for half as much again.
  const many = await draw(200);
  await gallery.close();
  return [
    {
      what: 'A chart of 12 groups with 4 bars',
      value: usual,
      unit: 'ms',
      yardstick: { what: 'opening a record', value: openingRecord },
      goal: 4,
    },
    {
      what: 'One of 200 groups',
      value: many,
      unit: 'ms',
      yardstick: { what: 'of 20 groups', value: few },
      goal: 15,
    },
  ];
}

/** Draws a new chart with axes and a legend, and waits until it is on the screen. */
function drawBars(page: Page, groups: number): Promise<void> {
  return page.evaluate((count) => {
    const place = document.createElement('div');
    place.className = 'fv-chart';
    const element = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
    element.classList.add('fravel');
    place.append(element);
    document.querySelector('main')?.replaceChildren(place);
    // The bars are between 1 and 7 high, and shift by one with each series: in the group with
    // index 6, North has 6 % 7 + 1 = 7 and East has 7 % 7 + 1 = 1.
    const data = {
      properties: { groups: Array.from({ length: count }, (_, group) => ({ label: `Week ${group + 1}` })) },
      data: ['North', 'East', 'South', 'West'].map((key, series) => ({
        key,
        values: Array.from({ length: count }, (_, group) => ({
          x: group + 1,
          y: ((group + series) % 7) + 1,
        })),
      })),
    };
    // The chart function expects a selection. This object has just the `each` it needs, which
    // calls the drawing function with the element as `this`.
    window.fravel?.charts.multibarChart()({ each: (draw) => draw.call(element, data) });
    // The first callback runs before its frame is painted, so only the second one knows that a
    // frame with the chart has passed.
    return new Promise<void>((resolve) =>
      requestAnimationFrame(() => requestAnimationFrame(() => resolve())),
    );
  }, groups);
}
