import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import { getPanes, isViewPlace } from '../screens/layout-definitions';
import type { ScreenPlace } from '../screens/screen-options';
import { LoadScreenError, type LoadScreenErrorCode } from './load-screen-error';

type ModulePlace = Pick<ScreenPlace, 'module' | 'parentModule' | 'link'>;

/** Returns the reason why a screen can't be shown, if there is one. */
export function findScreenError(place: ScreenPlace = {}): LoadScreenErrorCode | undefined {
  const { root, dashboardId, action } = place;
  if (dashboardId || root === 'Dashboards') return findDashboardError(place);
  if (!canLoadModuleScreen(place)) return LoadScreenError.NO_MODULE;
  const module = place.module ?? getLinkedModule(place) ?? place.parentModule;
  if (!app.offlineEnabled && (root === 'Offline' || module === 'TxLog')) {
    return LoadScreenError.NO_OFFLINE_MODE;
  }
  if (!hasView(place)) return LoadScreenError.UNKNOWN_STEP;
  if (!module || app.config.modules.nonAclModules.includes(module)) return undefined;
  const isAllowed = action !== 'create' || canCreateModule(module);
  return isAllowed && app.acl.hasAccess('access', module) ? undefined : LoadScreenError.NO_CREATE_ACCESS;
}

/** The address may belong to a screen that this version of the app doesn't have. */
function hasView(place: ScreenPlace): boolean {
  const { root, record = root } = getPanes(place);
  const views = record?.views;
  // The route of an extension may name the view class itself.
  return isViewPlace(views) ? app.componentRegistry.hasView(views) : Boolean(views);
}

/** Returns whether the user has access to every module of a screen. */
export function canLoadModuleScreen(place: ModulePlace): boolean {
  const visible = [
    ...app.metadata.getModuleNames({ filter: 'visible' }),
    ...app.config.ui.constantlyVisibleViews,
  ];
  return [place.module, place.parentModule, getLinkedModule(place)].every(
    (module) => module === undefined || visible.includes(module),
  );
}

function findDashboardError({ dashboardId = '', dashletId }: ScreenPlace): LoadScreenErrorCode | undefined {
  const { dashboards } = app.tarvo;
  if (!app.supportedFeatures.dashboards) return LoadScreenError.NO_DASHBOARDS_MODULE;
  if (!dashboards.getDashboard(dashboardId)) return LoadScreenError.NO_DASHBOARD;
  if (dashletId && !dashboards.isDashletAvailable(dashboardId, dashletId)) return LoadScreenError.NO_DASHLET;
  return undefined;
}

/** Returns the module behind a link, or an empty string if the link doesn't exist. */
function getLinkedModule({ parentModule, link }: ModulePlace): string | undefined {
  return parentModule && link ? app.data.getRelatedModule(parentModule, link) || '' : undefined;
}
