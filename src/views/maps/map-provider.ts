import type { Coordinates } from '../../plugins/address-request';

/** A search result for a text or a position. */
export interface Place extends Coordinates {
  /** The address on a single line. */
  address: string;
  country?: string;
  postalcode?: string;
}

export interface RouteStep {
  /** Label key of the turn, and the name of the next road. */
  label: string;
  street: string;
  /** In meters. */
  distance: number;
}

export interface Route {
  line: Coordinates[];
  steps: RouteStep[];
  /** In meters. */
  distance: number;
  /** In seconds. */
  duration: number;
}

export interface PinOptions {
  title: string;
  isDraggable?: boolean;
  onTap?(): void;
}

/** A map on the screen, with pins on it. */
export interface MapCanvas {
  addPinOnMap(position: Coordinates, options: PinOptions): void;
  removeAllPins(): void;
  /** Position of the first pin, updated when the user moves it. */
  readonly pinPosition: Coordinates | undefined;
  /** Zooms in on a single place. */
  center(position: Coordinates): void;
  /** Makes all pins visible. */
  fitPins(): void;
  /** Shows the route instead of the pins. */
  drawRoute(line: Coordinates[]): void;
  dispose(): void;
}

/** The provider of maps, places and routes. The screens only use this interface. */
export interface MapProvider {
  /** Whether a service for finding addresses is available. */
  readonly canFindPlaces: boolean;
  readonly canFindRoutes: boolean;
  /** Prepares the provider. Must run before anything else. After a failure the next call tries again. */
  initializeEnvironment(): Promise<void>;
  createMap(element: HTMLElement, onTap?: (position: Coordinates) => void): MapCanvas;
  findPlaces(text: string): Promise<Place[]>;
  /** Finds the address of a position. */
  getAddressFromLocation(position: Coordinates): Promise<Place>;
  /**
   * Finds the route by car from the first place to the last, via the places in between. Returns nothing when there is
   * no route.
   */
  findRoute(places: Coordinates[]): Promise<Route | undefined>;
}
