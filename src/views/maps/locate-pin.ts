import { truncate } from 'lodash-es';
import { app } from '../../framework/app';
import type { AddressParts } from '../../framework/records/record-addresses';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { Coordinates } from '../../plugins/address-request';
import { chooseAddress } from '../navigation-apps/open-address';
import type { MapProvider } from './map-provider';
import { getPosition, type Pin } from './pins';

const LONGEST_NAME = 50;

/** Key of the alert that an address was not found. */
export const PLACE_ALERT = 'goecoded_error';

/** A record that stands for another one has its name. */
export function getPinTitle(record: TarvoBean): string {
  return String(record.get('parent_name') || getRecordName(record));
}

export function getAddressAsString(address: AddressParts = {}): string {
  return Object.values(address).join(', ');
}

/**
 * Where a pin stands: at the position that is stored for its record, or else where its address is. The user chooses
 * one of several addresses. Gives nothing when there is no such place, or none chosen.
 */
export async function locatePin(
  pin: Pin,
  provider: MapProvider,
  addressFieldGroup?: string,
): Promise<Coordinates | undefined> {
  const addresses = pin.addresses.filter((entry) => !addressFieldGroup || addressFieldGroup in entry);
  const position = addressFieldGroup ? undefined : getPosition(pin.geocode);
  if (position || !addresses.length || !provider.canFindPlaces) return position;
  const name = truncate(getPinTitle(pin.record), { length: LONGEST_NAME + 3 });
  const title = `${app.lang.get('LBL_MOBILE_CHOOSE_ADDRESS')}: ${name}`;
  const address = await chooseAddress(addresses, title);
  return address && locateAddress(getAddressAsString(address), provider);
}

/** Tells the user when nobody knows the address. */
export async function locateAddress(
  address: string,
  provider: MapProvider,
): Promise<Coordinates | undefined> {
  const [place] = await provider.findPlaces(address).catch(() => []);
  if (place) return place;
  const messages = app.lang.get('LBL_MOBILE_ADDRESS_NOT_GEOCODED', undefined, { address });
  app.alert.show(PLACE_ALERT, { level: 'error', messages, autoClose: true });
  return undefined;
}
