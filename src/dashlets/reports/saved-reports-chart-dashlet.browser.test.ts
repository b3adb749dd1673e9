import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createStoredBucket } from '../../app/stores/test-bucket';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import type { LogRow } from '../../offline/sql/log-row';
import { DashletView } from '../base/dashlet-view';
import { interrupt, setDashboard, startDashlets } from '../test-dashboard';
import { ReportChartView } from './report-chart-view';
import { SavedReportsChartDashlet } from './saved-reports-chart-dashlet';

const answer = {
  reportData: { module: 'Opportunities', group_defs: [] },
  chartData: {
    properties: [{ type: 'vertical group by chart' }],
    label: ['High', 'Low'],
    values: [
      { label: 'New', values: [3, 1] },
      { label: 'Won', values: [4, 2] },
    ],
  },
};

/** Returns the number of distinct bar positions. */
const getPlaces = () => {
  const starts = [...document.querySelectorAll('.fv-bar')].map((bar) => bar.getBoundingClientRect().left);
  return new Set(starts.map(Math.round)).size;
};

/** One number for each stage. */
const plain = {
  reportData: { module: 'Opportunities', group_defs: [] },
  chartData: {
    properties: [{ type: 'bar chart' }],
    label: ['New', 'Won'],
    values: [
      { label: 'New', values: [3] },
      { label: 'Won', values: [4] },
    ],
  },
};

async function openReport(network: FakeNetwork, settings: object, given: object = answer): Promise<void> {
  const view = { type: 'saved-reports-chart', label: 'Deals', saved_report_id: 'r1', ...settings };
  setDashboard([{ id: 'x', view }], 'Accounts');
  app.controller.navigate('Accounts/a1/Dashboards/d1/x');
  await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour Bakery' });
  await network.answer('Reports/r1/chart', given);
}

test.each([
  ['on each other', {}, 2],
  ['beside each other, as the administrator has set', { stacked: '0', margin: { left: 30 } }, 4],
])('the bars of a report stand %s', async (_how, settings, places) => {
  await openReport(startDashlets(), settings);
  await expect.poll(getPlaces).toBe(places);
});

test.each([
  ['in one color, with tooltips', {}, 1, true],
  ['in the colors of the report, without tooltips', { reportView: '1', show_tooltips: '0' }, 2, false],
])('the bars of a report with one number for each group are %s', async (_how, settings, colors, hasTips) => {
  await openReport(startDashlets(), settings, plain);
  await expect.poll(() => document.querySelectorAll('.fv-bars-wrap .fv-series').length).toBe(colors);
  // The chart is drawn again once its place has a size.
  const point = () => {
    document.querySelector('.fv-bar')?.dispatchEvent(new MouseEvent('mouseover', { bubbles: true }));
    return document.querySelector('.xy-tooltip') !== null;
  };
  await expect.poll(point).toBe(hasTips);
});

test('the keyboard opens the records behind a bar', async () => {
  const network = startDashlets();
  await openReport(network, {});
  const bar = page.getByRole('button', { name: /New.*High|High.*New/ });
  await expect.element(bar).toBeVisible();
  bar.element().focus();
  await userEvent.keyboard('{Enter}');
  await network.next('Reports/r1/records');
});

test('opens the records behind a bar across both panes of a tablet', async () => {
  const network = startDashlets();
  app.isTablet = true;
  await openReport(network, {});
  await expect.poll(getPlaces).toBe(2);
  expect(document.body.classList.contains('show-content-child')).toBe(true);
  document.querySelector('.fv-bar')?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  await network.next('Reports/r1/records');
  expect(document.body.classList.contains('show-content-child')).toBe(false);
});

test('Back and Up lead from a record to the list behind a bar as the user has left it, and from there to the chart', async () => {
  const network = startDashlets();
  await openReport(network, {});
  await expect.poll(getPlaces).toBe(2);
  const openList = () =>
    document.querySelector('.fv-bar')?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  openList();
  const records = [{ id: 'o1', _module: 'Opportunities', name: 'Oven line' }];
  const answerList = () => network.answer('Reports/r1/records', { records, next_offset: -1 });
  await answerList();
  const deal = page.getByRole('article').getByText('Oven line');
  const openDeal = async () => {
    await deal.click();
    await network.answer('Opportunities/o1', records[0]);
    await expect.element(deal).not.toBeInTheDocument();
  };
  for (const leave of ['goBack', 'goUp'] as const) {
    await openDeal();
    app.controller[leave]();
    await expect.element(deal).toBeVisible();
    // The user may have moved the deal to another bar.
    await answerList();
  }
  // As after an action in the list, such as deleting a deal.
  app.controller.layoutManager.noteChange({ module: 'Opportunities' });
  app.controller.goBack();
  await expect.element(deal).not.toBeInTheDocument();
  await network.answer('Reports/r1/chart', answer);
  openList();
  await answerList();
  interrupt();
  await answerList();
  for (const leave of ['goBack', 'goUp'] as const) {
    await openDeal();
    interrupt();
    await network.answer('Opportunities/o1', records[0]);
    app.controller[leave]();
    await answerList();
    await expect.element(deal).toBeVisible();
  }
  app.controller.goBack();
  await expect.element(deal).not.toBeInTheDocument();
  expect(app.controller.layoutManager.isDynamicLayoutLoaded()).toBe(false);
});

test('the way back from the list behind a bar leaves out a record that the user has deleted', async () => {
  const network = startDashlets();
  await openReport(network, {});
  await expect.poll(getPlaces).toBe(2);
  document.querySelector('.fv-bar')?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  await network.answer('Reports/r1/records', { records: [], next_offset: -1 });
  app.navigation.manager.forbidStep({ modelId: 'a1' });
  app.controller.goUp();
  await expect.poll(() => location.hash).toBe('#Accounts');
});

class FiscalReports extends SavedReportsChartDashlet {
  override getFiscalStartDate(): string {
    return '2020-04-01';
  }
}

test.each([
  ['saved-reports-chart', FiscalReports, '2026-4-1'],
  ['report-dashlet', FiscalReports, '2026-4-1'],
  // The extension's dashlet has nothing in common with the app's.
  ['report-dashlet', DashletView, '2026-1-1'],
])('an extension can say when the fiscal year starts (%s, %o)', async (type, dashlet, start) => {
  const network = startDashlets();
  app.customizationApi.register(dashlet, { metadataType: 'saved-reports-chart' });
  const group_defs = [{ name: 'date_closed', table_key: 'self', column_function: 'fiscalQuarter' }];
  const chartData = { ...plain.chartData, values: [{ label: 'Q1 2026', values: [3] }], label: ['Q1 2026'] };
  const view = { type, reportId: 'r1', saved_report_id: 'r1', chartType: 'vBarF' };
  setDashboard([{ id: 'x', view }]);
  app.controller.navigate('Dashboards/d1/x');
  if (type === 'report-dashlet') await network.answer('Reports/r1/filter', {});
  await network.answer('Reports/r1/chart', {
    reportData: { module: 'Opportunities', group_defs },
    chartData,
  });
  await expect.poll(getPlaces).toBe(1);
  document.querySelector('.fv-bar')?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect(decodeURIComponent((await network.next('Reports/r1/records')).url)).toContain(start);
});

test('opens the right records after somebody has grouped the report by another field', async () => {
  const network = startDashlets();
  setDashboard([{ id: 'x', view: { type: 'saved-reports-chart', saved_report_id: 'r1' } }]);
  app.controller.navigate('Dashboards/d1/x');
  const answerGroupedBy = async (name: string, options: object) => {
    const reportData = { module: 'Opportunities', group_defs: [{ name, table_key: 'self' }] };
    await network.answer('Reports/r1/chart', { ...plain, reportData });
    await network.answer(`Opportunities/enum/${name}`, options);
  };
  await answerGroupedBy('sales_stage', { Prospecting: 'New', Closed: 'Won' });
  await expect.poll(getPlaces).toBe(2);
  app.events.trigger('offline:tx:success', { tx: { _tx_bean_module: 'Opportunities' } as LogRow });
  await answerGroupedBy('opportunity_type', { first: 'New', second: 'Won' });
  await expect.poll(getPlaces).toBe(2);
  document.querySelector('.fv-bar')?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect((await network.next('Reports/r1/records')).url).toContain('=first');
});

test('asks for the chart of a report in the order of its table, under both names of the order', async () => {
  const network = startDashlets();
  const orderBy = [{ name: 'amount', sort_dir: 'd' }];
  const source = { id: 'r1', load: async () => {}, state: { orderBy } };
  const meta = { id: 'x', view: { type: 'report-dashlet' } };
  app.view.createView({ name: ReportChartView, meta, source } as never).loadData();
  const { body } = await network.next('Reports/r1/chart');
  expect(JSON.parse(String(body))).toMatchObject({ orderBy, summaryOrderBy: orderBy });
});

test('the chart of a report, its table and the records behind a bar have the same conditions', async () => {
  const network = startDashlets();
  const filtersDef = { Filter_1: { operator: 'AND', 0: { name: 'sales_stage', input_name0: ['New'] } } };
  const view = {
    type: 'report-dashlet',
    reportId: 'r1',
    reportType: 'tabular',
    chartType: 'vBarF',
    filtersDef,
  };
  setDashboard([{ id: 'x', view }]);
  app.controller.navigate('Dashboards/d1/x');
  await network.answer('Reports/r1/filter', {});
  const { body, answer: send } = await network.next('Reports/r1/chart');
  expect(JSON.parse(String(body))).toMatchObject({ filtersDef });
  await send(answer);
  await expect.poll(getPlaces).toBe(2);
  document.querySelector('.fv-bar')?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  const { searchParams } = new URL((await network.next('Reports/r1/records')).url, location.href);
  expect(searchParams.get('filtersDef[Filter_1][0][name]')).toBe('sales_stage');
  app.controller.goBack();
  await page.getByRole('button', { name: 'Table' }).click();
  const table = await network.next('retrieveSavedReportsRecords');
  expect(JSON.parse(String(table.body))).toMatchObject({ filtersDef });
});

test('shows no cached chart for other conditions than the current ones', async () => {
  const network = startDashlets();
  app.offlineEnabled = true;
  app.tarvo.stores.dashlets = createStoredBucket();
  const open = async (stage: string, given: object, status?: number) => {
    const filtersDef = { Filter_1: { operator: 'AND', 0: { name: 'sales_stage', input_name0: [stage] } } };
    const view = { type: 'report-dashlet', reportId: 'r1', chartType: 'vBarF', filtersDef };
    setDashboard([{ id: 'x', view }]);
    interrupt();
    app.controller.navigate('Dashboards/d1/x');
    await network.answer('Reports/r1/filter', {});
    await network.answer('Reports/r1/chart', given, status);
  };
  await open('New', answer);
  await expect.poll(getPlaces).toBe(2);
  await open('Won', {}, 500);
  await expect.element(page.getByText('This could not be loaded.')).toBeVisible();
  await open('New', {}, 500);
  await expect.poll(getPlaces).toBe(2);
});

test("shows the options above a chart in the user's language", async () => {
  const network = startDashlets();
  Object.assign(app.metadata.getStrings('app_strings'), { LBL_CHART_STACKED: 'Gestapelt' });
  await openReport(network, { show_controls: '1' });
  await expect.element(page.getByText('Gestapelt')).toBeVisible();
});
