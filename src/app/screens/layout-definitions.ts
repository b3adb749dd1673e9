import { defaults, isPlainObject, isString, pick } from 'lodash-es';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { membersOf } from '../../framework/utils/members';
import { defineScreen } from './define-screen';
import type { LayoutDefinition, Panes, ScreenLayoutClass, ScreenOptions, ViewPlace } from './screen-options';

/** Returns what each pane shows for an address, or the layouts that the caller has chosen. */
export function getPanes(request: ScreenOptions): Panes {
  const screen = request.action === 'createCall' ? toCreateScreen(request) : request;
  const { layouts = screen.views && { views: screen.views }, data } = screen;
  const panes = layouts
    ? getChosenPanes([layouts].flat(), screen)
    : { root: getRootPane(screen), record: getRecordPane(screen) };
  const { record } = panes;
  // A phone only has room for one pane.
  const root = app.isTablet || !record ? panes.root : undefined;
  return {
    root: root && defaults({ isRootScreen: true, isRecordVisible: Boolean(record) }, root, { data }),
    record: record && defaults({ isRecordScreen: true }, record, { animateRender: true, data }),
  };
}

/** A finished call is logged on the create screen. */
function toCreateScreen(screen: ScreenOptions): ScreenOptions {
  return { ...screen, action: 'create', isLoggingCall: screen.callData?.logCall };
}

/** Returns the names of the views that are about to be shown. A process shows the form of its record, too. */
export function getViewPlaces(screen: ScreenOptions): ViewPlace[] {
  const { root, record } = getPanes(screen);
  const { _module: module } = membersOf(screen.data?.record);
  const inner = isString(module) && record?.baseType ? { baseType: record.baseType, module } : undefined;
  return [root?.views, record?.views, inner].flat().filter(isViewPlace);
}

/** Returns whether a view is given by name. */
export function isViewPlace(view: unknown): view is ViewPlace {
  return isPlainObject(view);
}

function getChosenPanes(layouts: (LayoutDefinition | ScreenLayoutClass)[], screen: ScreenOptions): Panes {
  const [first, second] = layouts.map((layout) => completeLayout(layout, screen));
  const isAlone = !second && first?.appendTo === 'record';
  const record = isAlone ? first : second;
  return {
    root: isAlone ? undefined : first,
    record: record && screen.action === 'create' ? { ...record, create: true } : record,
  };
}

/** Fills in what the caller may leave out. */
function completeLayout(
  layout: LayoutDefinition | ScreenLayoutClass,
  { isDynamic }: ScreenOptions,
): LayoutDefinition {
  const definition: LayoutDefinition = typeof layout === 'function' ? { layoutClass: layout } : layout;
  const { name, type, baseType, module } = definition;
  return defaults(
    { ...definition },
    !name && !type && { layoutClass: app.view.TarvoLayout },
    baseType && { views: { baseType, module } },
    isDynamic && { isDynamic, animateRender: true, appendTo: 'record' },
  );
}

type Define = (screen: ScreenOptions) => LayoutDefinition | undefined;

const defineSearch: Define = () => defineScreen('list', 'Search', { module: 'Search', mixed: true });

/** Screens of the app itself. They show no records from the server. */
const defineAppScreen: Define = ({ root = '' }) =>
  defineScreen(root.toLowerCase(), root, { module: root, create: true, cacheDisabled: true });

/** Screens by the first part of their address. */
const SCREENS_BY_ROOT: Record<string, Define> = {
  Search: defineSearch,
  Recents: defineSearch,
  About: defineAppScreen,
  Settings: defineAppScreen,
  Login: (screen) => ({ ...defineAppScreen(screen), headerConfig: { enabled: false } }),
  Offline: ({ module = 'offline' }) =>
    module === 'TxLog'
      ? defineScreen('list', module, { module })
      : defineScreen(module, 'Offline', { module: 'Offline', create: true, cacheDisabled: true }),
  ErrorEmulation: () => defineScreen('errorEmulation'),
  CallerIdSettings: () =>
    defineScreen('callerid-settings', undefined, { name: 'callerid-settings', cacheDisabled: true }),
  NotificationSettings: () => defineScreen('notification-settings', undefined, { cacheDisabled: true }),
};

/** Defines the pane for the user's place: a list, a dashboard or a screen of the app. */
function getRootPane(screen: ScreenOptions): LayoutDefinition | undefined {
  const { root = '', module, dashboardId, link, parentModule = '', parentModelId, action } = screen;
  const define = SCREENS_BY_ROOT[root];
  if (define) return define(screen);
  if (dashboardId) return getDashboardRootPane(screen);
  if (link) {
    const relatedModule = app.data.getRelatedModule(parentModule, link) || undefined;
    const place = { module: relatedModule, link, parentModule, parentModelId };
    return defineScreen('list', relatedModule, { ...place, subType: 'relationships' });
  }
  if (action === 'related-maps') {
    const place = { module: parentModule, parentModule, parentModelId };
    return defineScreen('maps-filtered-list', parentModule, place);
  }
  return defineScreen('list', module, { module });
}

/** A record's dashboard opens beside the list or dashboard that it was opened from. Other dashboards replace it. */
function getDashboardRootPane(screen: ScreenOptions): LayoutDefinition {
  const { parentDashboardId, parentDashletId, parentModule, linkParentModule } = screen;
  if (screen.modelId || !isRecordDashboard(screen)) return defineDashboard(screen);
  if (parentDashboardId) {
    return defineDashboard({ dashboardId: parentDashboardId, dashletId: parentDashletId });
  }
  const related = {
    link: screen.moduleLink,
    parentModule: linkParentModule,
    parentModelId: screen.linkParentModelId,
    subType: 'relationships',
  };
  return defineScreen('list', parentModule, { module: parentModule, ...(linkParentModule && related) });
}

function isRecordDashboard({ dashboardId, parentModule, parentModelId }: ScreenOptions): boolean {
  return Boolean(dashboardId && parentModule && parentModelId);
}

function defineDashboard(screen: ScreenOptions): LayoutDefinition {
  const place = pick(screen, 'dashboardId', 'dashletId', 'parentModule', 'parentModelId');
  return defineScreen('dashboard', 'Dashboards', { module: 'Dashboards', ...place });
}

/** Defines the pane for what the user has opened: a record, a form or a record's dashboard. */
function getRecordPane(screen: ScreenOptions): LayoutDefinition | undefined {
  const { module, modelId, flowId, dashboardId, link, action, isLoggingCall } = screen;
  if (module === 'Dashboards') return undefined;
  if (!modelId && isRecordDashboard(screen)) return { ...defineDashboard(screen), animateRender: false };
  if (!modelId && action !== 'create' && action !== 'associate') return undefined;
  if (link) return getRelatedRecordPane(screen, link);
  if (action === 'create') return defineScreen('edit', module, { module, create: true, isLoggingCall });
  const record = defineScreen(action ? 'edit' : 'detail', module, { module, modelId, flowId });
  return dashboardId ? { ...record, animateRender: false } : record;
}

/** Sets no module on these screens. Their context derives it from the link. */
function getRelatedRecordPane(screen: ScreenOptions, link: string): LayoutDefinition {
  const { parentModule = '', parentModelId, modelId, action, isLoggingCall } = screen;
  const module = app.data.getRelatedModule(parentModule, link) || undefined;
  const place = { link, parentModule, parentModelId };
  if (action === 'create') return defineScreen('edit', module, { ...place, create: true, isLoggingCall });
  if (action !== 'associate') return defineScreen(action ? 'edit' : 'detail', module, { ...place, modelId });
  return defineScreen('selection-list', module, {
    ...place,
    context: new Context({ module }).prepare(),
    cacheDisabled: true,
    multiselect: app.data.canHaveMany(parentModule, link),
  });
}
