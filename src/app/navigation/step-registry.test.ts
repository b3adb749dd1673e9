/*
 * Checks the route table through `readAddress`, so that the patterns, the order of the rows and
 * the conversion to screen options are tested together. The large table of addresses covers
 * ordinary screens and where Up leads from them. The tests after it cover the two routes with
 * conversions of their own, very long addresses, and routes added later.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { readAddress } from './screen-address';
import { setUpNavigation } from './test-app';

beforeEach(() => {
  // Needed before each test because some of them change the shared app: one replaces
  // `app.tarvo.configure`, another adds routes that take precedence over the built-in ones.
  setUpNavigation();
});

/**
 * Returns the step's name, the screen options and the address that Up leads to. An address that
 * fits no step gives undefined, an empty object and undefined.
 */
function describe(address: string) {
  const { stepDef, screenOptions = {} } = readAddress(address);
  // The options are mapped first, because the step above may use other names. From
  // "Accounts/4f1c/link/contacts", the parent's module and id become those of the record
  // "Accounts/4f1c". If there is no step or none above it, the chain ends before its arguments are
  // evaluated.
  const up = stepDef?.getUpStep()?.buildUrlFromTemplate(stepDef.getMappedUpOptions(screenOptions));
  return [stepDef?.name, screenOptions, up];
}

/**
 * The same record under two sets of names: as the one being shown, and as the parent of related
 * records or a dashboard.
 */
const record = { module: 'Accounts', modelId: '4f1c' };
const parent = { parentModule: 'Accounts', parentModelId: '4f1c' };
const dashlet = { dashboardId: 'd1', dashletId: 'x1' };

// Each row holds an address, the step's name, the screen options and the Up address. There,
// undefined means that no step lies above, while an empty string is the address of the default
// view. The last row fits nothing because a segment can't contain "?".
test.each([
  ['Accounts', 'list', { root: '', module: 'Accounts' }, undefined],
  ['Accounts/create', 'list-create', { root: '', module: 'Accounts', action: 'create' }, 'Accounts'],
  ['Accounts/4f1c', 'record-detail', { root: '', ...record }, 'Accounts'],
  ['Accounts/4f1c/edit', 'record-action', { root: '', ...record, action: 'edit' }, 'Accounts/4f1c'],
  ['Accounts/4f1c/related-maps', 'related-maps', { ...parent, action: 'related-maps' }, undefined],
  ['Accounts/4f1c/link/contacts', 'relationships-list', { ...parent, link: 'contacts' }, 'Accounts/4f1c'],
  [
    'Accounts/4f1c/link/contacts/create',
    'relationships-create',
    { ...parent, link: 'contacts', action: 'create' },
    'Accounts/4f1c/link/contacts',
  ],
  [
    'Accounts/4f1c/link/contacts/associate',
    'relationships-associate',
    { ...parent, link: 'contacts', action: 'associate' },
    'Accounts/4f1c',
  ],
  [
    'Accounts/4f1c/link/contacts/9a2b/edit',
    'relationships-action',
    { ...parent, link: 'contacts', modelId: '9a2b', action: 'edit' },
    'Accounts/4f1c/link/contacts/9a2b',
  ],
  [
    'Accounts/4f1c/link/contacts/9a2b/Dashboards/d1/x1',
    'linked-list-dashboard',
    {
      linkParentModule: 'Accounts',
      linkParentModelId: '4f1c',
      moduleLink: 'contacts',
      parentModule: 'Contacts',
      parentModelId: '9a2b',
      ...dashlet,
    },
    'Accounts/4f1c/link/contacts/9a2b',
  ],
  [
    'Search/Accounts/create',
    'search-create',
    { root: 'Search', module: 'Accounts', action: 'create' },
    'Search',
  ],
  ['Search/Accounts/4f1c', 'search-record-detail', { root: 'Search', ...record }, 'Search'],
  [
    'Search/Accounts/4f1c/Dashboards/d1/x1',
    'record-dashboard-dashlet',
    { root: 'Search', ...parent, ...dashlet },
    'Accounts/4f1c',
  ],
  ['Dashboards/d1', 'home-dashboard', { root: 'Dashboards', dashboardId: 'd1' }, ''],
  [
    'Dashboards/d1/x1/Accounts/4f1c',
    'home-dashboard-detail',
    { root: 'Dashboards', ...dashlet, ...record },
    'Dashboards/d1/x1',
  ],
  [
    'Dashboards/d0/x0/Accounts/4f1c/Dashboards/d1/x1',
    'double-dashboard',
    { root: 'Dashboards', parentDashboardId: 'd0', parentDashletId: 'x0', ...parent, ...dashlet },
    'Dashboards/d0',
  ],
  ['zulo_Inbox/7/8', 'zulo-detail', { module: 'zulo_Inbox', modelId: '7', flowId: '8' }, 'zulo_Inbox'],
  ['Offline/TxLog/7', 'offline-detail', { root: 'Offline', module: 'TxLog', modelId: '7' }, 'Offline/TxLog'],
  ['logout/?clear=1', 'logout', { clear: '1' }, undefined],
  ['', 'default-view', {}, undefined],
  ['Accounts/4f1c?view=full', undefined, {}, undefined],
])('the address "%s" leads to the step %s', (address, ...expected) => {
  // `toEqual` ignores keys whose value is undefined, so the rows needn't list optional parameters
  // that an address leaves out.
  expect(describe(address)).toEqual(expected);
});

test("logs a finished call with the phone's data about it", () => {
  // Must follow the route's pattern literally, including the "?", or no step matches.
  const address = (id: string, name: string, module: string, link: string) =>
    'createCall?direction/Outbound/start_date/2024-05-01/duration_hours/0/duration_minutes/5/status/Held' +
    `/log_call/true/parent_id/${id}/parent_name/${name}/parent_type/${module}/link/${link}`;
  const callData = {
    direction: 'Outbound',
    startDate: '2024-05-01',
    durationHours: '0',
    durationMinutes: '5',
    status: 'Held',
    logCall: true,
  };
  const call = { module: 'Calls', action: 'createCall', callData };
  // The slash in the name has to be encoded, as a bare one would start a new segment and the
  // pattern would no longer fit.
  expect(readAddress(address('4f1c', 'A%2FB%20Ltd', 'Accounts', 'calls')).screenOptions).toEqual({
    ...call,
    parentModule: 'Accounts',
    parentModelId: '4f1c',
    parentModelName: 'A/B Ltd',
    link: 'calls',
  });
  // A call from a number without a record: the four texts "undefined" must not reach the screen as
  // a module, id, name or link.
  const bareNumber = address('undefined', 'undefined', 'undefined', 'undefined');
  expect(readAddress(bareNumber).screenOptions).toEqual(call);
});

test('sets up the sign-in from a link, even if parts are missing or badly encoded', () => {
  const configure = vi.fn();
  Object.assign(app.tarvo, { configure });
  // Runs the route's handler directly and returns what it last passed to `configure`. If an
  // address matched no step, this would be the result of the call before.
  const follow = (address: string) => {
    const { stepDef, screenOptions = {} } = readAddress(address);
    stepDef?.route.handler?.(screenOptions);
    return configure.mock.lastCall?.[0];
  };
  expect(follow('Configure/https%3A%2F%2Fcrm.example/jim/%23Accounts%2F4f1c')).toMatchObject({
    serverUrl: 'https://crm.example',
    loginName: 'jim',
    pageUrl: '#Accounts/4f1c',
  });
  // The escape sequence is cut off, so decoding fails and the text is kept as it is. The missing
  // name and page get their default values.
  expect(follow('Configure/%E0%A4%A')).toMatchObject({ serverUrl: '%E0%A4%A', loginName: '', pageUrl: '#' });
});

test.each(['Configure', 'Accounts/', 'createCall?direction/'])(
  'quickly rejects a very long address after "%s"',
  (start) => {
    // The "?" at the end makes each pattern fail only after the long run of letters. Without the
    // lookahead in the segment pattern, the letters could be divided among the optional parameters
    // of "Configure" in a huge number of ways, all of which would be tried.
    expect(readAddress(`${start}${'a'.repeat(300_000)}?`).stepDef).toBeUndefined();
  },
);

test('tries added routes first, and ignores a route whose name is taken', () => {
  const { stepRegistry } = app;
  const getScreenOptions = (id?: string) => ({ modelId: id });
  // Both addresses also fit the built-in record route, as the record "site" and as the action "7"
  // on it. They reach the new steps only because added routes are tried first. The second argument
  // places "site-plan" below "site" for Up.
  stepRegistry.addRoutes(
    {
      name: 'site',
      steps: [
        { name: 'site', url: 'Accounts/site' },
        { name: 'site-plan', url: ':id' },
      ],
      getScreenOptions,
    },
    { upNavigationMap: { list: { site: { 'site-plan': {} } } } },
  );
  expect(describe('Accounts/site/7')).toEqual(['site-plan', { modelId: '7' }, 'Accounts/site']);
  expect(stepRegistry.findStepByUrl('Accounts/site')?.isCustomStep).toBe(true);

  const log = vi.spyOn(console, 'error').mockReturnValue();
  const count = stepRegistry.steps.length;
  // The first route is valid and the second takes a built-in name. The unchanged number of steps
  // below shows that one bad route keeps out the whole batch.
  const routes = [
    { name: 'new', steps: 'New' },
    { name: 'about', steps: 'Team' },
  ];
  expect(() => stepRegistry.addRoutes(routes)).toThrow('Routes config is invalid');
  // The arguments are joined because the message may be in any of them.
  expect(log.mock.lastCall?.join()).toContain('duplicate step name "about"');
  expect(stepRegistry.steps).toHaveLength(count);
});
