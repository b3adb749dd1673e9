import type { Page } from 'playwright';
import { type Figure, median } from './figures.ts';
import { bring, follow, forgetScreens, startMeter } from './measure.ts';

const RUNS = 9;
const PAGE = 20;

/** Opens the chart of a report from its tile, and scrolls the table of a long report. */
export async function measureReports(page: Page, openingList: number): Promise<Figure[]> {
  const [chart, table] = await page.evaluate(findReports);
  const measure = await startMeter(page);
  const measureScript = await startMeter(page, 'Script');

  const drawn: number[] = [];
  // The chart library loads with the first chart.
  for (let run = 0; run <= RUNS; run++) {
    await forgetScreens(page);
    await bring(page, '.dashlet__item', 1, () => follow(page, `#Dashboards/${chart?.dashboard}`));
    const tap = () => page.locator(`[data-dashlet-index="${chart?.index}"]`).click();
    const time = await measure(() => bring(page, '.fv-bar', 1, tap));
    if (run > 0) drawn.push(time);
  }

  await forgetScreens(page);
  const rows = '.data-table__body tr';
  await bring(page, rows, PAGE, () => follow(page, `#Dashboards/${table?.dashboard}/${table?.id}`));
  const times: number[] = [];
  for (let count = PAGE; count < 500 + RUNS * PAGE; count += PAGE) {
    const more = () => page.evaluate(tapMore);
    times.push(await measureScript(() => bring(page, rows, count + PAGE, more)));
  }
  return [
    {
      what: 'Opening the chart of a report from its tile',
      value: median(drawn),
      unit: 'ms',
      yardstick: { what: 'opening a list of 20', value: openingList },
      goal: 5,
    },
    {
      what: 'Script for a further page of a report at 500 rows',
      value: median(times.slice(-RUNS)),
      unit: 'ms',
      yardstick: { what: 'at 20 rows', value: median(times.slice(0, RUNS)) },
      goal: 2,
    },
  ];
}

/** Taps in the page itself. Playwright's own taps take longer with each row. */
function tapMore(): void {
  document.querySelector<HTMLElement>('.report-table__more')?.click();
}

/** Runs in the page: finds a bar chart and a table with many rows. */
function findReports() {
  const { dashboards } = Reflect.get(window, 'app').tarvo;
  const places = dashboards.getDashboards().flatMap(({ id }: { id: string }) =>
    dashboards
      .getDashboardDashlets(id)
      .map((dashlet: { id: string; view: Record<string, string> }, index: number) => ({
        dashboard: id,
        id: dashlet.id,
        index,
        report: dashlet.view.saved_report_id ?? dashlet.view.reportId,
      })),
  );
  return ['deals-by-stage', 'account-list'].map((report) =>
    places.find((place: { report?: string }) => place.report === report),
  );
}
