import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createStoredBucket } from '../../app/stores/test-bucket';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import type { LogRow } from '../../offline/sql/log-row';
import { setDashboard, startDashlets } from '../test-dashboard';

let network: FakeNetwork;

const dashlet = (type: string) => ({ id: type, view: { type, label: type, module: 'Forecasts' } });

beforeEach(() => {
  network = startDashlets();
  setDashboard([dashlet('forecast-pareto'), dashlet('forecastdetails')], 'Opportunities');
});

/** Opens a dashlet on the dashboard of a deal that another screen loaded without its closing date. */
async function open(type: string): Promise<void> {
  app.controller.navigate(`Opportunities/o1/Dashboards/d1/${type}`);
  await network.answer('Opportunities/o1', { id: 'o1', name: 'Two ovens' });
}

test.each([
  ['forecast-pareto', 'ForecastWorksheets/chart/1893456000'],
  ['forecastdetails', 'TimePeriods/2030-01-01'],
])('%s shows the period in which the deal closes', async (type, address) => {
  await open(type);
  await network.answer('Opportunities/o1', { date_closed: '2030-01-01', date_closed_timestamp: 1893456000 });
  if (type === 'forecast-pareto') await network.answer('Forecasts/init', {});
  await network.next(address);
});

test('shows the new period of a deal that will close later', async () => {
  await open('forecastdetails');
  const answerDate = (date_closed: string) => network.answer('Opportunities/o1', { date_closed });
  await answerDate('2030-01-01');
  await network.answer('Forecasts/enum/selectedTimePeriod', { q1: 'Q1', q2: 'Q2' });
  await network.answer('TimePeriods/2030-01-01', { id: 'q1' });
  await network.answer('Forecasts/q1/progressRep', { quota_amount: 500, won_amount: 100 });
  await expect.element(page.getByText('€500.00')).toBeVisible();
  app.events.trigger('offline:tx:success', { tx: { _tx_bean_module: 'Opportunities' } as LogRow });
  // First the dashboard reads the deal, then the dashlet its closing date.
  await answerDate('2030-05-01');
  await answerDate('2030-05-01');
  await network.answer('Forecasts/enum/selectedTimePeriod', { q1: 'Q1', q2: 'Q2' });
  await network.answer('TimePeriods/2030-05-01', { id: 'q2' });
  await network.next('Forecasts/q2/progressRep');
});

test("shows an error instead of loading forever when the deal can't be read", async () => {
  await open('forecastdetails');
  await network.answer('Opportunities/o1', {}, 500);
  await expect.element(page.getByRole('button', { name: 'Try again' })).toBeVisible();
});

test('compares nothing with the quota if the user may not see the closed amount', async () => {
  vi.spyOn(app.acl, 'hasAccess').mockImplementation(
    (_action, _module, about) => about?.field !== 'likely_case',
  );
  setDashboard([dashlet('forecastdetails')]);
  app.controller.navigate('Dashboards/d1/forecastdetails');
  await network.answer('Forecasts/enum/selectedTimePeriod', { q1: 'Q1' });
  await network.answer('TimePeriods/current', { id: 'q1' });
  await network.answer('Forecasts/q1/progressRep', { quota_amount: 500, won_amount: 0, best_case: 80 });
  await expect.element(page.getByText('€500.00')).toBeVisible();
  const amounts = [...document.querySelectorAll('.fd__amount')].map(({ textContent }) => textContent);
  expect(amounts).toEqual(['€500.00', 'No access', '€0.00', 'No access', '€80.00']);
});

test('asks for the current period again after it has shown cached data of an earlier one', async () => {
  setDashboard([dashlet('forecast-pareto')]);
  app.offlineEnabled = true;
  app.tarvo.stores.dashlets = createStoredBucket();
  const filters = { timeperiod_id: 'q1', dataset: 'likely', group_by: 'forecast' };
  const chartData = {
    labels: { forecast: { include: 'Likely' } },
    'x-axis': [{ label: 'May', start_timestamp: 1, end_timestamp: 2 }],
    data: [{ forecast: 'include', date_closed_timestamp: 1, likely: 50 }],
  };
  await app.tarvo.stores.dashlets.set('forecast-pareto', { chartData, filters });
  app.controller.navigate('Dashboards/d1/forecast-pareto');
  const start = { defaultSelections: { timeperiod_id: { id: 'q2' } } };
  await network.answer('Forecasts/init', start);
  await network.answer('ForecastWorksheets/chart/q2', {}, 500);
  await expect.element(page.getByText(/latest available data/)).toBeVisible();
  app.events.trigger('network:changed');
  await network.answer('Forecasts/init', start);
  await network.next('ForecastWorksheets/chart/q2');
});

test('shows the largest deals by their worth, whatever their currency is', async () => {
  setDashboard([dashlet('bubblechart')]);
  app.controller.navigate('Dashboards/d1/bubblechart');
  const inKronor = Array.from({ length: 10 }, (_, index) => ({ owner: `Seller ${index}`, base_rate: 10 }));
  const records = [...inKronor, { owner: 'Anouk', base_rate: 1 }].map(({ owner, base_rate }, index) => ({
    id: owner,
    assigned_user_name: owner,
    date_closed: app.date().formatServer(true),
    ...{ amount: 9000 - index, likely_case: 9000 - index, base_rate },
  }));
  await network.answer('date_closed', { records });
  await expect.poll(() => document.querySelector('.fv-chart')?.textContent).toContain('Anouk');
  expect(document.querySelector('.fv-chart')?.textContent).not.toContain('Seller 9');
});

test.each([
  ['user', 'ForecastWorksheets', ['Forecast', 'Amount', 'Share']],
  ['group', 'ForecastManagerWorksheets', ['Amounts', 'Amount']],
])('names what a bar stands for in the forecast of a %s', async (visibility, module, names) => {
  app.user.set('is_manager', true);
  const { id, view } = dashlet('forecast-pareto');
  setDashboard([{ id, view: { ...view, visibility } }]);
  app.controller.navigate(`Dashboards/d1/${id}`);
  await network.answer('Forecasts/init', { defaultSelections: { timeperiod_id: { id: 'q1' } } });
  await network.answer(`${module}/chart/q1`, {
    labels: { forecast: { include: 'Counted on' }, dataset: { likely: 'Likely' } },
    'x-axis': [{ label: 'May', start_timestamp: 1, end_timestamp: 2 }],
    data: [{ name: 'Sally', forecast: 'include', date_closed_timestamp: 1, likely: 50, likely_adjusted: 60 }],
  });
  const getBar = () => document.querySelector('.fv-bar');
  await expect.poll(getBar).not.toBeNull();
  await userEvent.hover(getBar() ?? document.body);
  const captions = document.querySelectorAll('.xy-tooltip span');
  expect(Array.from(captions, ({ textContent }) => textContent)).toEqual(names);
});
