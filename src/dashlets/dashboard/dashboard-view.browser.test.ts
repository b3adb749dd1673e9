import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { HeaderConfig } from '../../app/screens/header-config';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import type { LogRow } from '../../offline/sql/log-row';
import { DashletView } from '..';
import type { DashletState } from '../base/dashlet-states';
import { setDashboard, startDashlets } from '../test-dashboard';
import { DashboardView } from './dashboard-view';

const load = vi.fn<() => Promise<string>>();
let network: FakeNetwork;

/** A dashlet that shows text. */
class Weather extends DashletView {
  static readonly iconKey = 'actions.map';

  override loadData(): Promise<void> {
    return this.loadContent(load, (text) => {
      this.$el.append(`<p>${text}</p>`);
      return text !== '';
    });
  }
}

class Broken extends DashletView {
  override initialize(): void {
    throw new Error('odd settings');
  }
}

beforeEach(() => {
  network = startDashlets();
  app.customizationApi.register(Weather, { metadataType: 'weather' });
  app.customizationApi.register(Broken, { metadataType: 'broken' });
  const toEntry = (type: string, index: number) => ({
    id: `x${index}`,
    view: { type, label: `<i>${type} ${index}` },
  });
  setDashboard(['weather', 'broken', 'weather'].map(toEntry));
  load.mockReset().mockResolvedValue('Rain');
});

const open = (address: string) => app.controller.navigate(address);
const getTitle = () => page.getByRole('heading', { level: 1 });

test('opens a dashlet from its tile, and returns to the tiles with the button in the header', async () => {
  open('Dashboards/d1');
  await expect.element(getTitle()).toHaveTextContent('My day');
  await page.getByRole('button', { name: '<i>weather 2' }).click();
  await expect.element(getTitle()).toHaveTextContent('<i>weather 2');
  await expect.element(page.getByText('Rain')).toBeVisible();
  expect(app.controller.getScreenContext()).toMatchObject({ dashboardId: 'd1', dashletId: 'x2' });
  await page.getByRole('button', { name: 'All dashlets' }).click();
  await expect.element(getTitle()).toHaveTextContent('My day');
});

test('the tiles stay where they are while a dashlet or another screen is shown', async () => {
  setDashboard(
    Array.from({ length: 40 }, (_, index) => ({
      id: `x${index}`,
      view: { type: 'weather', label: `${index}` },
    })),
  );
  open('Dashboards/d1');
  const getTiles = () => document.querySelector('.dashlets__list');
  await expect.poll(getTiles).not.toBeNull();
  getTiles()?.scrollBy({ top: 300, behavior: 'instant' });
  for (const address of ['Dashboards/d1/x30', 'Accounts']) {
    open(address);
    await expect.poll(() => getTiles()?.checkVisibility({ visibilityProperty: true }) ?? false).toBe(false);
    app.controller.goBack();
    await expect.poll(() => getTiles()?.scrollTop).toBe(300);
  }
});

test('an extension can open a dashlet and return to the tiles', async () => {
  open('Dashboards/d1/x0');
  await expect.element(page.getByText('Rain')).toBeVisible();
  const views = app.controller.layoutManager.getRootLayout()?._components;
  const dashboard = views?.find((view) => view instanceof DashboardView);
  if (!dashboard) throw new Error('No dashboard');
  expect(dashboard.getActiveDashletId()).toBe('x0');
  dashboard.navigateToDashlet('x2');
  await expect.poll(() => dashboard.getActiveDashletId()).toBe('x2');
  dashboard.home();
  expect(dashboard.getActiveDashletId()).toBeUndefined();
  await expect.element(page.getByRole('button', { name: '<i>weather 2' })).toBeVisible();
});

test('shows the error of a broken dashlet on its own page', async () => {
  open('Dashboards/d1/x1');
  await expect.element(page.getByRole('alert')).toHaveTextContent('This could not be loaded.');
  await page.getByRole('button', { name: 'Next' }).click();
  await expect.element(page.getByText('Rain')).toBeVisible();
});

test('opens the dashboard of a record before the record is loaded', async () => {
  setDashboard([{ id: 'x', view: { type: 'weather', label: 'Sky' } }], 'Accounts');
  app.tarvo.dashboards.getDashboard('d1')?.set('name', 'LBL_BILLING_ADDRESS');
  open('Dashboards/d1');
  await expect.element(getTitle()).toHaveTextContent('Address');
  await page.getByRole('button', { name: 'Sky' }).click();
  await expect.element(page.getByText('Rain')).toBeVisible();
});

test('shows the name of a record that loads late only in the header of its own screen', async () => {
  setDashboard([{ id: 'x', view: { type: 'weather', label: 'Sky' } }], 'Accounts');
  open('Accounts/a1/Dashboards/d1/x');
  const record = await network.next('Accounts/a1');
  open('Search');
  await expect.element(getTitle()).toHaveTextContent('Search');
  await record.answer({ id: 'a1', name: 'Harbour Bakery' });
  await expect.element(getTitle()).toHaveTextContent('Search');
  open('Accounts/a1/Dashboards/d1/x');
  await expect.element(getTitle()).toHaveTextContent('Harbour Bakery');
});

test('an extension can replace the view of a built-in dashlet type', async () => {
  app.customizationApi.register(Weather, { metadataType: 'twitter' });
  setDashboard([{ id: 'x', view: { type: 'twitter' } }]);
  open('Dashboards/d1/x');
  await expect.element(page.getByText('Rain')).toBeVisible();
});

test("an extension's dashlet keeps its own choices, and closes its alerts when the user leaves", async () => {
  const seen: unknown[] = [];
  class Towns extends Weather {
    override initDashletActions(): void {
      this.dashletActions = null;
    }

    override updateFiltersViewState({ filters }: Partial<DashletState>): void {
      seen.push(filters?.town);
      this.viewState.filters.set({ town: 'Porto' });
    }

    override headerConfig(config: HeaderConfig = {}, dashboard?: DashboardView): HeaderConfig {
      return { ...config, title: `1 of ${dashboard?.tiles.length}: ${this.viewState.myItemsOnly}` };
    }

    override dismissDashletAlerts(): void {
      super.dismissDashletAlerts({ alertId: ['storm'] });
    }
  }
  app.customizationApi.register(Towns, { metadataType: 'towns' });
  const entry = { id: 'x', view: { type: 'towns', visibility: 'user' } };
  for (const time of [1, 2]) {
    setDashboard([entry]);
    open('Dashboards/d1/x');
    await expect.element(getTitle()).toHaveTextContent('1 of 1: true');
    const dashlet = app.controller.layoutManager.getRootLayout()?.getMainView?.();
    if (!(dashlet instanceof DashboardView && dashlet.currentView instanceof Towns)) throw new Error('None');
    dashlet.currentView.saveState();
    app.alert.show('storm', { level: 'info', messages: 'Storm', autoClose: false });
    open('Dashboards/d1');
    await expect.element(page.getByText('Storm')).not.toBeInTheDocument();
    if (time === 1) app.controller.clean({ disposeAll: true });
  }
  expect(seen).toEqual([undefined, 'Porto']);
});

test('a dashlet shows that it is empty or has failed, and then offers to try again', async () => {
  load.mockResolvedValueOnce('');
  open('Dashboards/d1/x0');
  await expect.element(page.getByText('Nothing to show here yet.')).toBeVisible();
  load.mockRejectedValueOnce(new Error('no network'));
  open('Dashboards/d1/x2');
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByText('Rain')).toBeVisible();
});

test('loads a dashlet again that has failed without a connection when the user returns to it', async () => {
  load.mockRejectedValueOnce(new Error('No connection'));
  open('Dashboards/d1/x0');
  await expect.element(page.getByText('This could not be loaded.')).toBeVisible();
  for (const _visit of [1, 2]) {
    open('Search');
    await expect.element(getTitle()).toHaveTextContent('Search');
    app.controller.goBack();
    await expect.element(page.getByText('Rain')).toBeVisible();
    expect(load).toHaveBeenCalledTimes(2);
  }
});

test('loads a dashlet once when it is opened, and again after a record was saved', async () => {
  open('Dashboards/d1/x0');
  await expect.element(page.getByText('Rain')).toBeVisible();
  open('Search');
  open('Dashboards/d1/x0');
  await expect.element(getTitle()).toHaveTextContent('<i>weather 0');
  expect(load).toHaveBeenCalledTimes(1);
  open('Search');
  const loadParams = { partialLoad: true, modules: ['Accounts'] };
  app.controller.layoutManager.invalidateLayouts({ dashboard: { loadParams } });
  open('Dashboards/d1/x0');
  await expect.poll(() => load.mock.calls.length).toBe(2);
});

test('loads a dashlet on show again when waiting changes are sent, even if it has asked just before', async () => {
  let answer = (_text: string) => {};
  const early = new Promise<string>((resolve) => {
    answer = resolve;
  });
  load.mockReturnValueOnce(early).mockResolvedValueOnce('Sun');
  open('Dashboards/d1/x0');
  await expect.poll(() => load.mock.calls.length).toBe(1);
  for (const module of ['Calls', 'Accounts']) {
    app.events.trigger('offline:tx:success', { tx: { _tx_bean_module: module } as LogRow });
  }
  await new Promise((resolve) => setTimeout(resolve, 300));
  answer('Rain');
  await expect.element(page.getByText('Sun')).toBeVisible();
  expect(load).toHaveBeenCalledTimes(2);
});
