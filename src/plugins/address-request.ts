import type { AddressParts } from '../framework/records/record-addresses';

export interface Coordinates {
  latitude: number;
  longitude: number;
}

/** What is to be shown on a map of the device: an address or a place, or the way there. */
export interface AddressRequest {
  /** Each under its label; the user chooses one of several. */
  addresses?: Record<string, AddressParts>[];
  location?: Coordinates;
  /** Where the way starts; where the user is without it. */
  locationFrom?: Coordinates;
  showDirections?: boolean;
  /** Takes the app that the user has chosen in the settings. */
  useDefaultNavigator?: boolean;
  /** Shows the way on the app's own map. */
  buildRouteHandler?: () => unknown;
}
