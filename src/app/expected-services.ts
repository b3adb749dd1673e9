import type { BeanCollection } from '../framework/records/bean-collection';
import type { AddressParts } from '../framework/records/record-addresses';
import type { TarvoBean } from '../framework/records/tarvo-bean';

/*
 * Services that the app does without so far, with the members that are called already. Whoever adds one declares
 * it in its own module, as every other service is, and takes it out of here.
 */

// What the phone tells, and is told

interface CallerId {
  getAvailableModules(): string[];
  start(): Promise<void>;
  /** Forgets the callers that the phone knows by name. */
  reset(options: { isHardReset: boolean; isForced: boolean }): Promise<void>;
}

/** The apps of the phone that can show an address. */
interface MapsApps {
  updateAvailableMapsApps(): Promise<void>;
  /** Where the device is now. */
  getCurrentLocation(): Promise<{ coords: { latitude: number; longitude: number } }>;
  /** Tells the user why nobody knows. */
  handleGetCurrentLocationError(error: unknown): void;
}

/** The app's own map. */
interface Maps {
  /** Shows one record or several, of one with several addresses that with the label. */
  openMap(
    source: { model: TarvoBean; addressFieldGroup?: string } | { collection: BeanCollection },
    screen: 'map',
  ): unknown;
}

declare module '../plugins/device-services' {
  interface DeviceServices {
    /** Shows one of the addresses, each under its label, in an app of the device. */
    openAddress?(options: { addresses: Record<string, AddressParts>[] }): void;
  }
}

declare module './start-up/tarvo' {
  interface Tarvo {
    maps?: Maps;
  }
}

declare module '../framework/app' {
  interface Services {
    callerId?: CallerId;
    callerIdSetup?: { isRequired(): boolean; setup(done: () => void): void };
    callerIdStorage?: { migratePatchTable(): Promise<void> };
    mapsApps?: MapsApps;
  }
}
