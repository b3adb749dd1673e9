import type { AppConfig } from '../../framework/app';
import type { Platform } from '../../framework/utils/platform';

/** What decides between the phone layout and the tablet layout. Sizes are those of an upright device. */
export interface ScreenFacts extends Pick<Platform, 'ios' | 'android' | 'desktop'> {
  deviceMode: AppConfig['deviceMode'];
  width: number;
  height: number;
  pixelRatio: number;
}

export interface LayoutMode {
  isTablet: boolean;
  isBodyScrollRequired: boolean;
  /** The body's class names, and whether each is set. Stylesheets of extensions use them to detect small tablets. */
  bodyClasses: Record<'mobile' | 'tablet' | 'narrow-tablet-mode' | 'desktop', boolean>;
}

const SMALLEST_TABLET = 576;
/** Below this width or height, a list and a record don't fit side by side on an upright tablet. */
const SMALLEST_WIDE_TABLET = 602;

export function getLayoutMode(facts: ScreenFacts): LayoutMode {
  const { deviceMode, width, height, android, desktop } = facts;
  const hasTabletSize = width >= SMALLEST_TABLET && !isLargeIphone(facts);
  const isTablet = deviceMode.type === 'tablet' || (deviceMode.type === 'auto' && hasTabletSize);
  return {
    isTablet,
    isBodyScrollRequired: android && !isTablet,
    bodyClasses: {
      mobile: !isTablet,
      tablet: isTablet,
      'narrow-tablet-mode': isTablet && Math.min(width, height) < SMALLEST_WIDE_TABLET,
      desktop,
    },
  };
}

/** Large iPhones may report the size of a tablet. */
function isLargeIphone({ ios, width, height, pixelRatio }: ScreenFacts): boolean {
  return ios && width * pixelRatio === 1125 && height * pixelRatio === 2436;
}
