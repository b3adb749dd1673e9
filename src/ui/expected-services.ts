import type { ComponentClass } from '../framework/components/component-classes';
import type { TarvoBean } from '../framework/records/tarvo-bean';

/** Turn records into what the items of a list show. */
export interface ListItemDataProviders {
  /** By name; "ListItem" serves every list that names none of the others. */
  storage: Record<string, ListItemDataProvider | undefined>;
  add(definition: unknown): void;
}

export interface ListItemDataProvider {
  prepareItemData(record: TarvoBean, view: object, options?: unknown): object;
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
