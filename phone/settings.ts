/** The settings of the phone. */
export interface PhoneSettings {
  network: 'wifi' | 'cellular' | 'none';
  theme: 'light' | 'dark';
  /** Whether the phone recognizes the user's finger or face. Without this setting, a dialog asks. */
  user: 'ask' | 'recognised' | 'refused' | 'unknown';
  camera: 'allowed' | 'forbidden';
  notifications: 'allowed' | 'forbidden';
  /** The phone's position, or the reason why it is unavailable. "real" uses the browser's position. */
  place: 'porto' | 'london' | 'real' | 'refused' | 'unknown';
  /** Whether the user lets the app name callers. Off on a new phone. */
  callers: 'unnamed' | 'named';
  /**
   * Where the phone shows its own dialogs: within the app, or on screens of their own. The app then gets the answer
   * early, which is before it returns, or late. Some phones tell it twice that it returns.
   */
  dialogs: 'within' | 'early' | 'late' | 'twice';
}

/** Sent to the app's window when a setting has changed. */
export const SETTING_CHANGE = 'phonesettingchange';

/** The key for settings that were changed without the page `/phone`. */
const getKey = (name: string) => `phone:${name}`;

/**
 * The page `/phone` stores its settings on the app's frame, where they survive a reload of the app. Without that page,
 * they are in the local storage.
 */
export function getSetting<Name extends keyof PhoneSettings>(name: Name): PhoneSettings[Name] | undefined {
  const value = window.frameElement?.getAttribute(`data-${name}`) ?? localStorage.getItem(getKey(name));
  // Only valid values are offered and stored.
  return (value ?? undefined) as PhoneSettings[Name] | undefined;
}

/** The user changes a setting on the phone itself. Updates the page `/phone` too, if the app runs in it. */
export function changeSetting<Name extends keyof PhoneSettings>(
  name: Name,
  value: PhoneSettings[Name],
): void {
  const page = window.frameElement?.ownerDocument;
  const choice = page?.querySelector<HTMLInputElement>(`#settings [name=${name}][value=${value}]`);
  if (choice) {
    choice.click();
    return;
  }
  localStorage.setItem(getKey(name), value);
  window.dispatchEvent(new Event(SETTING_CHANGE));
}
