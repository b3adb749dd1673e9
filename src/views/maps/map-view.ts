import { isEqual, sortBy } from 'lodash-es';
import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { Coordinates } from '../../plugins/address-request';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { describeRoute } from './describe-route';
import { getAddressAsString, getRecordTitle, locatePin, PLACE_ALERT } from './locate-pin';
import type { MapCanvas, Route } from './map-provider';
import type { MapData } from './open-map';
import { getPosition, type Pin } from './pins';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    map: typeof MapView;
  }
}

interface MapOptions extends TarvoViewOptions {
  data: MapData;
}

const LOWEST_PANEL = 25;

interface Place {
  pin: Pin;
  position: Coordinates;
}

/** Shows records on a map, and the route to one of them. */
export class MapView extends StaticView {
  declare options: MapOptions;
  override _stringType = 'map';
  override template = 'map';
  override className = 'map';
  #map?: MapCanvas;
  readonly #places: Place[] = [];
  #selected?: Place;
  #tapped?: Place;
  #isRouting = false;
  /** The route has taken the place of the pins. */
  #hasRoute = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .map__route-btn': () => this.buildRoute(),
      'pointerdown .map-route-path__line': this.#startResize,
      'pointermove .map-route-path__line': this.#resize,
      'click .leaflet-control-attribution a': openOutside,
      ...own,
    });
  }

  override onAfterShow(): void {
    super.onAfterShow();
    const { provider, isRoute } = this.options.data;
    const area = this.$('.map__area').get(0);
    // The screen also appears again when another one over it closes.
    if (this.#map || !area) return;
    this.#map = provider.createMap(area);
    (isRoute ? this.#showRecordRoute() : this.#showPins()).catch(logError);
  }

  /**
   * Adds the pins one by one, because the user may have to choose an address for each. Those with a known position don't wait
   * for that.
   */
  async #showPins(): Promise<void> {
    const { provider, addressFieldGroup } = this.options.data;
    const pins = sortBy(this.options.data.pins, ({ geocode }) => !geocode);
    let count = 0;
    let isSearchMissing = false;
    for (const [index, pin] of pins.entries()) {
      const position = await locatePin(pin, provider, addressFieldGroup);
      if (this.disposed || !this.#map || this.#hasRoute) return;
      if (!position) {
        isSearchMissing ||= !provider.canFindPlaces && pin.addresses.length > 0;
        continue;
      }
      count += 1;
      const place = { pin, position };
      this.#places.push(place);
      this.#map.addPinOnMap(position, { title: getRecordTitle(pin.record), onTap: () => this.#tap(place) });
      if (pins.length === 1) {
        this.#map.center(position);
        this.#select(place);
      }
      // Pins with a known position are shown together.
      else if (!pins[index + 1]?.geocode) this.#map.fitPins();
    }
    // If only one is missing, the user has just seen its address.
    if (count === pins.length - 1 && app.alert.get(PLACE_ALERT)) return;
    if (isSearchMissing) warn('show_on_map', 'LBL_MAPS_NO_ADDRESS_SEARCH');
    else if (!count) warn('maps_empty', 'LBL_MAPS_MISSING_GEOCODING_RECORD');
    else if (count < pins.length) warn('show_on_map', 'LBL_ERR_MISSING_ON_MAP');
  }

  /** Customers in the same building have the same position. Another tap on the uppermost pin selects the next one. */
  #tap(place: Place): void {
    const together = this.#places.filter(({ position }) => isEqual(position, place.position));
    const index = this.#selected && place === this.#tapped ? together.indexOf(this.#selected) + 1 : -1;
    this.#select(index < 0 ? place : (together[index % together.length] ?? place));
    this.#tapped = place;
  }

  #select(place: Place): void {
    const { pin } = place;
    const { addressFieldGroup = '' } = this.options.data;
    const [first] = pin.addresses.flatMap((entry) => Object.values(entry));
    const asked = pin.addresses.find((entry) => addressFieldGroup in entry)?.[addressFieldGroup];
    const address = asked ? undefined : pin.geocode?.get('address');
    this.#selected = place;
    this.$('.map-pin-info__title').text(getRecordTitle(pin.record));
    this.$('.map-pin-info__subtitle').text(String(address || getAddressAsString(asked ?? first)));
    this.$('.map__pin-info').addClass('map__pin-info--visible');
  }

  // The route

  /** Shows the route from the user's position to the selected record, here or in the user's preferred app. */
  async buildRoute(): Promise<void> {
    const { provider } = this.options.data;
    const place = this.#selected;
    if (!place || this.#isRouting) return;
    const location = place.position;
    this.#setRouting(true);
    try {
      const { coords: locationFrom } = await app.mapsApps.getCurrentLocation();
      // The user may have selected another place meanwhile. The route wouldn't say where it leads.
      if (this.disposed || this.#selected !== place) return;
      const buildRouteHandler = () => this.showRoute([locationFrom, location]);
      await app.deviceServices.openAddress({
        location,
        locationFrom,
        showDirections: true,
        useDefaultNavigator: true,
        ...(provider.canFindRoutes && { buildRouteHandler }),
      });
    } catch (error) {
      if (!this.disposed) app.mapsApps.handleGetCurrentLocationError(error);
    } finally {
      this.#setRouting(false);
    }
  }

  #setRouting(isRouting: boolean): void {
    this.#isRouting = isRouting;
    this.$('.map__route-btn').toggleClass('map__route-btn--loading', isRouting);
  }

  async #showRecordRoute(): Promise<void> {
    const { pins } = this.options.data;
    const positions = pins.flatMap(({ geocode }) => getPosition(geocode) ?? []);
    if (positions.length < pins.length) warn('show_on_map', 'LBL_ERR_MISSING_ON_MAP');
    this.#showPlaces(positions);
    this.#map?.fitPins();
    await this.showRoute(positions);
  }

  #showPlaces(places: Coordinates[]): void {
    this.#map?.removeAllPins();
    for (const position of places) this.#map?.addPinOnMap(position, { title: '' });
  }

  async showRoute(places: Coordinates[]): Promise<void> {
    const selected = this.#selected;
    try {
      if (places.length < 2) throw new Error(app.lang.get('LBL_MAPS_CURRENT_LOC_ERROR'));
      const route = await this.options.data.provider.findRoute(places);
      if (this.disposed || this.#selected !== selected) return;
      if (route) this.#drawRoute(route, places);
      else warn('route_error', 'LBL_MAPS_ROUTE_NOT_FOUND');
    } catch (error) {
      if (this.disposed) return;
      const messages = error instanceof Error ? error.message : app.lang.get('LBL_MAP_ERROR_LOAD');
      app.alert.show('route_error', { level: 'error', messages, autoClose: true });
    }
  }

  #drawRoute(route: Route, places: Coordinates[]): void {
    this.#hasRoute = true;
    this.#selected = undefined;
    this.$('.map__pin-info').removeClass('map__pin-info--visible');
    this.$('.map-route-path__text').html(app.template.render('map-route', describeRoute(route)));
    this.$('.map__route-path').addClass('map__route-path--visible');
    this.#showPlaces(places);
    this.#map?.drawRoute(route.line);
  }

  /** Keeps sending pointer events to the handle until the user lets go. */
  #startResize({ target, originalEvent }: JQuery.TriggeredEvent): void {
    if (originalEvent instanceof PointerEvent) target.setPointerCapture(originalEvent.pointerId);
  }

  #resize({ target, originalEvent }: JQuery.TriggeredEvent): void {
    if (!(originalEvent instanceof PointerEvent) || !target.hasPointerCapture(originalEvent.pointerId))
      return;
    const { bottom, height } = this.el.getBoundingClientRect();
    const wanted = bottom - originalEvent.clientY;
    this.$('.map__route-path').css('height', Math.max(LOWEST_PANEL, Math.min(height, wanted)));
  }

  // Leaving

  /** The map uses every gesture, so only Cancel leaves the screen. */
  override handleBackButtonAction(): boolean {
    return true;
  }

  protected override _dispose(): void {
    this.#map?.dispose();
    this.#map = undefined;
    super._dispose();
  }
}

function warn(key: string, label: string): void {
  app.alert.show(key, { level: 'warning', messages: app.lang.get(label), autoClose: true });
}

/** Opens a link outside the app. Otherwise it would replace the app. */
export function openOutside(event: JQuery.TriggeredEvent): void {
  event.preventDefault();
  app.deviceServices.openUrl(event.currentTarget.href);
}
