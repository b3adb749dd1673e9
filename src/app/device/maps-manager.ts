import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

declare module '../start-up/tarvo' {
  interface Tarvo {
    maps: MapsManager;
  }
}

/** What to show: one record, with the address of that label when it has several, or many records. */
export type MapSource = { model: TarvoBean; addressFieldGroup?: string } | { collection: BeanCollection };

/** The screen to show it on: to place a record by hand, to see where records are, or the way between two. */
export type MapScreen = 'geocoding' | 'map' | 'route';

/** The app's own maps. Their code comes with the first one. */
export class MapsManager {
  async openMap(source: MapSource, screen: MapScreen): Promise<void> {
    app.analyticsPendo.trackEvent('maps_openMap');
    const area = await app.areas.loadForUser('maps');
    await area?.openMap(source, screen);
  }

  /** Has the chosen app of the device show the way from one record to another. */
  async openRoute(ends: [from: { model: TarvoBean }, to: { model: TarvoBean }]): Promise<void> {
    app.analyticsPendo.trackEvent('maps_openRoute');
    const area = await app.areas.loadForUser('maps');
    await area?.openRoute(ends);
  }
}
