import { DeviceOrientationManager, Orientation } from '../app/device/orientation-manager';
import type { FakeNetwork } from '../framework/api/test-network';
import { app } from '../framework/app';
import { startScreens } from '../test-screens';
import { enterArea } from '../ui/areas/area-loader';
import dashlets from '.';

/** Starts the app with its dashlets and all features that depend on the server's version. */
export function startDashlets(): FakeNetwork {
  const network = startScreens();
  app.augment('deviceOrientationManager', new DeviceOrientationManager());
  app.augment('Orientation', Orientation);
  app.supportedFeaturesDetector.init();
  app.supportedFeaturesDetector.updateByMetadata();
  enterArea(dashlets);
  return network;
}

/** Gives the user one dashboard, "d1", on the home screen or on the records of a module. */
export function setDashboard(entries: { id: string; view: object }[], module?: string): void {
  const place = module ? { dashboard_module: module, view_name: 'record' } : { dashboard_module: 'Home' };
  app.cache.set('dashboards', [{ id: 'd1', name: 'My day', ...place, metadata: { dashlets: entries } }]);
  app.tarvo.dashboards.start();
}

/** Closes all screens as for a sync, and then shows the last address again. */
export function interrupt(): void {
  app.controller.clean({ disposeAll: true });
  app.tarvo.dashboards.start();
  app.navigation.history.restore();
  app.router.refresh();
}
