declare module '../app' {
  interface Services {
    platform: Platform;
  }
}

/** The platform that the app runs on, as far as it affects the screens. */
export interface Platform {
  ios: boolean;
  android: boolean;
  /** Version of the operating system, such as "17.2". Empty if unknown. */
  version: string;
  phone: boolean;
  tablet: boolean;
  /** Chrome or Safari on a computer. */
  desktop: boolean;
  /** Chrome on a phone, but not the native app. */
  chromeMobile: boolean;
  /** Chrome on any device, but not the native app. */
  chromeWeb: boolean;
}

type Browser = Pick<Navigator, 'userAgent' | 'maxTouchPoints'>;

/** Devices whose user agent looks like a desktop browser's. */
const OTHER_DEVICES =
  /iPod|Silk|Kindle|RIM Tablet|Windows Phone|IEMobile|BlackBerry|BB10|PlayBook|TouchPad|hp-tablet/i;

/** Detects the platform from the browser's properties. `isNative` means that the page runs in the phone app. */
export function detectPlatform(isNative = false, browser: Browser = navigator): Platform {
  const { userAgent, maxTouchPoints } = browser;
  const android = /Android/.test(userAgent);
  // Newer iPads identify as a Mac, but no Mac has a touch screen.
  const isPad = /iPad/.test(userAgent) || (/Macintosh/.test(userAgent) && maxTouchPoints > 1);
  const ios = isPad || /iPhone|iPod/.test(userAgent);
  const tablet = isPad || (android && !/Mobile/.test(userAgent));
  const phone = (ios || android) && !tablet;
  const isChrome = /Chrome|CriOS/.test(userAgent);
  const isComputer = !phone && !tablet && !OTHER_DEVICES.test(userAgent);
  const desktop = !isNative && isComputer && (isChrome || /Safari/.test(userAgent));
  return {
    ios,
    android,
    version: readVersion(userAgent, ios),
    phone,
    tablet,
    desktop,
    chromeMobile: isChrome && !isNative && !desktop && (ios || phone),
    chromeWeb: isChrome && !isNative,
  };
}

function readVersion(userAgent: string, isIos: boolean): string {
  const [, version = ''] = userAgent.match(isIos ? /(?:OS |Version\/)([\d_.]+)/ : /Android ([\d.]+)/) ?? [];
  return version.replaceAll('_', '.');
}
