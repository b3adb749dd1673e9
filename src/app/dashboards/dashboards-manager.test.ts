import { beforeEach, expect, test, vi } from 'vitest';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { startApp } from '../../test-app';
import { DashboardsManager } from './dashboards-manager';
import { generateDashletId } from './dashlet-entry';

let network: FakeNetwork;
let dashboards: DashboardsManager;

beforeEach(() => {
  network = startApp();
  app.supportedFeaturesDetector.init();
  app.supportedFeaturesDetector.updateByMetadata();
  app.serverInfo = app.metadata.getServerInfo();
  const store = { getAll: async () => ({}) };
  Object.assign(app, { tarvo: { stores: { dashlets: store } } });
  dashboards = new DashboardsManager();
  dashboards.start();
});

const list = (module: string) => ({ view: { type: 'dashablelist', module } });

const describeBoard = (id: string, metadata: object, module = 'Home'): Attributes => ({
  id,
  date_modified: '2024-05-01',
  dashboard_module: module,
  metadata,
});

const toPart = (contents: object, status = 200) => ({ status, contents });

/** Has the server return these dashboards for the start page, and none for the modules. */
async function fetchBoards(boards: Attributes[], parts = boards.map((board) => toPart(board))) {
  const fetching = dashboards.fetchDashboards({ notifyIfChanged: true });
  const modules = app.metadata.getModuleNames({ filter: 'visible' });
  await network.answer('bulk', [...modules.map(() => toPart({ records: [] })), toPart({ records: boards })]);
  await network.answer('bulk', parts);
  await fetching;
}

const getIds = () => dashboards.getDashboards().map(({ id }) => id);

test("reads both formats of dashlets and skips those that the app can't show", async () => {
  const rows = [
    [list('Accounts'), { width: 6 }],
    [list('Accounts'), { view: { type: 'weather' } }],
  ];
  await fetchBoards([
    describeBoard('old', { components: [{ rows }, 'odd', null] }),
    describeBoard('new', { dashlets: [{ id: 7, view: { name: 'cloud-drive' } }, list('Unknown'), 'odd'] }),
    describeBoard('none', { dashlets: [{ view: { type: 'report-dashlet', chartType: 'none' } }] }),
    describeBoard('matrix', { dashlets: [{ view: { type: 'report-dashlet', reportType: 'Matrix' } }] }),
  ]);
  expect(getIds()).toEqual(['old', 'new']);
  // Two dashlets with equal settings count as one.
  expect(dashboards.getDashboardDashlets('old')).toHaveLength(1);
  expect(dashboards.getDashletConfig('new', '7')?.view).toMatchObject({ drive_type: 'google' });
});

test.each<[type: string, module: string, isSupported: boolean]>([
  ['purchase-history', 'Home', true],
  ['weather', 'Home', false],
  ['activitystream-dashlet', 'Accounts', true],
  ['activitystream-dashlet', 'Emails', false],
])('knows whether the server has %s for %s, whatever the user may see', (type, module, isSupported) => {
  expect(dashboards.isDashletSupported({ id: 'x', view: { type } }, { module })).toBe(isSupported);
});

test('keeps a dashboard after a temporary failure and removes it when the server says it is gone', async () => {
  const boards = ['d1', 'd2'].map((id) => describeBoard(id, { dashlets: [list('Accounts')] }));
  const onChange = vi.fn();
  app.events.on('app:dashboards:changed', onChange);
  await fetchBoards(boards);
  await fetchBoards(boards, [toPart({}, 500), toPart({}, 503)]);
  expect(getIds()).toEqual(['d1', 'd2']);
  expect(onChange).toHaveBeenCalledTimes(1);
  await fetchBoards(boards, [toPart({}, 404), toPart({}, 500)]);
  expect(getIds()).toEqual(['d2']);
  expect(onChange).toHaveBeenCalledTimes(2);
});

test('ignores a response that arrives after the user has signed out', async () => {
  const fetching = dashboards.fetchDashboards();
  dashboards.resetCollection();
  await network.answer('bulk', []);
  await network.answer('bulk', []);
  await fetching;
  expect(app.cache.get('dashboards')).toBeUndefined();
});

test.each([
  ['Dashboards:d1:x1', true],
  ['Dashboards:d1', true],
  ['Dashboards:d1:gone', false],
  ['Dashboards:gone', false],
  ['Modules:Accounts', true],
])('keeps the start screen "%s": %s', async (setting, isKept) => {
  const removeSetting = vi.fn();
  Object.assign(app, { loginManager: { getSetting: () => setting, removeSetting } });
  await fetchBoards([describeBoard('d1', { dashlets: [{ id: 'x1', ...list('Accounts') }] })]);
  dashboards.verifyDefaultView();
  expect(removeSetting).toHaveBeenCalledTimes(isKept ? 0 : 1);
});

test.each([
  [{ type: 'dashablelist' }, '1084668278'],
  [{ a: 1.5, b: true, c: ['x', 'y'], d: { e: 1 }, f: null }, '483636999'],
])('generates the same id for %o on every device', (settings, id) => {
  expect(generateDashletId(settings)).toBe(id);
});
