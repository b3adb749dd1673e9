/*
 * Runs real dashlet views in a browser page and checks what the user sees when answers arrive,
 * come from the cache, are empty or fail. Most tests go through `open`, which creates a new
 * `Sales` view on the same dashlet id, so a second call acts like a return to the dashboard: the
 * view object is new, but the cache and the stored choices remain. The mock `load` decides how the
 * server answers, and `currentQuarter` and `quarters` decide which filters it offers. A test must
 * set these before the load that should see them. Extensions that load with callbacks get classes
 * of their own within their tests.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { createStoredBucket } from '../../app/stores/test-bucket';
import { FetchPromise } from '../../framework/api/fetch-promise';
import { createRefusal } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import dashlets from '..';
import { ChartDashletView } from './chart-dashlet-view';
import { DonutChartDashlet } from './donut-chart-dashlet';

const load = vi.fn<() => Promise<{ text?: string }>>();

const QUARTERS = { q1: 'January', q2: 'April', q3: 'July' };
let currentQuarter = 'q1';
let quarters: object = QUARTERS;

/** Shows text instead of a chart. */
class Sales extends ChartDashletView<{ text?: string }> {
  /**
   * Skips the chart library, which `loadData` would otherwise await together with the data.
   * `charts` stays unset, so this class must not use the amount formatter that needs it.
   */
  override async loadCode(): Promise<void> {}

  override async prepareFilters(): Promise<void> {
    const options = { ...quarters };
    // Reads `currentQuarter` when the filters are prepared, so a later change has no effect until
    // a new view, a new day or `forgetFilters` makes them load again.
    this.offerFilters([{ name: 'quarter', type: 'enum', options }], { quarter: currentQuarter });
  }

  get quarter(): unknown {
    return this.viewState.filters.get('quarter');
  }

  override fetchData(): Promise<{ text?: string }> {
    return load();
  }

  override showData({ text = '' }: { text?: string }): boolean {
    this.$('.fv-chart').text(text);
    // False would mean that there is nothing to draw, and the dashlet would show its notice for
    // empty data.
    return true;
  }
}

beforeEach(() => {
  startScreens();
  enterArea(dashlets);
  app.offlineEnabled = true;
  // A new bucket for each test keeps answers cached by an earlier one out of `#recall`. Views
  // within one test share it.
  app.tarvo.stores.dashlets = createStoredBucket();
  document.querySelector('#content')?.replaceChildren();
  load.mockReset();
  currentQuarter = 'q1';
  quarters = QUARTERS;
});

async function open(recordId: string): Promise<Sales> {
  const parentModel = app.data.createBean('Accounts', { id: recordId });
  // The cache key is this id alone. The record's id is stored inside the entry and compared on
  // recall, so `a2` finds the entry of `a1` but doesn't use it.
  const meta = { id: 'd1', view: { type: 'sales' } };
  const view = app.view.createView({ name: Sales, meta, parentModel });
  document.querySelector('#content')?.replaceChildren(view.el);
  view.render();
  await view.loadData();
  return view;
}

/**
 * Status 0 stands for a server that can't be reached, so the cache may step in. A status listed in
 * `REFUSED`, such as 403, rules the cache out.
 */
const fail = (status: number) => load.mockRejectedValue(createRefusal(status));

test('shows the cached data of the record when offline, and how old it is', async () => {
  load.mockResolvedValue({ text: '12 won' });
  await open('a1');
  fail(0);
  await open('a1');
  await expect.element(page.getByText('12 won')).toBeVisible();
  await expect.element(page.getByText(/latest available data \(a few seconds ago\)/)).toBeVisible();
  await open('a2');
  await expect.element(page.getByText('This could not be loaded.')).toBeVisible();
});

test('shows no cached amounts in another currency than that for which they were loaded', async () => {
  load.mockResolvedValue({ text: '250,000' });
  await open('a1');
  fail(0);
  const former = app.user.getPreference('currency_id');
  // The second pass, with the former currency, proves that the mismatch in the first only hid the
  // entry and didn't delete it.
  for (const [currency_id, isShown] of [
    ['usd', false],
    [former, true],
  ] as const) {
    app.user.set({ preferences: { ...app.user.get('preferences'), currency_id } });
    await open('a1');
    expect(document.body.textContent.includes('250,000')).toBe(isShown);
  }
});

test('draws the chart of an extension that loads with callbacks', async () => {
  const steps: string[] = [];
  const sizes: string[] = [];
  class OldDashlet extends ChartDashletView {
    override chart = { render() {}, dispatch: { call() {} } };
    override loadInitData(callback: (error: unknown) => void): void {
      steps.push('init');
      // `fetchData` waits for this call before it asks for data, so without it the load would
      // never end.
      callback(null);
    }
    override loadChartData(callback: (error: unknown, answer?: unknown) => void): void {
      this.apiCall('read', 'sales', null, {
        success: (answer) => callback(null, answer),
        error: callback,
      });
    }
    override loadDataSuccess(answer: object): void {
      steps.push('answer');
      super.loadDataSuccess(answer);
    }
    override prepareChartObject(): void {
      this.chartData = { data: [{ key: 'Won', value: 3 }] };
    }
    override updateChartLegend(): void {
      sizes.push('legend');
    }
    override rerenderChart(): void {
      sizes.push('chart');
    }
    override renderChart(): void {
      if (super.renderChart()) this.$('.fv-chart').append('<svg><text>3 won</text></svg>');
    }
  }
  const callAsync = vi.spyOn(app.api, 'callAsync');
  const answer = (data: unknown) => callAsync.mockImplementation(() => FetchPromise.resolve(data) as never);
  answer({ data: [3] });
  const meta = { id: 'd2', view: { type: 'old' } };
  const view = app.view.createView({ name: OldDashlet, meta });
  document.querySelector('#content')?.replaceChildren(view.el);
  view.render();
  await view.loadData();
  // After a successful load `loaded` is true, and without `forceFetch` this call would return at
  // once. `init` must still appear only once in `steps`.
  await view.loadData({ forceFetch: true });
  view.render();
  view.updateChart();
  await expect.element(page.getByText('3 won')).toBeVisible();
  // Both loads, `render` and `updateChart` each append an SVG. One remains because
  // `super.renderChart` removes the former one first.
  expect([steps, view.$('.fv-chart svg').length]).toEqual([['init', 'answer', 'answer'], 1]);
  // The two take different paths. `{ data: [] }` isn't empty as an object, so it gets as far as
  // `showData`, which finds `data` empty. `null` is never passed to `loadDataSuccess`.
  for (const nothing of [{ data: [] }, null]) {
    answer(nothing);
    await view.loadData({ forceFetch: true });
    await expect.element(page.getByText('3 won')).not.toBeVisible();
    await expect.element(page.getByRole('status')).toHaveTextContent('Nothing to show here yet.');
    answer({ data: [3] });
    await view.loadData({ forceFetch: true });
    await expect.element(page.getByText('3 won')).toBeVisible();
  }
  sizes.length = 0;
  view.el.style.width = '200px';
  // The legend has to shrink before the chart is redrawn in the remaining space. Only the first
  // two entries count, since a resize may be reported more than once.
  await expect.poll(() => sizes.slice(0, 2)).toEqual(['legend', 'chart']);
});

test('an extension draws a donut with its own total, and says itself what is wrong', async () => {
  const problems: unknown[] = [];
  const deals = { won: 5 };
  const answers = [deals, deals, {}, null, new Error('broken')];
  class Deals extends DonutChartDashlet<{ won?: number }> {
    override loadChartData(callback: (error: unknown, answer?: unknown) => void): void {
      const answer = answers.shift();
      if (answer instanceof Error) callback(answer);
      else callback(null, answer);
    }
    override evaluateResult({ won = 0 }: { won?: number }): void {
      // Adds to `total` rather than setting it, so the total has to start from zero on each load:
      // otherwise the second would show 14, not 7.
      this.total += won && 7;
      // `won` was read from the object before this, so the first load still writes €5 and only the
      // second sees 1234567, written with three digits as 1,23M.
      deals.won = 1234567;
      this.chartData = { data: won ? [{ key: this.getUserCurrencyFormatterSi()(won, 3), value: 3 }] : [] };
    }
    override loadDataError(error: unknown): void {
      problems.push(error);
      this.$('.fv-chart').text('Ask Sally');
    }
  }
  app.user.setPreference('decimal_separator', ',');
  const view = app.view.createView({ name: Deals, meta: { id: 'd3', view: { type: 'deals' } } });
  document.querySelector('#content')?.replaceChildren(view.el);
  view.render();
  // The extension passes on the same object with new figures.
  for (const amount of ['€5', '1,23M']) {
    await view.loadData({ forceFetch: true });
    await expect.poll(() => view.$('.fv-pie-hole-value').text()).toBe('7');
    expect(view.$('.fv-chart').text()).toContain(amount);
  }
  // Three answers are left here. The copy is needed because each load shifts one off `answers`:
  // looping over the array itself would stop after two.
  for (const _problem of answers.slice()) {
    await view.loadData({ forceFetch: true });
    await expect.element(page.getByText('Ask Sally')).toBeVisible();
  }
  // Empty answers arrive as the constant, a failed load as the error itself. As the override
  // doesn't call `super`, the app adds no message of its own.
  expect(problems).toEqual(['NO_DATA_AVAILABLE', 'NO_DATA_AVAILABLE', new Error('broken')]);
});

test.each([
  ['refuses the request', 403],
  ['no longer has the report', 404],
])('removes cached data when the server %s', async (_why, status) => {
  load.mockResolvedValue({ text: '12 won' });
  const view = await open('a1');
  fail(status);
  // The first load has cached an answer, but `isFinal` is true for both statuses, so `#recall`
  // isn't even tried.
  await view.loadData({ forceFetch: true });
  await expect.element(page.getByText('This could not be loaded.')).toBeVisible();
});

test('removes content at once when the user chooses something else, and shows a failure in its place', async () => {
  load.mockResolvedValue({ text: '12 won' });
  const view = await open('a1');
  await expect.element(page.getByText('12 won')).toBeVisible();
  let refuse = () => {};
  load.mockImplementation(
    () =>
      new Promise((_resolve, reject) => {
        // The request stays pending until the test calls `refuse`, which leaves time to check the
        // loading notice. Before `load` has run, `refuse` is still the empty function and would
        // reject nothing.
        refuse = () => reject(createRefusal(403));
      }),
  );
  view.changeVisibility('group');
  await expect.element(page.getByText('12 won')).not.toBeVisible();
  await expect.element(page.getByRole('status')).toHaveTextContent('Loading...');
  refuse();
  await expect.element(page.getByText('This is gone, or you may not see it.')).toBeVisible();
});

test('loads missing data when the connection comes back', async () => {
  fail(0);
  const view = await open('a1');
  view.bindGlobalEvents();
  load.mockResolvedValue({ text: '12 won' });
  app.events.trigger('network:changed');
  await expect.element(page.getByText('12 won')).toBeVisible();
});

test('keeps alerts about other things when its own code fails to load', async () => {
  app.alert.show('network_error', { messages: 'Your changes were not sent.' });
  // This is no `HttpError`, so the cache is tried, but it holds nothing for the record and the
  // error is passed on.
  load.mockRejectedValue(new TypeError('Failed to fetch dynamically imported module'));
  await open('a1');
  await expect.element(page.getByText('This could not be loaded.')).toBeVisible();
  expect(app.alert.get('network_error')).toBeDefined();
});

test('follows the current quarter until the user chooses another one', async () => {
  load.mockResolvedValue({ text: '12 won' });
  const first = await open('a1');
  first.changeVisibility('group');
  currentQuarter = 'q2';
  const second = await open('a1');
  // The visibility was chosen and stays, while `q1` was only preset and gives way to `q2`.
  expect([second.viewState.visibility, second.quarter]).toEqual(['group', 'q2']);
  second.viewState.filters.set({ quarter: 'q1' });
  const third = await open('a1');
  expect([third.viewState.visibility, third.quarter]).toEqual(['group', 'q1']);
  // Choosing the quarter that is current anyway counts as following it again, so the next view
  // moves on to `q3` instead of staying at `q2`.
  third.viewState.filters.set({ quarter: 'q2' });
  currentQuarter = 'q3';
  expect((await open('a1')).quarter).toBe('q3');
});

test('returns to the current quarter when the server no longer offers the chosen one', async () => {
  load.mockResolvedValue({ text: '12 won' });
  (await open('a1')).viewState.filters.set({ quarter: 'q2' });
  expect((await open('a1')).quarter).toBe('q2');
  // The stored choice `q2` is no longer among the options, so the preset value applies.
  quarters = { q3: 'July' };
  currentQuarter = 'q3';
  expect((await open('a1')).quarter).toBe('q3');
});

test('returns to the current quarter after it has shown cached data of an earlier one', async () => {
  load.mockResolvedValue({ text: '12 won' });
  await open('a1');
  currentQuarter = 'q2';
  fail(0);
  const view = await open('a1');
  // The filters were first prepared with `q2`, then `#applyKept` set them back to `q1` to match
  // the cached data on show.
  expect(view.quarter).toBe('q1');
  load.mockResolvedValue({ text: '3 won' });
  // Needs no `forceFetch`, because cached data leaves `loaded` false. `#applyKept` has also
  // forgotten the filters, so they are prepared again on the same day.
  await view.loadData();
  expect(view.quarter).toBe('q2');
});

test('follows the current quarter also when the dashlet stays open overnight', async () => {
  load.mockResolvedValue({ text: '12 won' });
  const view = await open('a1');
  currentQuarter = 'q2';
  // Without fake timers this shifts only the date, and real timers keep running. The new day no
  // longer equals `#preparedOn`, so the same view prepares its filters again.
  vi.setSystemTime(Date.now() + 24 * 60 * 60 * 1000);
  await view.loadData({ forceFetch: true });
  vi.useRealTimers();
  expect(view.quarter).toBe('q2');
});
