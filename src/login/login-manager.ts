import type { LoginConfig } from './login-config';
import type { ServerCheck } from './server-check';

declare module '../framework/app' {
  interface Services {
    loginManager: LoginManager;
  }
}

/** What a link, or the company that manages the phone, says about signing in; all of it as text. */
export interface ReconfigureValues {
  loginName?: unknown;
  serverUrl?: unknown;
  ssoOption?: unknown;
  useHttps?: unknown;
}

export interface LogoutOptions {
  /** The next user starts afresh; 1 and "1" count as true. */
  clear?: boolean | number | string;
  /** Forgets the screen that was on show. */
  resetRoute?: boolean;
}

/** Knows the servers that the user signs in to, and keeps settings for each sign-in. */
export class LoginManager {
  init(): void {}

  /** The settings of the present sign-in, or one of them. */
  getSetting(): Partial<LoginConfig>;
  getSetting<Name extends keyof LoginConfig>(name: Name): LoginConfig[Name] | undefined;
  getSetting(_name?: keyof LoginConfig): unknown {
    return {};
  }

  /** Stores a setting, or several, with the present sign-in. */
  setSetting<Name extends keyof LoginConfig>(_name: Name, _value: LoginConfig[Name]): void;
  setSetting(_settings: Partial<LoginConfig>): void;
  setSetting(_name: string | Partial<LoginConfig>, _value?: unknown): void {}

  removeSetting(_name: keyof LoginConfig): void {}

  /** The settings that the login screens change; they come into force with the next sign-in. */
  getTempSetting(): LoginConfig {
    throw new Error('Not there yet');
  }

  setTempSetting(_changes: Partial<LoginConfig>): Partial<LoginConfig> {
    return {};
  }

  resetTempSetting(): void {}

  /** Sends the requests to the server of a sign-in, of the present one when none is given. */
  applyLoginSettings(_config?: Partial<LoginConfig>): void {}

  /** Base address of a server's interface. */
  getServerUrl(_siteUrl?: string): string {
    return '';
  }

  getRestVersion(): string {
    return '';
  }

  /** Goes back to the version of the interface that every server has. */
  resetRestVersion(): void {}

  /** Chooses the newest version of the interface that the server has. */
  updateRestVersion(): void {}

  /** The user has signed in: what the login screens changed is in force now. */
  handleLoginSuccess(): void {}

  handleSyncComplete(): void {}

  /** The app was updated: reads its built-in settings anew, and offers the first-run steps again. */
  handleAppUpgrade(): void {}

  /** Takes over the server and user name of a link. A signed-in user decides when; settles when that is done. */
  async reconfigure(_values: ReconfigureValues): Promise<void> {}

  /** Shows the login screen afresh. */
  async runLogin(): Promise<void> {}

  /** Asks the server that the login screens name whether the user can sign in there. */
  async verifyLoginSettings(): Promise<ServerCheck> {
    return { problems: [] };
  }

  /** Signs out and shows the login screen, whatever the server says to it. */
  async logout(_options: LogoutOptions = {}): Promise<void> {}
}
