import { mapValues } from 'lodash-es';
import { getBiometry } from '../../app/device/biometry';
import { openSetupScreen } from '../../app/start-up/setup-screen';
import { readSetting, writeSettings } from '../../app/stores/general-settings';
import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import {
  forgetCredentials,
  hasCredentials,
  isEnrolled,
  releasePassword,
  storeCredentials,
} from './stored-credentials';

declare module '../../framework/app' {
  interface Services {
    localSecurityManager: LocalSecurityManager;
  }
}

export interface LocalSecurityFlags {
  touchIdForLoginEnabled: boolean;
  passkeyEnabled: boolean;
  touchIdForPasskeyEnabled: boolean;
}

declare module '../../app/stores/settings-store' {
  interface GeneralSettings {
    kLocalSecurityConfigKey?: LocalSecurityFlags;
    /** A password is stored for signing in with a fingerprint or face. */
    touchIdEnabled?: boolean;
  }
}

/** Bits of the server's setting, which says what is allowed. */
const MASK: Record<keyof LocalSecurityFlags, number> = {
  touchIdForLoginEnabled: 1,
  passkeyEnabled: 2,
  touchIdForPasskeyEnabled: 4,
};

/** Lets users sign in with a fingerprint or face instead of the password. */
export class LocalSecurityManager {
  /** A verified password, kept until the user decides whether to store it. */
  #heldPassword?: string;
  #isForbiddenOnLogin = false;

  // Permissions

  /** Returns whether the device, the sign-in and the server allow it. */
  isTouchIdAuthenticationSupported(): boolean {
    const { touchIdSupported, faceIdSupported } = app.clientInfo.device;
    const { enabled, touchIdForLoginEnabled } = app.config.localSecurity;
    const isAllowedHere =
      (touchIdSupported || faceIdSupported) &&
      enabled &&
      // With single sign-on, the user has no password on the server.
      !app.loginManager.getSetting('isSSO') &&
      !app.loginManager.getSetting('isIdm') &&
      hasFlag('touchIdForLoginEnabled');
    // Before the first sync, the server's setting isn't known.
    const isAllowedThere =
      !app.isSynced || (touchIdForLoginEnabled && app.supportedFeatures.localSecurityServerSupport);
    return Boolean(isAllowedHere && isAllowedThere);
  }

  /** Stores what is allowed on this device. Missing values come from the configuration. */
  configureLocalSecurity(flags: Partial<LocalSecurityFlags>): void {
    const { touchIdForLoginEnabled, passkeyEnabled, touchIdForPasskeyEnabled } = {
      ...app.config.localSecurity,
      ...flags,
    };
    writeSettings({
      kLocalSecurityConfigKey: { touchIdForLoginEnabled, passkeyEnabled, touchIdForPasskeyEnabled },
    });
  }

  /** Returns the app settings that depend on the server's settings. iPhones follow what the server allows. */
  processConfig({ mobile }: Record<string, unknown>): Record<string, unknown> {
    const { localSecurity } = app.config;
    const mask = membersOf(mobile).localSecurityMask;
    const isFollowing = localSecurity.enabled && app.clientInfo.device.platform === 'ios';
    if (!isFollowing || typeof mask !== 'number') return {};
    const flags = mapValues(MASK, (bit) => Boolean(mask & bit));
    if (flags.touchIdForLoginEnabled !== localSecurity.touchIdForLoginEnabled) this.resetCredentials();
    return { localSecurity: { ...localSecurity, ...flags } };
  }

  // The stored password

  /** Returns whether the user has turned it on. */
  isTouchIdForLoginSetup(): boolean {
    return this.isTouchIdAuthenticationSupported() && Boolean(readSetting('touchIdEnabled'));
  }

  /** Returns whether a fingerprint or face is set up on the phone. */
  isTouchIdEnrolled(): Promise<boolean> {
    return isEnrolled();
  }

  storeCredentials(userName: string, password: string): void {
    storeCredentials(userName, password);
    writeSettings({ touchIdEnabled: true });
  }

  /** Deletes the stored password. The next one that the user enters takes its place. */
  forgetCredentials(): void {
    forgetCredentials();
  }

  hasCredentials(): Promise<boolean> {
    return hasCredentials();
  }

  resetCredentials(): void {
    forgetCredentials();
    writeSettings({ touchIdEnabled: false });
  }

  /** Allows it on the login screen, or forbids it until the screen opens again. */
  toggleTouchIdOnLogin(isAllowed = true): void {
    this.#isForbiddenOnLogin = !isAllowed;
  }

  isTouchIdEnabledOnLogin(): boolean {
    return this.isTouchIdForLoginSetup() && !this.#isForbiddenOnLogin;
  }

  /** Verifies the user's fingerprint or face and returns the stored password. Returns nothing if that fails. */
  performTouchId(userName: string): Promise<string | undefined> {
    return releasePassword(userName);
  }

  /** Asks for the user's consent and password. Returns true if the user agrees and the password is correct. */
  async performTouchIdSetup(): Promise<boolean> {
    if (!(await this.#askConsent())) return false;
    const area = await app.areas.loadForUser('biometrySetup');
    this.#heldPassword = await area?.confirmPassword();
    return this.#heldPassword !== undefined;
  }

  async #askConsent(): Promise<boolean> {
    const labels = getBiometry();
    const getText = (key: string) => app.lang.get(key, undefined, labels);
    if (await isEnrolled()) {
      const message = getText('LBL_TOUCH_ID_DISCLAIMER') + getText('LBL_TOUCH_ID_ENABLE_CONFIRM_MSG');
      return app.dialogs.showConfirm(message, { title: getText('LBL_ENABLE_TOUCHID') });
    }
    app.dialogs.showAlert(getText('LBL_TOUCH_ID_NOT_ENROLLED_MSG'), { title: getText('LBL_SETUP_TOUCHID') });
    return false;
  }

  // The password that isn't stored yet

  setTempCredential(password: string): void {
    this.#heldPassword = password;
  }

  getTempCredential(): string | undefined {
    return this.#heldPassword;
  }

  resetTempCredential(): void {
    this.#heldPassword = undefined;
  }

  moveTempCredentialsToStorage(): void {
    const userName = app.loginManager.getSetting('loginName');
    if (userName && this.#heldPassword) this.storeCredentials(userName, this.#heldPassword);
    this.resetTempCredential();
  }

  // Step of the setup assistant

  isStepNeeded(): boolean {
    return !this.isTouchIdForLoginSetup();
  }

  canPerformStep(): boolean {
    return this.#heldPassword !== undefined;
  }

  cleanupStep(): void {
    this.resetTempCredential();
  }

  /** Opens the setup screen. */
  async showSetupView(done: () => void): Promise<void> {
    const view = await app.areas.loadViewForUser('touchid-setup');
    const root = app.controller.layoutManager.getRootLayout();
    if (!view) done();
    else if (!root?._components.some((component) => component instanceof view)) {
      openSetupScreen(view, () => done());
    }
  }

  // For extensions

  isPasskeyAuthenticationSupported(): boolean {
    const isAllowedThere = app.supportedFeatures.localSecurityServerSupport;
    return isAllowedThere && app.isNative && app.config.localSecurity.enabled && hasFlag('passkeyEnabled');
  }
}

/** Values stored on this device take precedence over the configuration. */
function hasFlag(name: keyof LocalSecurityFlags): boolean {
  return Boolean((readSetting('kLocalSecurityConfigKey') ?? app.config.localSecurity)[name]);
}
