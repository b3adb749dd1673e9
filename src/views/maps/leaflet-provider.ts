import { app } from '../../framework/app';
import type { Coordinates } from '../../plugins/address-request';
import { LeafletMap } from './leaflet-map';
import type { MapCanvas, MapProvider, Place, Route } from './map-provider';
import { readPlaces, readRoute } from './map-services';

const KEY = '{key}';
/** The router's codes for "no route found". */
const NO_ROUTE = ['NoRoute', 'NoSegment'];

/** Shows maps with Leaflet. The settings determine the services for map images, addresses and routes. */
export class LeafletProvider implements MapProvider {
  #key?: string;

  get #settings() {
    return app.config.korvelMaps;
  }

  get canFindPlaces(): boolean {
    return Boolean(this.#settings.geocoderUrl);
  }

  get canFindRoutes(): boolean {
    return Boolean(this.#settings.routerUrl);
  }

  /** Loads the key for services that need one from the server. */
  async initializeEnvironment(): Promise<void> {
    const { tileUrl, geocoderUrl, routerUrl } = this.#settings;
    const needsKey = [tileUrl, geocoderUrl, routerUrl].some((url) => url.includes(KEY));
    if (!needsKey || this.#key !== undefined) return;
    const url = app.api.buildURL('maps/getApiKey/bing', 'read');
    this.#key = String(await app.api.callAsync('read', url));
  }

  #addKey(url: string): string {
    return url.replaceAll(KEY, encodeURIComponent(this.#key ?? ''));
  }

  createMap(element: HTMLElement, onTap?: (position: Coordinates) => void): MapCanvas {
    return new LeafletMap(element, this.#addKey(this.#settings.tileUrl), onTap);
  }

  async findPlaces(text: string): Promise<Place[]> {
    if (!text) return [];
    const query = new URLSearchParams({ q: text, limit: String(this.#settings.maxSearchResults) });
    return readPlaces(await this.#ask(this.#settings.geocoderUrl, `api?${query}`));
  }

  async getAddressFromLocation({ latitude, longitude }: Coordinates): Promise<Place> {
    const query = new URLSearchParams({ lat: String(latitude), lon: String(longitude) });
    const [place] = readPlaces(await this.#ask(this.#settings.geocoderUrl, `reverse?${query}`));
    if (!place) throw new Error('The position has no address.');
    return place;
  }

  async findRoute(places: Coordinates[]): Promise<Route | undefined> {
    const stops = places.map(({ latitude, longitude }) => `${longitude},${latitude}`).join(';');
    const path = `route/v1/driving/${stops}?steps=true&geometries=geojson`;
    const answer = await this.#ask(this.#settings.routerUrl, path);
    return NO_ROUTE.includes(String(answer.code)) ? undefined : readRoute(answer);
  }

  /** These services don't belong to the CRM server, so they get no data that identifies the user. */
  async #ask(service: string, path: string): Promise<Record<string, unknown>> {
    // The setting can have a query of its own, such as a key. It goes to the end.
    const [base = '', query] = service.split('?');
    const url = this.#addKey(base + path + (query ? `&${query}` : ''));
    const { isOk, content } = await load(url).catch((cause) => {
      // The browser's own texts are in English, and only for developers.
      throw new Error(app.lang.get('ERR_MOBILE_CONNECTION_FAILED'), { cause });
    });
    if (!isOk && !NO_ROUTE.includes(String(content.code))) {
      throw new Error(app.lang.get('LBL_MAP_ERROR_LOAD'));
    }
    return content;
  }
}

/** Rejects without a connection, and if something else than the service answers, such as a proxy with its own page. */
async function load(url: string): Promise<{ isOk: boolean; content: Record<string, unknown> }> {
  const signal = AbortSignal.timeout(app.config.serverTimeout * 1000);
  const answer = await fetch(url, { credentials: 'omit', referrerPolicy: 'origin', signal });
  return { isOk: answer.ok, content: await answer.json() };
}
