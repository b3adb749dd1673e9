import { app } from '../../framework/app';
import { closeKeyboard } from './close-keyboard';
import { getLayoutMode } from './layout-mode';

declare module '../../framework/app' {
  interface Services {
    deviceOrientationManager: DeviceOrientationManager;
    Orientation: typeof Orientation;
    /** The app shows a list and a record side by side. */
    isTablet: boolean;
    /** The page scrolls as a whole, instead of the areas of a screen. */
    isBodyScrollRequired: boolean;
  }
}

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** The device was turned. The web view reports the angle. */
    'app:orientation:changed': [angle?: number];
  }
}

export const Orientation = { LANDSCAPE: 'landscape', PORTRAIT: 'portrait' } as const;

export type OrientationName = (typeof Orientation)[keyof typeof Orientation];

/** What screens need to know about the device's screen. */
export interface DeviceScreen {
  readonly orientation: OrientationName;
  /** Width in CSS pixels when the device is upright. */
  readonly width: number;
}

/** The web view reports its new size with a delay after a turn. */
const TURNING_TIME = 1000;

/** Chooses the phone or tablet layout once, and tracks the device's orientation. */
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

  /** Chooses between the phone and the tablet layout. Turning the device doesn't change it. */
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

  /** Notifies screens of every turn, even if the orientation ends up the same: their sizes may have changed. */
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
