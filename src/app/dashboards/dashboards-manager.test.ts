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

/** The server answers for the start page with these dashboards, for every module with none. */
async function fetchBoards(boards: Attributes[], parts = boards.map((board) => toPart(board))) {
  const fetching = dashboards.fetchDashboards({ notifyIfChanged: true });
  const modules = app.metadata.getModuleNames({ filter: 'visible' });
  await network.answer('bulk', [...modules.map(() => toPart({ records: [] })), toPart({ records: boards })]);
  await network.answer('bulk', parts);
  await fetching;
}

const getIds = () => dashboards.getDashboards().map(({ id }) => id);

test('dashlets come in two forms, and those that the app can not show stay away', async () => {
  const rows = [
    [list('Accounts'), { width: 6 }],
    [list('Accounts'), { view: { type: 'weather' } }],
  ];
  await fetchBoards([
    describeBoard('old', { components: [{ rows }, 'odd', null] }),
    describeBoard('new', { dashlets: [{ id: 7, view: { name: 'cloud-drive' } }, list('Unknown'), 'odd'] }),
    describeBoard('none', { dashlets: [{ view: { type: 'report-dashlet', chartType: 'none' } }] }),
  ]);
  expect(getIds()).toEqual(['old', 'new']);
  // Equal settings make one dashlet.
  expect(dashboards.getDashboardDashlets('old')).toHaveLength(1);
  expect(dashboards.getDashletConfig('new', '7')?.view).toMatchObject({ drive_type: 'google' });
});

test('a dashboard stays through a failure that may pass, and goes when the server says so', async () => {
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

test("what comes after the user has left is nobody's", async () => {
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
])('the start screen "%s" is kept: %s', async (setting, isKept) => {
  const removeSetting = vi.fn();
  Object.assign(app, { loginManager: { getSetting: () => setting, removeSetting } });
  await fetchBoards([describeBoard('d1', { dashlets: [{ id: 'x1', ...list('Accounts') }] })]);
  dashboards.verifyDefaultView();
  expect(removeSetting).toHaveBeenCalledTimes(isKept ? 0 : 1);
});

test.each([
  [{ type: 'dashablelist' }, '1084668278'],
  [{ a: 1.5, b: true, c: ['x', 'y'], d: { e: 1 }, f: null }, '483636999'],
])('the id made of %o is the same on every device', (settings, id) => {
  expect(generateDashletId(settings)).toBe(id);
});
