import { getUserEmailClient } from '../../app/device/email-client';
import { isSecureModeEnabled, setSecureModeState } from '../../app/device/secure-mode';
import { ColorTheme, type ColorThemeNumber, getUserColorTheme, syncTheme } from '../../app/device/theme';
import { logError } from '../../app/logger';
import { holdChanges } from '../../app/start-up/hold-changes';
import { type GeneralSettings, Stores } from '../../app/stores/settings-store';
import { TarvoLogger } from '../../app/tarvo-logger';
import { checkConnection } from '../../app/utils/connection';
import { type Choice, toChoices } from '../../fields/enum/choices';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { callNative } from '../../plugins/native-bridge';
import { composeStartScreen, isStartScreenPart, parseStartScreen, type StartScreen } from './start-screen';
import { switchOfflineMode } from './switch-offline-mode';

/** The current values on the screen, and the values when it was opened. */
export interface SettingsForm {
  values: Attributes;
  before: Attributes;
}

interface SettingStep {
  /** Names of the settings that this step stores. */
  names: string[] | ((name: string) => boolean);
  /** Returns the current values of these settings. */
  read(): Attributes;
  /** Whether there is something to store even though the values haven't changed. */
  isPending?: (form: SettingsForm) => boolean;
  /** Whether to show the progress panel while storing. */
  isSlow?: (form: SettingsForm) => boolean;
  apply(form: SettingsForm): unknown;
}

/** Reads the values on the screen, and stores the changed settings one after the other. Stops at the first error. */
export const settingSteps: SettingStep[] = [
  {
    names: ['fontSize'],
    read: () => ({ fontSize: app.loginManager.getSetting('fontSize') ?? app.config.ui.defaultFontSize }),
    apply: ({ values }) => app.loginManager.setSetting('fontSize', String(values.fontSize)),
  },
  {
    names: isStartScreenPart,
    read: () =>
      app.supportedFeatures.settingsDefaultView
        ? parseStartScreen(app.loginManager.getSetting('default_view'))
        : {},
    apply: ({ values }) =>
      app.loginManager.setSetting('default_view', composeStartScreen(values as StartScreen)),
  },
  {
    names: ['logging'],
    read: () => ({ logging: getLogLevels().find(([, level]) => level === app.config.logger.logLevel)?.[0] }),
    apply: ({ values }) => setLogLevel(Object.fromEntries(getLogLevels())[String(values.logging)] ?? 'prod'),
  },
  {
    names: ['language'],
    read: () => ({ language: app.user.get('preferences')?.language }),
    isSlow: () => true,
    apply: ({ values }) => changeLanguage(String(values.language)),
  },
  {
    names: ['offline'],
    read: () => ({ offline: Boolean(app.offlineEnabled) }),
    isSlow: ({ values }) => Boolean(values.offline),
    apply: ({ values }) => switchOfflineMode(Boolean(values.offline)),
  },
  {
    names: ['touchId'],
    read: () => ({ touchId: app.localSecurityManager.isTouchIdForLoginSetup() }),
    // Turning it off and on again sets a new password.
    isPending: ({ values }) =>
      Boolean(values.touchId) && app.localSecurityManager.getTempCredential() !== undefined,
    apply: ({ values }) => keepTouchId(Boolean(values.touchId)),
  },
  {
    names: ['colorTheme'],
    read: () => ({ colorTheme: String(getUserColorTheme()) }),
    apply: ({ values }) => changeTheme(toTheme(values.colorTheme)),
  },
  {
    names: ['emailClient'],
    // Without a choice, e-mails open in the phone's app.
    read: () => ({ emailClient: getUserEmailClient() ?? 'external' }),
    apply: ({ values }) => store({ emailClient: String(values.emailClient) }),
  },
  {
    names: ['mapsApp'],
    read: () => ({ mapsApp: app.mapsApps.getCurrentApp() }),
    apply: ({ values }) => app.mapsApps.setCurrentApp(String(values.mapsApp)),
  },
  {
    names: ['secureMode'],
    read: () => ({ secureMode: isSecureModeEnabled() }),
    apply: ({ values }) => changeSecureMode(Boolean(values.secureMode)),
  },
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

/** The levels that the field offers. A server can name its options otherwise. */
function getLogLevels(): Choice[] {
  return toChoices(app.metadata.getField({ module: 'Settings', name: 'logging' })?.options);
}

/** With any level above errors, the log also includes the requests. */
function setLogLevel(level: string): void {
  app.config.logger.logLevel = level;
  TarvoLogger.configure({ logLevel: level });
  app.config.debugKorvelApi = level !== 'error';
  app.api.debug = app.config.debugKorvelApi;
}

/**
 * Without a connection, a failed sync would only let the user sign out or try again. The labels can come with newer metadata,
 * which offline mode has to follow before it sends changes again.
 */
async function changeLanguage(language: string): Promise<void> {
  if (!checkConnection('settings')) throw new Error('No connection');
  app.controller.clean();
  holdChanges();
  await new Promise<void>((resolve, reject) => {
    app.lang.setLanguage(language, (error) => (error ? reject(error) : resolve()));
  });
  await app.offlineProvider?.start().catch(logError);
}

/** The user entered the password when turning on the switch. */
function keepTouchId(isOn: boolean): void {
  if (isOn) app.localSecurityManager.moveTempCredentialsToStorage();
  else app.localSecurityManager.resetCredentials();
}

async function changeTheme(theme: ColorThemeNumber): Promise<void> {
  store({ colorTheme: theme });
  await showTheme(theme);
}

/** Unknown values follow the phone's theme. */
export function toTheme(value: unknown): ColorThemeNumber {
  return Object.values(ColorTheme).find((theme) => String(theme) === String(value)) ?? ColorTheme.SYSTEM;
}

/** The phone's own dialogs use the app's theme, too. */
export async function showTheme(theme: ColorThemeNumber): Promise<void> {
  if (app.isNative) await callNative('DeviceInfo', 'forceColorScheme', theme).catch(() => {});
  await syncTheme(theme);
}

/** The mode stays unchanged when the phone refuses. */
async function changeSecureMode(isOn: boolean): Promise<void> {
  app.loginManager.setSetting({ isSecureModeEnabled: isOn });
  await setSecureModeState().catch((error) => {
    logError(error);
    app.loginManager.setSetting({ isSecureModeEnabled: !isOn });
    app.dialogs.showAlert(app.lang.get('ERR_MOBILE_GENERIC_NATIVE_ERROR'));
  });
}
