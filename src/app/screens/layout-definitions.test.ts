import { compact } from 'lodash-es';
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { setUpApp } from '../../framework/records/test-app';
import { getPanes, isViewPlace } from './layout-definitions';
import type { LayoutDefinition, ScreenOptions } from './screen-options';

beforeEach(() => {
  setUpApp();
  Object.assign(app, { view: { TarvoLayout: class {} } });
});

function describePanes(screen: ScreenOptions): (unknown | undefined)[] {
  const { root, record } = getPanes(screen);
  return [root?.views, record?.views].map((view) =>
    isViewPlace(view) ? compact([view.baseType, view.module]).join(' of ') : view,
  );
}

const related = { parentModule: 'Accounts', parentModelId: 'a1', link: 'contacts' };
const dashboard = { dashboardId: 'd1', dashletId: 'x1' };
const ofAccount = { ...dashboard, parentModule: 'Accounts', parentModelId: 'a1' };

test.each<[string, ScreenOptions, root?: string, record?: string]>([
  ['Accounts', { root: '', module: 'Accounts' }, 'list of Accounts'],
  ['Accounts/a1', { module: 'Accounts', modelId: 'a1' }, 'list of Accounts', 'detail of Accounts'],
  [
    'Accounts/a1/edit',
    { module: 'Accounts', modelId: 'a1', action: 'edit' },
    'list of Accounts',
    'edit of Accounts',
  ],
  ['Accounts/create', { module: 'Accounts', action: 'create' }, 'list of Accounts', 'edit of Accounts'],
  ['Search', { root: 'Search' }, 'list of Search'],
  [
    'Search/Calls/c1',
    { root: 'Search', module: 'Calls', modelId: 'c1' },
    'list of Search',
    'detail of Calls',
  ],
  ['About', { root: 'About' }, 'about of About'],
  ['Offline', { root: 'Offline' }, 'offline of Offline'],
  ['Offline/offlineStats', { root: 'Offline', module: 'offlineStats' }, 'offlineStats of Offline'],
  ['Offline/TxLog/7', { root: 'Offline', module: 'TxLog', modelId: '7' }, 'list of TxLog', 'detail of TxLog'],
  ['NotificationSettings', { root: 'NotificationSettings' }, 'notification-settings'],
  ['Accounts/a1/link/contacts', related, 'list of Contacts'],
  ['Accounts/a1/link/contacts/9', { ...related, modelId: '9' }, 'list of Contacts', 'detail of Contacts'],
  [
    'Accounts/a1/link/contacts/create',
    { ...related, action: 'create' },
    'list of Contacts',
    'edit of Contacts',
  ],
  [
    'createCall?... with a link',
    { ...related, action: 'createCall' },
    'list of Contacts',
    'edit of Contacts',
  ],
  [
    'createCall?... for a number',
    { module: 'Calls', action: 'createCall' },
    'list of Calls',
    'edit of Calls',
  ],
  [
    'Accounts/a1/link/contacts/associate',
    { ...related, action: 'associate' },
    'list of Contacts',
    'selection-list of Contacts',
  ],
  [
    'Accounts/a1/related-maps',
    { parentModule: 'Accounts', parentModelId: 'a1', action: 'related-maps' },
    'maps-filtered-list of Accounts',
  ],
  ['Dashboards/d1', { root: 'Dashboards', dashboardId: 'd1' }, 'dashboard of Dashboards'],
  [
    'Dashboards/d1/x1/Calls/c1',
    { root: 'Dashboards', ...dashboard, module: 'Calls', modelId: 'c1' },
    'dashboard of Dashboards',
    'detail of Calls',
  ],
  ['Accounts/a1/Dashboards/d1/x1', { root: '', ...ofAccount }, 'list of Accounts', 'dashboard of Dashboards'],
  [
    'Accounts/a1/Dashboards/d1/x1/Calls/c1',
    { root: '', ...ofAccount, module: 'Calls', modelId: 'c1' },
    'dashboard of Dashboards',
    'detail of Calls',
  ],
  [
    'Search/Accounts/a1/Dashboards/d1/x1',
    { root: 'Search', ...ofAccount },
    'list of Search',
    'dashboard of Dashboards',
  ],
  [
    'Dashboards/d0/x0/Accounts/a1/Dashboards/d1/x1',
    { root: 'Dashboards', ...ofAccount, parentDashboardId: 'd0', parentDashletId: 'x0' },
    'dashboard of Dashboards',
    'dashboard of Dashboards',
  ],
])('for %s, shows both panes on a tablet and the latest one on a phone', (_address, screen, root, record) => {
  Object.assign(app, { isTablet: true });
  expect(describePanes(screen)).toEqual([root, record]);
  Object.assign(app, { isTablet: false });
  expect(compact(describePanes(screen))).toEqual([record ?? root]);
});

const view = 'picker';

test.each<[string, ScreenOptions, root?: LayoutDefinition, record?: LayoutDefinition]>([
  ['shows a single screen on the whole page', { views: view as never }, { views: view }],
  [
    'shows a dynamic screen on top of the record',
    { layouts: { views: view }, isDynamic: true },
    undefined,
    { views: view },
  ],
  [
    'shows a dynamic screen on top of everything',
    { layouts: { views: view, appendTo: 'root' }, isDynamic: true },
    { views: view },
  ],
  [
    'shows two screens side by side',
    { layouts: [{ baseType: 'list', module: 'Calls' }, { views: view }], isDynamic: true },
    { views: 'list of Calls' },
    { views: view },
  ],
])('%s', (_case, screen, root, record) => {
  Object.assign(app, { isTablet: true });
  expect(describePanes(screen)).toEqual([root?.views, record?.views]);
});
