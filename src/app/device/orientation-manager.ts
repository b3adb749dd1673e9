import { app } from '../../framework/app';

declare module '../../framework/app' {
  interface Services {
    deviceOrientationManager: DeviceOrientationManager;
    Orientation: typeof Orientation;
    /** The app shows a list and a record side by side. */
    isTablet: boolean;
    /** The page scrolls as a whole, not the areas of a screen. */
    isBodyScrollRequired: boolean;
  }
}

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** The device was turned; the angle is the one that the web view gives. */
    'app:orientation:changed': [angle?: number];
  }
}

export const Orientation = { LANDSCAPE: 'landscape', PORTRAIT: 'portrait' } as const;

export type OrientationName = (typeof Orientation)[keyof typeof Orientation];

/** What screens ask about the device's screen. */
export interface DeviceScreen {
  readonly orientation: OrientationName;
  /** Width in CSS pixels while the device stands upright. */
  readonly width: number;
}

/** Decides once whether the app looks like on a phone or on a tablet, and follows how the device is held. */
export class DeviceOrientationManager {
  readonly screen: DeviceScreen = { orientation: Orientation.PORTRAIT, width: 0 };

  init(): void {
    app.isTablet = false;
    app.isBodyScrollRequired = false;
  }
}
