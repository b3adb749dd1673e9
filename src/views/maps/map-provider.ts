import type { Coordinates } from '../../plugins/address-request';

/** What is found for a text, or for a position. */
export interface Place extends Coordinates {
  /** On one line. */
  address: string;
  country?: string;
  postalcode?: string;
}

export interface RouteStep {
  /** Label key of what to do, and the road that follows. */
  label: string;
  street: string;
  /** Metres. */
  distance: number;
}

export interface Route {
  line: Coordinates[];
  steps: RouteStep[];
  /** Metres. */
  distance: number;
  /** Seconds. */
  duration: number;
}

export interface PinOptions {
  title: string;
  isDraggable?: boolean;
  onTap?(): void;
}

/** A map on the screen, with pins on it. */
export interface MapCanvas {
  addPin(position: Coordinates, options: PinOptions): void;
  removePins(): void;
  /** Where the first pin stands, also after the user has moved it. */
  readonly pinPosition: Coordinates | undefined;
  /** Shows one place from near. */
  center(position: Coordinates): void;
  /** Shows all pins. */
  fitPins(): void;
  /** Shows the way in place of the pins. */
  drawRoute(line: Coordinates[]): void;
  dispose(): void;
}

/** Where maps come from, and who knows places and ways. The screens know nothing else of it. */
export interface MapProvider {
  /** Whether somebody finds addresses. */
  readonly canFindPlaces: boolean;
  readonly canFindRoutes: boolean;
  /** Gets ready what everything else needs; after a failure the next call tries again. */
  initialize(): Promise<void>;
  createMap(element: HTMLElement, onTap?: (position: Coordinates) => void): MapCanvas;
  findPlaces(text: string): Promise<Place[]>;
  /** The address of a position. */
  findAddress(position: Coordinates): Promise<Place>;
  /** The way by car from the first place to the last, past those between; nothing when there is none. */
  findRoute(places: Coordinates[]): Promise<Route | undefined>;
}
