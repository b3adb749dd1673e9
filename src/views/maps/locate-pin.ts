import { truncate } from 'lodash-es';
import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import { isolate } from '../../framework/language/isolate';
import type { AddressParts } from '../../framework/records/record-addresses';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { Coordinates } from '../../plugins/address-request';
import { chooseAddress } from '../navigation-apps/open-address';
import type { MapProvider } from './map-provider';
import { getPosition, type Pin } from './pins';

const LONGEST_NAME = 50;

/** Key of the alert for an address that wasn't found. */
export const PLACE_ALERT = 'goecoded_error';

/** Returns the title of a pin. A record that represents another one shows that one's name. */
export function getRecordTitle(record: TarvoBean): string {
  return String(record.get('parent_name') || getRecordName(record));
}

export function getAddressAsString(address: AddressParts = {}): string {
  return Object.values(address).join(', ');
}

/**
 * Returns the position of a pin: the one stored for its record, or else that of its address. If there are several
 * addresses, the user chooses. Returns nothing when no place is found or chosen.
 */
export async function locatePin(
  pin: Pin,
  provider: MapProvider,
  addressFieldGroup?: string,
): Promise<Coordinates | undefined> {
  const addresses = pin.addresses.filter((entry) => !addressFieldGroup || addressFieldGroup in entry);
  const position = addressFieldGroup ? undefined : getPosition(pin.geocode);
  if (position || !addresses.length || !provider.canFindPlaces) return position;
  const name = truncate(getRecordTitle(pin.record), { length: LONGEST_NAME + 3 });
  const title = `${app.lang.get('LBL_MOBILE_CHOOSE_ADDRESS')}: ${isolate(name)}`;
  const address = await chooseAddress(addresses, title);
  return address && locateAddress(getAddressAsString(address), provider);
}

/** Finds the position of an address. Tells the user when there is no match, or when the service can't be reached. */
export async function locateAddress(
  address: string,
  provider: MapProvider,
): Promise<Coordinates | undefined> {
  const isOnShow = app.controller.layoutManager.watchShown();
  const places = await provider.findPlaces(address).catch(logError);
  if (places?.[0] || !isOnShow()) return places?.[0];
  const label = places ? 'LBL_MOBILE_ADDRESS_NOT_GEOCODED' : 'ERR_MOBILE_CONNECTION_FAILED';
  const messages = app.lang.get(label, undefined, { address: isolate(address) });
  app.alert.show(PLACE_ALERT, { level: 'error', messages, autoClose: true });
  return undefined;
}
