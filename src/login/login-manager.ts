import { logError, logProd } from '../app/logger';
import type { HttpError } from '../framework/api/http-error';
import type { ExternalLoginHandler } from '../framework/api/request-sender';
import { app } from '../framework/app';
import { isSameUser, type LoginConfig } from './login-config';
import { LoginConfigs } from './login-configs';
import { type LogoutOptions, logout } from './logout';
import { followProfile, type ReconfigureValues, reconfigure } from './reconfigure';
import { resetUserSettings } from './reset-user-settings';
import { buildServerUrl, chooseRestVersion } from './rest-endpoint';
import { askServer, judgeAnswer, type ServerAnswer, type ServerCheck } from './server-check';

declare module '../framework/app' {
  interface Services {
    loginManager: LoginManager;
  }
}

/** Knows the servers that the user signs in to, and keeps settings for each sign-in. */
export class LoginManager {
  readonly #configs = new LoginConfigs();
  /** What the server has said so far, while the login screens ask it. */
  #answer?: ServerAnswer;
  /** The user has asked for the server's page to sign in on. */
  #isPageWanted = false;

  init(): void {
    this.#configs.read();
    this.#useServer(this.getSetting());
    // A plain page has no browser of its own over the app: there the client opens another window.
    if (app.isNative) app.api.handleExternalLogin = this.handleExternalLoginManager;
  }

  // Settings of the present sign-in

  /** The settings of the present sign-in, or one of them. */
  getSetting(): Partial<LoginConfig>;
  getSetting<Name extends keyof LoginConfig>(name: Name): LoginConfig[Name] | undefined;
  getSetting(name?: keyof LoginConfig): unknown {
    const { current } = this.#configs;
    return name ? current[name] : current;
  }

  /** Stores a setting, or several, for this user at this server. They are kept while others use the app. */
  setSetting<Name extends keyof LoginConfig>(name: Name, value: LoginConfig[Name]): void;
  setSetting(settings: Partial<LoginConfig>): void;
  setSetting(name: string | Partial<LoginConfig>, value?: unknown): void {
    this.#configs.change(typeof name === 'object' ? name : { [name]: value });
  }

  removeSetting(name: keyof LoginConfig): void {
    this.#configs.remove(name);
  }

  // Settings of the next sign-in

  /** The settings that the login screens change; they come into force with the next sign-in. */
  getTempSetting(): LoginConfig {
    return this.#configs.getTemp();
  }

  setTempSetting(changes: Partial<LoginConfig>): Partial<LoginConfig> {
    return this.#configs.setTemp(changes);
  }

  resetTempSetting(): void {
    this.#configs.resetTemp();
  }

  /** Gives a function that puts the settings of the next sign-in back as they are now. */
  rememberTempSetting(): () => void {
    return this.#configs.rememberTemp();
  }

  // The server

  /** Sends the requests to the server of a sign-in, of the present one when none is given. */
  applyLoginSettings(config: Partial<LoginConfig> = this.getSetting()): void {
    // No server may see the tokens of another one.
    if ((config.siteUrl ?? '') !== app.config.siteUrl) app.api.resetAuth();
    this.#useServer(config);
  }

  #useServer({ siteUrl = '', isSSO, isIdm }: Partial<LoginConfig>): void {
    app.config.siteUrl = siteUrl;
    app.api.serverUrl = this.getServerUrl();
    app.api.setExternalLogin(Boolean(isSSO || isIdm));
    // The tokens of any other server are none of the identity service's business.
    app.api.setIdmSettings(isIdm ? this.#configs.identityService : {});
  }

  /** Base address of a server's interface. */
  getServerUrl(siteUrl = app.config.siteUrl): string {
    return buildServerUrl(siteUrl, this.getRestVersion());
  }

  getRestVersion(): string {
    return this.getSetting('restVersion') ?? app.config.restVersion;
  }

  /** Goes back to the version of the interface that every server has. */
  resetRestVersion(): void {
    this.#useRestVersion(app.config.restVersion);
  }

  /** Chooses the newest version of the interface that the server has. */
  updateRestVersion(): void {
    this.#useRestVersion(chooseRestVersion(app.metadata.getServerInfo().version));
  }

  #useRestVersion(restVersion: string): void {
    this.setSetting({ restVersion });
    app.api.serverUrl = this.getServerUrl();
  }

  /** Asks the server that the login screens name whether the user can sign in there. */
  async verifyLoginSettings(): Promise<ServerCheck> {
    const externalLogin = await app.areas.loadForUser('externalLogin');
    const answered = await externalLogin?.signInAtIdentityService();
    if (answered) return answered;
    this.setTempSetting({ isIdm: false });
    const answer: ServerAnswer = {};
    this.#answer = answer;
    await askServer(answer);
    this.#answer = undefined;
    return judgeAnswer(answer, this.getTempSetting());
  }

  /** Takes a server's refusal that names a page to sign in on. */
  handleExternalLoginManager: ExternalLoginHandler = (_request, error, report) => {
    if (this.#answer) Object.assign(this.#answer, { error, hasLoginPage: true });
    else if (this.#isPageWanted || app.api.isAuthenticated()) this.handleExternalLogin(error);
    // A late refusal mustn't bring back whoever has signed out.
    else report();
  };

  /** Has the user sign in on the page that the server has named in its refusal. */
  async handleExternalLogin({ payload }: HttpError): Promise<void> {
    const externalLogin = await app.areas.loadForUser('externalLogin');
    await externalLogin?.signInOnPage(String(payload?.url));
  }

  /** Asks the server for its page to sign in on. Settles when the server has answered. */
  async verifyExternalLogin(): Promise<void> {
    const answer: ServerAnswer = {};
    this.#isPageWanted = true;
    await askServer(answer);
    this.#isPageWanted = false;
    const { error } = answer;
    if (!error) {
      // The client may have got tokens already, from a window of its own.
      if (app.api.isAuthenticated()) await (await app.areas.loadForUser('externalLogin'))?.enter();
    } else if (error.status !== 401) app.error.handleHttpError(error);
    // Where there is a page, the user has closed it.
    else if (!error.payload?.url) app.error.handleExternalLoginNotAvailable();
  }

  // When settings come into force

  /** The user has signed in: what the login screens changed is in force now. */
  handleLoginSuccess(): void {
    const before = this.getSetting();
    this.#commit();
    const now = this.getSetting();
    if (now.id === before.id && isSameUser(now, before)) return;
    logProd('New user login detected');
    resetUserSettings().catch((error) => logError('Failed to reset the settings: ', error));
  }

  handleSyncComplete(): void {
    this.#commit();
    if (app.api.isExternalLogin()) this.setSetting({ loginName: app.user.get('user_name') });
  }

  /** The app was updated: reads its built-in settings anew, and offers the first-run steps again. */
  handleAppUpgrade(): void {
    this.#configs.renewDefault();
    this.applyLoginSettings(this.getTempSetting());
  }

  #commit(): void {
    if (this.#configs.commitTemp()) this.applyLoginSettings();
  }

  // The way in and out

  /** The user has signed out: the login screen starts with the sign-in that was kept for later, if there is one. */
  handleLogout(): void {
    this.#configs.proposeKept();
  }

  /** Takes over the server and user name of a link. A signed-in user decides when; settles when that is done. */
  reconfigure(values: ReconfigureValues): Promise<void> {
    return reconfigure(values, this.#configs);
  }

  /** The company has changed what it sets for its phones; without values only something beside the sign-in. */
  followProfile(values?: ReconfigureValues): Promise<void> {
    return followProfile(values, this.#configs);
  }

  /** Signs out and shows the login screen. False when the user rather stays. */
  logout(options?: LogoutOptions): Promise<boolean> {
    return logout(options);
  }
}
