import { app } from '../../framework/app';
import { defineScreen } from './define-screen';
import type { LayoutDefinition, Panes, ScreenOptions } from './screen-options';

/** What the panes show when the address names a dashboard. */
export function getDashboardPanes(screen: ScreenOptions): Panes {
  const { module, modelId, action, dashboardId, dashletId, parentModule, parentModelId } = screen;
  const dashboard = defineDashboard({ dashboardId, dashletId, parentModule, parentModelId });
  if (modelId) {
    const place = { module, modelId, ...(action === 'create' && { create: true }) };
    return { root: dashboard, record: defineScreen(action ? 'edit' : 'detail', module, place) };
  }
  const hasParent = parentModule && parentModelId;
  return app.isTablet && hasParent ? { root: getParentPane(screen), record: dashboard } : { root: dashboard };
}

function defineDashboard(members: LayoutDefinition): LayoutDefinition {
  return defineScreen('dashboard', 'Dashboards', { module: 'Dashboards', ...members });
}

/** The dashboard or list from which the dashboard of a record was opened. */
function getParentPane(screen: ScreenOptions): LayoutDefinition {
  const {
    parentDashboardId,
    parentDashletId,
    parentModule,
    linkParentModule,
    linkParentModelId,
    moduleLink,
  } = screen;
  if (parentDashboardId) {
    return defineDashboard({ dashboardId: parentDashboardId, dashletId: parentDashletId });
  }
  const related = {
    link: moduleLink,
    parentModule: linkParentModule,
    parentModelId: linkParentModelId,
    subType: 'relationships',
  };
  return defineScreen('list', parentModule, { module: parentModule, ...(linkParentModule && related) });
}
