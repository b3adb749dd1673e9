import { app } from '../../framework/app';
import type { AddressRequest } from '../../plugins/address-request';
import { choose } from '../../plugins/choices';
import { getAvailableApps } from './available-apps';
import { getUrlFromNavScheme, type NavigationApp, toDestination, toPlace } from './map-address';

/** Shows an address, a place or a route in an app that the user chooses now or has chosen before. */
export async function openAddress(request: AddressRequest): Promise<void> {
  const { addresses, location, locationFrom, showDirections, buildRouteHandler } = request;
  const address = addresses && (await chooseAddress(addresses, 'LBL_MOBILE_CHOOSE_LOCATION'));
  if (addresses && !address) return;
  const destination = address ? toDestination(address) : toPlace(location);
  const start = locationFrom && toPlace(locationFrom);
  if (destination === undefined || (locationFrom && !start)) {
    app.dialogs.showAlert(app.lang.get('ERR_GEOLOCATION_INVALID_COORDINATES_MSG'));
    return;
  }
  const chosen = await chooseApp(request);
  if (!chosen) return;
  if (isOwnMap(chosen)) buildRouteHandler?.();
  else app.deviceServices._browseUrl(getUrlFromNavScheme(start, destination, chosen, showDirections));
}

/** Lets the user choose an address. Returns a single one immediately, and nothing when the user cancels. */
export async function chooseAddress<Address>(
  addresses: Record<string, Address>[],
  title: string,
): Promise<Address | undefined> {
  const labels = addresses.map((entry, index) => ({ [Object.keys(entry)[0] ?? '']: index }));
  const chosen = addresses[Number(await choose(labels, { title }))];
  return chosen && Object.values(chosen)[0];
}

const isOwnMap = ({ scheme }: NavigationApp) => !scheme;

/** Offers the built-in map only if it supports the request. */
async function chooseApp(request: AddressRequest): Promise<NavigationApp | undefined> {
  const able = (await getAvailableApps()).filter((each) => request.buildRouteHandler || !isOwnMap(each));
  const preferred = able.find(({ name }) => name === app.mapsApps.getCurrentApp());
  if (request.useDefaultNavigator && preferred) return preferred;
  const name = await choose(
    able.map((each) => each.name),
    { title: 'LBL_MOBILE_CHOOSE_NAVIGATOR' },
  );
  return able.find((each) => each.name === name);
}
