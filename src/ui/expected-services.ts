/*
 * Declares the dashboards service as optional, so callers must handle its absence before
 * registering dashlets.
 */
import type { ComponentClass } from '../framework/components/component-classes';

export interface Dashboards {
  DashletView: ComponentClass;
  registerDashlet(type: string, dashletClass: ComponentClass): void;
}

declare module '../framework/expected-services' {
  interface TarvoServices {
    dashboards?: Dashboards;
  }
}
