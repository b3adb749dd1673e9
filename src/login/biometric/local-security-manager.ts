declare module '../../framework/app' {
  interface Services {
    localSecurityManager: LocalSecurityManager;
  }
}

export interface LocalSecurityFlags {
  touchIdForLoginEnabled?: boolean;
  passkeyEnabled?: boolean;
  touchIdForPasskeyEnabled?: boolean;
}

/** Lets the phone recognise the user by finger or face in place of the password. */
export class LocalSecurityManager {
  /** The app's own settings that the server's settings change. */
  processConfig(_serverConfig: Record<string, unknown>): Record<string, unknown> {
    return {};
  }

  /** Whether this device, sign-in and server allow it. */
  isTouchIdAuthenticationSupported(): boolean {
    return false;
  }

  isPasskeyAuthenticationSupported(): boolean {
    return false;
  }

  configureLocalSecurity(_flags: LocalSecurityFlags): void {}

  /** Whether the user has turned it on. */
  isTouchIdForLoginSetup(): boolean {
    return false;
  }

  /** Whether the phone knows a finger or a face. */
  async isTouchIdEnrolled(): Promise<boolean> {
    return false;
  }

  storeCredentials(_userName: string, _password: string): void {}

  resetCredentials(): void {}

  /** Allows it on the login screen, or forbids it until the screen is shown again. */
  toggleTouchIdOnLogin(_isAllowed = true): void {}

  isTouchIdEnabledOnLogin(): boolean {
    return false;
  }

  /** Has the phone recognise the user and gives the stored password; nothing when that fails. */
  async performTouchId(_userName: string): Promise<string | undefined> {
    return undefined;
  }

  /** Asks for everything that turning it on needs; true when the user has agreed and the password is right. */
  async performTouchIdSetup(): Promise<boolean> {
    return false;
  }

  /** Holds a password that was right, until the user decides whether to store it. */
  setTempCredential(_password: string): void {}

  getTempCredential(): string | undefined {
    return undefined;
  }

  resetTempCredential(): void {}

  moveTempCredentialsToStorage(): void {}

  // A step of the first-run assistant

  isStepNeeded(): boolean {
    return false;
  }

  canPerformStep(): boolean {
    return false;
  }

  cleanupStep(): void {}

  /** Offers it to the user on a screen of its own. */
  showSetupView(done: () => void): void {
    done();
  }
}
