import { getSetting, SETTING_CHANGE } from './settings.ts';
import type { Announcements } from './stand-in-phone.ts';

const LIGHT = 1;
const DARK = 2;
const darkBrowser = matchMedia('(prefers-color-scheme: dark)');

/** The phone's colours as its number for them. */
export function getColorScheme(): typeof LIGHT | typeof DARK {
  const theme = getSetting('theme') ?? (darkBrowser.matches ? 'dark' : 'light');
  return theme === 'dark' ? DARK : LIGHT;
}

/** Android tells the app when its colours change. */
export const nativeMessages: Announcements['NativeMessage'] = {
  startListening(tell) {
    const tellScheme = () => tell({ target: 'darkModeState', value: getColorScheme() });
    window.addEventListener(SETTING_CHANGE, tellScheme);
    darkBrowser.addEventListener('change', tellScheme);
  },
};
