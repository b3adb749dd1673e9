import { setSecureModeState } from '../../app/device/secure-mode';
import { ColorTheme, type ColorThemeNumber, syncTheme } from '../../app/device/theme';
import { logError } from '../../app/logger';
import { type GeneralSettings, Stores } from '../../app/stores/settings-store';
import { TarvoLogger } from '../../app/tarvo-logger';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { callNative } from '../../plugins/native-bridge';
import { composeStartScreen, isStartScreenPart, type StartScreen } from './start-screen';
import { switchOfflineMode } from './switch-offline-mode';

/** What stands on the screen, and what stood there when it was opened. */
export interface SettingsForm {
  values: Attributes;
  before: Attributes;
}

interface SettingStep {
  /** The values that it stores. */
  names: string[] | ((name: string) => boolean);
  /** There is more to store than the values tell. */
  isPending?: (form: SettingsForm) => boolean;
  /** The user sees the progress panel meanwhile. */
  isSlow?: (form: SettingsForm) => boolean;
  apply(form: SettingsForm): unknown;
}

/** What is stored for the settings that have changed, one after the other. A failure ends the list. */
export const settingSteps: SettingStep[] = [
  {
    names: ['fontSize'],
    apply: ({ values }) => app.loginManager.setSetting('fontSize', String(values.fontSize)),
  },
  {
    names: isStartScreenPart,
    apply: ({ values }) =>
      app.loginManager.setSetting('default_view', composeStartScreen(values as StartScreen)),
  },
  { names: ['logging'], apply: ({ values }) => setLogLevel(String(values.logging)) },
  { names: ['language'], isSlow: () => true, apply: ({ values }) => changeLanguage(String(values.language)) },
  {
    names: ['offline'],
    isSlow: ({ values }) => Boolean(values.offline),
    apply: ({ values }) => switchOfflineMode(Boolean(values.offline)),
  },
  {
    names: ['touchId'],
    // Switched off and on again, it has a new password.
    isPending: ({ values }) =>
      Boolean(values.touchId) && app.localSecurityManager.getTempCredential() !== undefined,
    apply: ({ values }) => keepTouchId(Boolean(values.touchId)),
  },
  {
    names: ['colorTheme'],
    apply: ({ values }) => changeTheme(toTheme(values.colorTheme)),
  },
  { names: ['emailClient'], apply: ({ values }) => store({ emailClient: String(values.emailClient) }) },
  { names: ['mapsApp'], apply: ({ values }) => app.mapsApps.setCurrentApp(String(values.mapsApp)) },
  { names: ['secureMode'], apply: ({ values }) => changeSecureMode(Boolean(values.secureMode)) },
];

export function isChanged({ names, isPending }: SettingStep, form: SettingsForm): boolean {
  if (isPending?.(form)) return true;
  const { values, before } = form;
  const changed = Object.keys(values).filter((name) => values[name] !== before[name]);
  return changed.some((name) => (Array.isArray(names) ? names.includes(name) : names(name)));
}

function store(settings: Partial<GeneralSettings>): void {
  app.settingsStore.setSetting({ store: Stores.SETTINGS, name: settings });
}

/** Who wants more than errors in the log also finds the requests there. */
function setLogLevel(level: string): void {
  app.config.logger.logLevel = level;
  TarvoLogger.configure({ logLevel: level });
  app.config.debugKorvelApi = level !== 'error';
  app.api.debug = app.config.debugKorvelApi;
}

function changeLanguage(language: string): Promise<void> {
  app.controller.clean();
  return new Promise((resolve, reject) => {
    app.lang.setLanguage(language, (error) => (error ? reject(error) : resolve()));
  });
}

/** The password was asked for when the switch was turned on. */
function keepTouchId(isOn: boolean): void {
  if (isOn) app.localSecurityManager.moveTempCredentialsToStorage();
  else app.localSecurityManager.resetCredentials();
}

async function changeTheme(theme: ColorThemeNumber): Promise<void> {
  store({ colorTheme: theme });
  await showTheme(theme);
}

/** Anything unknown follows the phone. */
export function toTheme(value: unknown): ColorThemeNumber {
  return Object.values(ColorTheme).find((theme) => String(theme) === String(value)) ?? ColorTheme.SYSTEM;
}

/** The phone's own dialogs follow the app. */
export async function showTheme(theme: ColorThemeNumber): Promise<void> {
  if (app.isNative) await callNative('DeviceInfo', 'forceColorScheme', theme).catch(() => {});
  await syncTheme(theme);
}

/** A phone that refuses leaves it as it was. */
async function changeSecureMode(isSecureModeEnabled: boolean): Promise<void> {
  app.loginManager.setSetting({ isSecureModeEnabled });
  await setSecureModeState().catch((error) => {
    logError(error);
    app.loginManager.setSetting({ isSecureModeEnabled: !isSecureModeEnabled });
    app.dialogs.showAlert(app.lang.get('ERR_MOBILE_GENERIC_NATIVE_ERROR'));
  });
}
