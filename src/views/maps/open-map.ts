import type { MapScreen, MapSource } from '../../app/device/maps-manager';
import { takeFailureText } from '../../app/errors/take-failure-text';
import { logError } from '../../app/logger';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { coverWhile } from '../../ui/areas/load-patiently';
import { GeocodingView } from './geocoding-view';
import { LeafletProvider } from './leaflet-provider';
import type { MapProvider } from './map-provider';
import { MapView } from './map-view';
import { buildPins, getPosition, type Pin } from './pins';

/** The data with which a map screen opens. */
export interface MapData {
  pins: Pin[];
  provider: MapProvider;
  /** Label of the address to show, if the user asked for a specific one. */
  addressFieldGroup?: string;
  /** Shows the route between the pins. */
  isRoute?: boolean;
  [member: string]: unknown;
}

const VIEWS = { map: MapView, geocoding: GeocodingView };
const provider = new LeafletProvider();

/**
 * Shows records on a map, or the route between two, or lets the user place a single record. Reports errors to the
 * user. Resolves with false if the server could not be asked for their places.
 */
export async function openMap(source: MapSource, screen: MapScreen): Promise<boolean> {
  const isOnShow = app.controller.layoutManager.watchShown();
  try {
    const [pins] = await coverWhile(Promise.all([buildPins(source), provider.initializeEnvironment()]));
    if (!isOnShow()) return true;
    const addressFieldGroup = 'model' in source ? source.addressFieldGroup : undefined;
    const data: MapData = { pins, provider, addressFieldGroup, isRoute: screen === 'route' };
    const [pin, ...others] = pins;
    if (!pin) throw new Error(app.lang.get('LBL_MAPS_MISSING_GEOCODING_RECORD'));
    if (screen === 'geocoding') loadGeocodingScreen(data);
    else if (others.length || pin.geocode) loadMapScreen(data);
    else await openUnplaced(pin, data);
    return true;
  } catch (error) {
    if (isOnShow()) showMapError(error);
    return !(error instanceof HttpError);
  }
}

/** Shows a single record that has no position. */
async function openUnplaced(pin: Pin, data: MapData): Promise<void> {
  const { addressFieldGroup: group } = data;
  const addresses = pin.addresses.filter((address) => !group || group in address);
  if (addresses.length) {
    if (provider.canFindPlaces) loadMapScreen(data);
    else await app.deviceServices.openAddress({ addresses });
  } else if (await app.dialogs.showConfirm(app.lang.get('LBL_MOBILE_GEOCODE_MANUAL_CONFIRM'))) {
    loadGeocodingScreen(data);
  }
}

function loadMapScreen(data: MapData): void {
  const module = getModule(data.pins);
  show('map', data, { title: app.lang.getModuleName(module, { plural: true }) });
}

function loadGeocodingScreen(data: MapData): void {
  show('geocoding', data, { title: app.lang.get('LBL_MAP_GEOCODING_RECORD'), save: true });
}

/** The module of the records that the user selected, even if other records represent them on the map. */
function getModule([pin]: Pin[]): string {
  return String(pin?.record.get('parent_module') || pin?.record.module);
}

function show(name: 'map' | 'geocoding', data: MapData, header: { title: string; save?: boolean }): void {
  app.controller.loadScreen({
    view: app.componentRegistry.getViewClass(name) ?? VIEWS[name],
    context: new Context({ module: getModule(data.pins), skipFetch: true }),
    data,
    isDynamic: true,
    fullScreen: true,
    headerConfig: { enabled: true, cancel: true, mainMenu: false, ...header },
  });
}

/** Shows the route between two records in the device's preferred app. */
export async function openRoute(ends: { model: TarvoBean }[]): Promise<void> {
  const isOnShow = app.controller.layoutManager.watchShown();
  try {
    const found = await coverWhile(Promise.all(ends.map(buildPins)));
    if (!isOnShow()) return;
    if (found.some((pins) => pins.length > 1)) {
      const { maxCollectionLength: num } = app.config.korvelMaps;
      throw new Error(app.lang.get('LBL_MAPS_MAX_COLLECTION_LENGTH', undefined, { num }));
    }
    const [locationFrom, location] = found.map(([pin]) => getPosition(pin?.geocode));
    if (!locationFrom || !location) throw new Error(app.lang.get('LBL_MAPS_MISSING_GEOCODING_RECORD'));
    await app.deviceServices.openAddress({
      location,
      locationFrom,
      showDirections: true,
      useDefaultNavigator: true,
    });
  } catch (error) {
    if (isOnShow()) showMapError(error);
  }
}

function showMapError(error: unknown): void {
  logError(error);
  // The login screen has said that the session has ended.
  if (!app.api.isAuthenticated()) return;
  const label = app.lang.get('LBL_MAP_ERROR_LOAD');
  let messages: string | string[] = (error instanceof Error && error.message) || label;
  if (error instanceof HttpError) {
    const reason = takeFailureText();
    // Nothing is left to say if the request was canceled.
    if (!reason) return;
    messages = [label, reason];
  }
  app.alert.show('maps_open_error', { level: 'error', messages, autoClose: true });
}
