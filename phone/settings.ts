/**
 * What the page `/phone` sets on the frame that it shows the phone in: attributes with the prefix "data-". They
 * survive a reload of the app. The app's page alone has none, and the phone goes by the browser.
 */
export interface PhoneSettings {
  network?: 'none';
  theme?: 'light' | 'dark';
  /** What the phone's camera or sensor makes of the user: it asks when nothing is set. */
  user?: 'recognised' | 'refused' | 'unknown';
}

/** Told to the app's window when a setting has changed. */
export const SETTING_CHANGE = 'phonesettingchange';

export function getSetting<Name extends keyof PhoneSettings>(name: Name): PhoneSettings[Name] {
  // The page sets no other values.
  return (window.frameElement?.getAttribute(`data-${name}`) || undefined) as PhoneSettings[Name];
}
