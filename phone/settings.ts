/** What can be set on a phone, and happens to it. */
export interface PhoneSettings {
  network: 'wifi' | 'cellular' | 'none';
  theme: 'light' | 'dark';
  /** Whether the phone recognises the finger or face before it; without this setting a dialog asks. */
  user: 'ask' | 'recognised' | 'refused' | 'unknown';
  camera: 'allowed' | 'forbidden';
  /** Where the phone is, or why it doesn't tell; "real" is where this machine is. */
  place: 'porto' | 'london' | 'real' | 'refused' | 'unknown';
  /** Whether the user lets the app name callers. A new phone doesn't. */
  callers: 'unnamed' | 'named';
}

/** Told to the app's window when a setting has changed. */
export const SETTING_CHANGE = 'phonesettingchange';

/**
 * The page `/phone` notes its settings on the frame that it shows the app in, where they outlast a reload of the
 * app. The app's page alone has none.
 */
export function getSetting<Name extends keyof PhoneSettings>(name: Name): PhoneSettings[Name] | undefined {
  // The page offers only these values.
  return (window.frameElement?.getAttribute(`data-${name}`) ?? undefined) as PhoneSettings[Name] | undefined;
}
