declare module '../app' {
  interface Services {
    platform: Platform;
  }
}

/** What the app runs on, as far as it matters to what the app shows. */
export interface Platform {
  ios: boolean;
  android: boolean;
  /** Version of the operating system, such as "17.2"; empty when unknown. */
  version: string;
  phone: boolean;
  tablet: boolean;
  /** A plain page in Chrome or Safari on a computer. */
  desktop: boolean;
  /** Chrome on a phone, not the app itself. */
  chromeMobile: boolean;
  /** Chrome anywhere, not the app itself. */
  chromeWeb: boolean;
}

type Browser = Pick<Navigator, 'userAgent' | 'maxTouchPoints'>;

/** Devices that name a computer's browser and are none. */
const OTHER_DEVICES =
  /iPod|Silk|Kindle|RIM Tablet|Windows Phone|IEMobile|BlackBerry|BB10|PlayBook|TouchPad|hp-tablet/i;

/** Reads the platform from what the browser says of itself. An app with a phone's bridge is native. */
export function detectPlatform(isNative = false, browser: Browser = navigator): Platform {
  const { userAgent, maxTouchPoints } = browser;
  const android = /Android/.test(userAgent);
  // Newer iPads say that they are a Mac, but no Mac can be touched.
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
