import type { ComponentClass } from '../framework/components/component-classes';
import type { SyncView } from './sync-view';

/** Services that the rooms around the user interface provide, with the members that it calls itself. */
export interface StepRegistry {
  addRoutes(routes: unknown, options?: object): void;
}

/** Lets views that show the same records keep each other current. */
export interface SyncableViewsManager {
  registerView(view: SyncView): void;
  unregisterView(view: SyncView): void;
  triggerViewSync(source: SyncView, ...data: unknown[]): void;
}

export interface SyncAlertManager {
  hideSyncAlert(): void;
}

/** Turns records into what the items of a list show. */
export interface ListItemDataProviders {
  add(definition: unknown): void;
}

export interface Dashboards {
  DashletView: ComponentClass;
  registerDashlet(type: string, dashletClass: ComponentClass): void;
}

declare module '../framework/expected-services' {
  interface Navigation {
    manager?: { started: boolean };
  }
  interface ScreenController {
    navigate(url: string, initiator?: string): void;
  }
  interface DeviceServices {
    openUrl(url: string): void;
  }
  interface TarvoServices {
    dashboards?: Dashboards;
  }
}

declare module '../framework/app' {
  interface Services {
    listItemDataProviders?: ListItemDataProviders;
    stepRegistry?: StepRegistry;
    syncableViewsManager?: SyncableViewsManager;
    syncAlertManager?: SyncAlertManager;
  }
}
