import { app } from '../../framework/app';
import { callNative, hasNativeBridge } from '../../plugins/native-bridge';
import { logError } from '../logger';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** The page has changed between light and dark. */
    'app:theme:changed': [];
  }
}

export const ColorTheme = { SYSTEM: 0, LIGHT: 1, DARK: 2 } as const;

export type ColorThemeNumber = (typeof ColorTheme)[keyof typeof ColorTheme];

/** Returns the user's theme. By default the app follows the phone. */
export function getUserColorTheme(): ColorThemeNumber {
  return app.settingsStore.getSetting({ store: 'settings', name: 'colorTheme' }) ?? ColorTheme.SYSTEM;
}

/** Returns the phone's theme. */
export async function getSystemColorTheme(): Promise<number> {
  try {
    return Number(await callNative('DeviceInfo', 'getNativeParam', 'darkModeState'));
  } catch (error) {
    logError(error instanceof Error ? error.message : error);
    throw error;
  }
}

/** Applies the user's theme, and on Android follows later changes of the phone's theme. */
export function initTheme(): void {
  syncTheme();
  if (!app.platform.android) return;
  app.on('nativeMessage', (message) => {
    if (message.target === 'darkModeState') onSystemColorThemeChanged(message.value);
  });
}

/** Called when the phone switches between light and dark. */
export function onSystemColorThemeChanged(theme: number | string): void {
  if (getUserColorTheme() === ColorTheme.SYSTEM) syncTheme(Number(theme));
}

/** Applies a theme, by default the user's. A browser has no status bar and stays light. */
export async function syncTheme(theme: number = getUserColorTheme()): Promise<void> {
  if (!hasNativeBridge()) return;
  const applied = theme === ColorTheme.SYSTEM ? await getSystemColorTheme().catch(() => undefined) : theme;
  // If the phone doesn't respond, leave the page as it is.
  if (applied !== undefined) applyTheme(applied === ColorTheme.DARK);
}

function applyTheme(isDark: boolean): void {
  const { statusBarBackgroundColor, statusBarBackgroundColorDark } = app.config.ui;
  document.body.classList.toggle('theme-dark', isDark);
  app.events.trigger('app:theme:changed');
  const color = isDark ? statusBarBackgroundColorDark : statusBarBackgroundColor;
  callNative('StatusBar', 'setStyle', color, isDark ? 'light' : 'dark').catch((error) =>
    logError('Failed to change the color of the status bar: ', error),
  );
}
