import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

declare module '../start-up/tarvo' {
  interface Tarvo {
    maps: MapsManager;
  }
}

/** What to show: many records, or one record. `addressFieldGroup` selects one of its addresses. */
export type MapSource = { model: TarvoBean; addressFieldGroup?: string } | { collection: BeanCollection };

/** Which map to open: to place a record by hand, to show records, or to show a route between two. */
export type MapScreen = 'geocoding' | 'map' | 'route';

/** The app's own maps. Their code is loaded when the first map opens. */
export class MapsManager {
  /** Resolves with false if something could not be loaded. The user has been told, and can try again. */
  async openMap(source: MapSource, screen: MapScreen): Promise<boolean> {
    app.analyticsPendo.trackEvent('maps_openMap');
    const area = await app.areas.loadForUser('maps');
    return area ? area.openMap(source, screen) : false;
  }

  /** Opens the chosen maps app with the route from one record to another. */
  async openRoute(ends: [from: { model: TarvoBean }, to: { model: TarvoBean }]): Promise<void> {
    app.analyticsPendo.trackEvent('maps_openRoute');
    const area = await app.areas.loadForUser('maps');
    await area?.openRoute(ends);
  }
}
