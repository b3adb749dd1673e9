import { app } from '../../framework/app';
import { closeKeyboard } from './close-keyboard';
import { getLayoutMode } from './layout-mode';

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
    /** The device was turned, to the angle that the web view gives. */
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

/** The web view reports its new size only some time after the device was turned. */
const TURNING_TIME = 1000;

/** Decides once whether the app looks like on a phone or on a tablet, and follows how the device is held. */
export class DeviceOrientationManager implements DeviceScreen {
  #orientation: OrientationName = Orientation.PORTRAIT;
  #width = 0;
  #viewport: HTMLMetaElement | null = null;
  #defaultViewport = '';

  get orientation(): OrientationName {
    return this.#orientation;
  }

  get width(): number {
    return this.#width;
  }

  init(): void {
    this.#viewport = document.querySelector<HTMLMetaElement>('#viewport-meta');
    this.#defaultViewport = this.#viewport?.content ?? '';
    this.computeMode();
    this.updateOrientation();
    window.addEventListener('orientationchange', () => this.onOrientationChange());
  }

  /** Chooses between the looks of a phone and a tablet. Turning the device doesn't change that. */
  computeMode(): void {
    const { innerWidth, innerHeight, devicePixelRatio } = window;
    const isUpright = matchMedia('(orientation: portrait)').matches;
    const [width, height] = isUpright ? [innerWidth, innerHeight] : [innerHeight, innerWidth];
    const mode = getLayoutMode({
      ...app.platform,
      deviceMode: app.config.deviceMode,
      width,
      height,
      pixelRatio: devicePixelRatio || 1,
    });
    this.#width = width;
    app.isTablet = mode.isTablet;
    app.isBodyScrollRequired = mode.isBodyScrollRequired;
    for (const [name, isSet] of Object.entries(mode.bodyClasses)) document.body.classList.toggle(name, isSet);
  }

  updateOrientation(): void {
    this.#orientation = getOrientation();
    if (this.#viewport && app.platform.ios && app.isTablet) {
      this.#viewport.content = `${this.#defaultViewport}, height=${window.innerHeight}`;
    }
    for (const name of Object.values(Orientation)) {
      document.documentElement.classList.toggle(name, name === this.#orientation);
    }
  }

  /** Screens hear of every turn, also of one that ends as it began: their sizes may have changed meanwhile. */
  onOrientationChange(): void {
    if (app.isTablet) closeKeyboard();
    document.body.classList.add('rotate');
    setTimeout(() => {
      document.body.classList.remove('rotate');
      if (app.platform.ios) window.scrollTo(0, window.scrollY);
      this.updateOrientation();
      this.#announce();
    }, TURNING_TIME);
  }

  /** The device may have been turned while the app was in the background. */
  onAppResume(): void {
    setTimeout(() => {
      const previous = this.#orientation;
      this.updateOrientation();
      if (this.#orientation !== previous) this.#announce();
    }, TURNING_TIME);
  }

  #announce(): void {
    app.trigger('app:orientation:changed', window.orientation);
  }
}

function getOrientation(): OrientationName {
  const { landscape, portrait } = app.config.deviceMode;
  if (app.isTablet && portrait) return Orientation.PORTRAIT;
  if (app.isTablet && landscape) return Orientation.LANDSCAPE;
  const { clientWidth, clientHeight } = document.body;
  const isLying = app.platform.ios ? Math.abs(window.orientation) === 90 : clientWidth > clientHeight;
  return isLying ? Orientation.LANDSCAPE : Orientation.PORTRAIT;
}
