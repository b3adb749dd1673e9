/** What can be set on a phone, and happens to it. */
export interface PhoneSettings {
  network: 'wifi' | 'cellular' | 'none';
  theme: 'light' | 'dark';
  /** Whether the phone recognises the finger or face before it; without this setting a dialog asks. */
  user: 'ask' | 'recognised' | 'refused' | 'unknown';
  camera: 'allowed' | 'forbidden';
  notifications: 'allowed' | 'forbidden';
  /** Where the phone is, or why it doesn't tell; "real" is where this machine is. */
  place: 'porto' | 'london' | 'real' | 'refused' | 'unknown';
  /** Whether the user lets the app name callers. A new phone doesn't. */
  callers: 'unnamed' | 'named';
}

/** Told to the app's window when a setting has changed. */
export const SETTING_CHANGE = 'phonesettingchange';

/** What the user has changed in the app's page alone. */
const getKey = (name: string) => `phone:${name}`;

/**
 * The page `/phone` notes its settings on the frame that it shows the app in, where they outlast a reload of the
 * app. The app's page alone has those that were changed in it.
 */
export function getSetting<Name extends keyof PhoneSettings>(name: Name): PhoneSettings[Name] | undefined {
  const value = window.frameElement?.getAttribute(`data-${name}`) ?? localStorage.getItem(getKey(name));
  // Nothing else is offered or stored.
  return (value ?? undefined) as PhoneSettings[Name] | undefined;
}

/** The user changes a setting on the phone itself. The page around it, if there is one, shows that. */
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
