/*
 * Turns a table of address patterns into route definitions, adding to each a function that
 * converts the values of an address into screen options. The steps of a row continue one another:
 * "Accounts/4f1c" ends at the first step of the record row, and "Accounts/4f1c/edit" goes on to
 * its second. Some rows run a handler instead of opening a screen. A specific pattern must stand
 * above a general one that also fits. If the record row came before "list-create",
 * "Accounts/create" would be read as a record with the id "create".
 */
import { omitBy, pick, zipObject } from 'lodash-es';
import { app } from '../../framework/app';
import { decodeSegment, getParameterNames, joinPatterns } from './route-pattern';
import type { RouteOptions } from './step';
import type { RouteDefinition } from './step-registry';

/**
 * A value is undefined if the address leaves out an optional part.
 */
type Parameters = Record<string, string | undefined>;

/**
 * A route whose screen options are the parameters in its address, combined with the given options or converted by a
 * function.
 */
interface RouteRow extends Omit<RouteDefinition, 'getScreenOptions'> {
  /**
   * A function gets the parameters alone, and its result is used as it stands. Without this field,
   * the parameters themselves are the options.
   */
  screen?: RouteOptions | ((parameters: Parameters) => RouteOptions);
}

/** The step isn't kept in the history when the user moves on. */
const passing = { trackingEnabled: false };

/** The app's screens by address. The first match counts. */
const rows: RouteRow[] = [
  {
    name: 'configure',
    steps: 'Configure(/)(:serverUrl)(/)(:loginName)(/)(:pageUrl)(/)(:ssoOption)(/)(:useHttps)(/)',
    ...passing,
    loginRequired: false,
    handler: configure,
  },
  {
    name: 'zulo',
    steps: [
      { name: 'zulo-detail', url: 'zulo_Inbox/:modelId/:flowId' },
      { name: 'zulo-action', url: '(/:action)', ...passing },
    ],
    screen: { module: 'zulo_Inbox' },
  },
  {
    name: 'linked-list-dashboard',
    steps:
      ':linkParentModule/:linkParentModelId/link/:moduleLink/:parentModelId/Dashboards/:dashboardId/:dashletId',
    // The address names the module at the start of the link, not the one that the record
    // "parentModelId" belongs to, so that one is looked up. "Accounts" with the link "contacts"
    // gives "Contacts".
    screen: (place) => ({
      ...place,
      parentModule: getRelatedModule(place.linkParentModule, place.moduleLink),
    }),
  },
  {
    name: 'double-dashboard',
    steps:
      'Dashboards/:parentDashboardId/:parentDashletId/:parentModule/:parentModelId/Dashboards/:dashboardId/:dashletId',
    screen: { root: 'Dashboards' },
  },
  {
    name: 'record-dashboard',
    steps: [
      {
        name: 'record-dashboard-dashlet',
        url: '(:root/):parentModule/:parentModelId/Dashboards/:dashboardId/:dashletId',
      },
      { name: 'record-dashboard-detail', url: '(/:module)(/:modelId)', stepType: 'DETAIL' },
      { name: 'record-dashboard-action', url: '(/:action)', ...passing },
    ],
    // The root is an optional parameter here, so a fixed `root: ''` would be overwritten with
    // undefined. The default value fills it in: "Search/Accounts/4f1c/Dashboards/d1/x1" gives
    // "Search", and the same address without "Search/" gives an empty root.
    screen: ({ root = '', ...place }) => ({ root, ...place }),
  },
  {
    name: 'dashboard',
    steps: [
      { name: 'home-dashboard', url: 'Dashboards/:dashboardId' },
      { name: 'home-dashboard-dashlet', url: '(/:dashletId)' },
      { name: 'home-dashboard-detail', url: '(/:module)(/:modelId)', stepType: 'DETAIL' },
      { name: 'home-dashboard-action', url: '(/:action)', stepType: 'ACTION', ...passing },
    ],
    screen: { root: 'Dashboards' },
  },
  { name: 'about', steps: 'About', loginRequired: false, screen: { root: 'About' } },
  { name: 'notification-settings', steps: 'NotificationSettings', screen: { root: 'NotificationSettings' } },
  { name: 'settings', steps: 'Settings', screen: { root: 'Settings' } },
  { name: 'callerid-settings', steps: 'CallerIdSettings', screen: { root: 'CallerIdSettings' } },
  {
    name: 'logout',
    steps: 'logout(/?clear=:clear)',
    ...passing,
    isBrowsable: false,
    // The part with "clear" is optional. "logout/?clear=1" passes on "1", and a plain "logout"
    // passes on an empty string.
    handler: ({ clear }) => signOut(toText(clear)),
  },
  { name: 'error-emulation', steps: 'ErrorEmulation', screen: { root: 'ErrorEmulation' } },
  {
    name: 'offline',
    steps: [
      { name: 'offline', url: 'Offline' },
      { name: 'offline-list', url: '(/:module)' },
      { name: 'offline-detail', url: '(/:modelId)' },
    ],
    screen: { root: 'Offline' },
  },
  {
    name: 'record-createRelatedCall',
    steps:
      'createCall?direction/:direction/start_date/:startDate/duration_hours/:durationHours' +
      '/duration_minutes/:durationMinutes/status/:status/log_call/:logCall' +
      '/parent_id/:parentId/parent_name/:parentName/parent_type/:parentModule/link/:link',
    ...passing,
    screen: getCallOptions,
  },
  { name: 'relationships-list', steps: ':parentModule/:parentModelId/link/:link', stepType: 'LIST' },
  {
    name: 'relationships-create',
    steps: ':parentModule/:parentModelId/link/:link/create',
    ...passing,
    screen: { action: 'create' },
  },
  {
    name: 'relationships-associate',
    steps: ':parentModule/:parentModelId/link/:link/associate',
    ...passing,
    screen: { action: 'associate' },
  },
  {
    name: 'relationships-action',
    steps: [
      {
        name: 'relationships-detail',
        url: ':parentModule/:parentModelId/link/:link/:modelId',
        stepType: 'DETAIL',
      },
      { name: 'relationships-action', url: '(/:action)', stepType: 'ACTION', ...passing },
    ],
  },
  { name: 'search-list', steps: 'Search', stepType: 'LIST', screen: { root: 'Search' } },
  {
    name: 'search-create',
    steps: 'Search/:module/create',
    ...passing,
    screen: { root: 'Search', action: 'create' },
  },
  {
    name: 'search-record',
    steps: [
      { name: 'search-record-detail', url: 'Search/:module/:modelId', stepType: 'DETAIL' },
      { name: 'search-record-action', url: '(/:action)', stepType: 'ACTION', ...passing },
    ],
    screen: { root: 'Search' },
  },
  { name: 'list', steps: ':module', stepType: 'LIST', screen: { root: '' } },
  { name: 'list-create', steps: ':module/create', ...passing, screen: { root: '', action: 'create' } },
  {
    name: 'related-maps',
    steps: ':parentModule/:parentModelId/related-maps',
    stepType: 'LIST',
    screen: { action: 'related-maps' },
  },
  {
    name: 'record',
    steps: [
      { name: 'record-detail', url: ':module/:modelId', stepType: 'DETAIL' },
      { name: 'record-action', url: '(/:action)', stepType: 'ACTION', ...passing },
    ],
    screen: { root: '' },
  },
  { name: 'default-view', steps: '', ...passing, handler: () => app.controller.navigateToDefaultView() },
];

/**
 * Takes `screen` out of each row, since its work is done by the `getScreenOptions` built here. The
 * rows already refer to `configure` and `getCallOptions` while the module loads. That works
 * because function declarations are hoisted; as constants further down they would not exist yet.
 */
export const builtInRoutes: RouteDefinition[] = rows.map(({ screen, ...route }) => {
  const steps = typeof route.steps === 'string' ? [route.steps] : route.steps.map(({ url }) => url);
  // The names come from the joined pattern of all steps, in the order in which they stand there.
  // For the record row they are "module", "modelId" and "action", whichever of its steps an
  // address ends at.
  const names = getParameterNames(joinPatterns(steps));
  const getScreenOptions: RouteDefinition['getScreenOptions'] = (...values) => {
    // Names and values are paired by position alone, so the values must come in the order of the
    // pattern. A name without a value still gets a key, with undefined.
    const parameters: Parameters = zipObject(names, values);
    // Parameters come last and win over fixed options, even when they are undefined. A fixed
    // option therefore must not share its name with an optional parameter. "Accounts/create" gives
    // the fixed empty root and "create" action, plus the module "Accounts".
    return typeof screen === 'function' ? screen(parameters) : { ...screen, ...parameters };
  };
  return { ...route, getScreenOptions };
});

function getRelatedModule(module = '', link = ''): string | undefined {
  // An empty result becomes undefined, so that an unknown link leaves the module unset instead of
  // naming an empty one.
  return app.data.getRelatedModule(module, link) || undefined;
}

/** Handles a link from outside that sets up the server for the sign-in and the screen to open there. */
function configure({ serverUrl, loginName, pageUrl, ssoOption, useHttps }: RouteOptions): void {
  // A segment can't contain "/" or "?", so the server, name and page arrive percent-encoded.
  // Missing parts become empty strings, except that the page falls back to "#", the address of the
  // default view. The last two values are passed on as plain text, so `useHttps` is not a boolean.
  app.tarvo.configure({
    serverUrl: decodeSegment(toText(serverUrl)),
    loginName: decodeSegment(toText(loginName)),
    pageUrl: decodeSegment(toText(pageUrl)) || '#',
    ssoOption: toText(ssoOption),
    useHttps: toText(useHttps),
  });
}

/** If the user decides to stay signed in, they also stay on the screen. */
async function signOut(clear: string): Promise<void> {
  const isSignedOut = await app.loginManager.logout({ clear, resetRoute: true });
  // The logout address has already been opened by now, so staying on the screen takes a step back.
  if (!isSignedOut) app.controller.goBack();
}

/** The phone sends every value of a call. Unknown values arrive as the text "undefined". */
function getCallOptions(parameters: Parameters): RouteOptions {
  // Unknown values are removed, not set to undefined, so that `pick` below leaves their keys out
  // of the call data as well.
  const call: Parameters = omitBy(parameters, (value) => value === 'undefined');
  const { link, parentModule, parentId, parentName, logCall } = call;
  // The address calls the parent's id "parentId", while screens expect `parentModelId`. Only the
  // name is decoded, as it is free text: "A%2FB%20Ltd" becomes "A/B Ltd". An unknown name skips
  // the decoding and stays undefined. Any `logCall` other than the text "true" counts as false.
  return {
    module: 'Calls',
    action: 'createCall',
    link,
    parentModule,
    parentModelId: parentId,
    parentModelName: parentName && decodeSegment(parentName),
    callData: {
      ...pick(call, 'direction', 'startDate', 'durationHours', 'durationMinutes', 'status'),
      logCall: logCall === 'true',
    },
  };
}

/**
 * Route options can hold values of any type. Whatever isn't text, including a missing value,
 * becomes an empty string.
 */
function toText(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
