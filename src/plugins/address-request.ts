import type { AddressParts } from '../framework/records/record-addresses';

export interface Coordinates {
  latitude: number;
  longitude: number;
}

/** An address, place or route to show on a map of the device. */
export interface AddressRequest {
  /** Each address under its label. If there are several, the user chooses one. */
  addresses?: Record<string, AddressParts>[];
  location?: Coordinates;
  /** The start of the route. By default, the user's position. */
  locationFrom?: Coordinates;
  showDirections?: boolean;
  /** Uses the navigation app from the user's settings. */
  useDefaultNavigator?: boolean;
  /** Shows the route on the app's own map. */
  buildRouteHandler?: () => unknown;
}
