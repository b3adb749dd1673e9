import {
  divIcon,
  type FitBoundsOptions,
  type Map as Leaflet,
  latLngBounds,
  map,
  marker,
  polyline,
  tileLayer,
} from 'leaflet';
import { app } from '../../framework/app';
import type { Coordinates } from '../../plugins/address-request';
import type { MapCanvas, PinOptions } from './map-provider';

const OPEN_STREET_MAP = 'openstreetmap.org';
const COPYRIGHT = '<a href="https://www.openstreetmap.org/copyright">© OpenStreetMap contributors</a>';
const CLOSEST = 19;
/** Keeps the content away from the edges and from the buttons in the corner. */
const MARGINS = { paddingTopLeft: [80, 56], paddingBottomRight: [40, 24] } satisfies FitBoundsOptions;

/** A map on the screen, rendered by Leaflet. */
export class LeafletMap implements MapCanvas {
  readonly #map: Leaflet;
  #pins: ReturnType<typeof marker>[] = [];
  #isZooming = false;
  /** The size of the map changes with the panels below it. */
  readonly #resizing = new ResizeObserver(() => this.#map.invalidateSize());

  constructor(element: HTMLElement, tileUrl: string, onTap?: (position: Coordinates) => void) {
    this.#map = map(element, { center: [20, 0], zoom: 2, worldCopyJump: true });
    this.#map.attributionControl.setPrefix(false);
    this.#map.on('zoomstart zoomend', ({ type }) => {
      this.#isZooming = type === 'zoomstart';
    });
    const attribution = tileUrl.includes(OPEN_STREET_MAP) ? COPYRIGHT : undefined;
    const tiles = tileLayer(tileUrl, { maxZoom: CLOSEST, attribution }).addTo(this.#map);
    // Show only one notice. The pins work without the map images.
    tiles.once('tileerror', () => {
      const messages = app.lang.get('LBL_MAP_ERROR_LOAD');
      app.alert.show('map_tiles', { level: 'warning', messages, autoClose: true });
    });
    this.#resizing.observe(element);
    if (onTap) this.#map.on('click', ({ latlng }) => onTap(toCoordinates(latlng.wrap())));
  }

  addPinOnMap({ latitude, longitude }: Coordinates, { title, isDraggable, onTap }: PinOptions): void {
    const image = document.createElement('img');
    image.src = app.config.korvelMaps.pinIconPath;
    image.alt = '';
    const icon = divIcon({ html: image, className: 'map__pin', iconSize: [44, 44], iconAnchor: [22, 42] });
    const pin = marker([latitude, longitude], { icon, title, alt: title, draggable: isDraggable });
    if (onTap) pin.on('click', onTap);
    this.#pins.push(pin.addTo(this.#map));
  }

  removeAllPins(): void {
    for (const pin of this.#pins) pin.remove();
    this.#pins = [];
  }

  get pinPosition(): Coordinates | undefined {
    const [pin] = this.#pins;
    return pin && toCoordinates(pin.getLatLng().wrap());
  }

  center({ latitude, longitude }: Coordinates): void {
    this.#map.setView([latitude, longitude], app.config.korvelMaps.defaultZoom);
  }

  fitPins(): void {
    const bounds = latLngBounds(this.#pins.map((pin) => pin.getLatLng()));
    const maxZoom = app.config.korvelMaps.defaultZoom;
    if (bounds.isValid()) this.#map.fitBounds(bounds, { ...MARGINS, maxZoom, animate: false });
  }

  drawRoute(line: Coordinates[]): void {
    const points = line.map(({ latitude, longitude }): [number, number] => [latitude, longitude]);
    const route = polyline(points, { className: 'map__route-line' }).addTo(this.#map);
    // The panel with the steps has just appeared, so the map is smaller now.
    this.#map.invalidateSize();
    this.#map.fitBounds(route.getBounds(), { ...MARGINS, animate: false });
  }

  dispose(): void {
    this.#resizing.disconnect();
    // The library throws when the map is removed during a zoom.
    if (this.#isZooming) this.#map.once('moveend', () => this.#map.remove());
    else this.#map.remove();
  }
}

function toCoordinates({ lat, lng }: { lat: number; lng: number }): Coordinates {
  return { latitude: lat, longitude: lng };
}
