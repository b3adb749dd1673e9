import type { ComponentClass } from '../framework/components/component-classes';

/** Turns records into what the items of a list show. */
export interface ListItemDataProviders {
  add(definition: unknown): void;
}

export interface Dashboards {
  DashletView: ComponentClass;
  registerDashlet(type: string, dashletClass: ComponentClass): void;
}

declare module '../framework/expected-services' {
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
  }
}
