import { getSetting, SETTING_CHANGE } from './settings.ts';

const LIGHT = 1;
const DARK = 2;
const darkBrowser = matchMedia('(prefers-color-scheme: dark)');

/** The phone's color scheme, as the number that the app expects. */
export function getColorScheme(): typeof LIGHT | typeof DARK {
  const theme = getSetting('theme') ?? (darkBrowser.matches ? 'dark' : 'light');
  return theme === 'dark' ? DARK : LIGHT;
}

export function watchColorScheme(onChange: (scheme: ReturnType<typeof getColorScheme>) => void): void {
  const tellScheme = () => onChange(getColorScheme());
  window.addEventListener(SETTING_CHANGE, tellScheme);
  darkBrowser.addEventListener('change', tellScheme);
}
