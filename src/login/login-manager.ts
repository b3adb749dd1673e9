import { logError, logProd } from '../app/logger';
import type { HttpError } from '../framework/api/http-error';
import type { ExternalLoginHandler } from '../framework/api/request-sender';
import { app } from '../framework/app';
import { isServerAddress } from '../framework/utils/urls';
import { isSameSignIn, type LoginConfig } from './login-config';
import { LoginConfigs } from './login-configs';
import { type LogoutOptions, logout } from './logout';
import { followProfile, isServerOf, type ReconfigureValues, reconfigure } from './reconfigure';
import { resetUserSettings } from './reset-user-settings';
import { buildServerUrl, chooseRestVersion, findServerUrl } from './rest-endpoint';
import { judgeAnswer, pingServer, type ServerAnswer, type ServerCheck } from './server-check';
import { SwitchQuestion } from './switch-question';
import { getStoredUser, isOtherUserStored } from './user-cache';

declare module '../framework/app' {
  interface Services {
    loginManager: LoginManager;
  }
}

/** Manages the servers that the user signs in to, and the settings of each sign-in. */
export class LoginManager {
  readonly #configs = new LoginConfigs();
  readonly #question = new SwitchQuestion();
  /** The server's response so far. Only set while the login screens check the server. */
  #answer?: ServerAnswer;
  /** The user has tapped the button to sign in on the server's page. */
  #isPageWanted = false;
  #isStarted = false;

  /** Runs before the other services if those have to wait for the server. */
  init(): void {
    if (this.#isStarted) return;
    this.#isStarted = true;
    this.#configs.read();
    this.#useServer(this.getSetting());
    app.api.findServerUrl = () => findServerUrl(app.config.siteUrl);
    // Only the app has an in-app browser. On a web page, the API client opens another window.
    if (app.isNative) app.api.handleExternalLogin = this.handleExternalLoginManager;
  }

  // Settings of the current sign-in

  /** Returns all settings of the current sign-in, or one of them. */
  getSetting(): Partial<LoginConfig>;
  getSetting<Name extends keyof LoginConfig>(name: Name): LoginConfig[Name] | undefined;
  getSetting(name?: keyof LoginConfig): unknown {
    const { current } = this.#configs;
    return name ? current[name] : current;
  }

  /** Stores one or more settings for this user on this server. They are kept when others sign in on the device. */
  setSetting<Name extends keyof LoginConfig>(name: Name, value: LoginConfig[Name]): void;
  setSetting(settings: Partial<LoginConfig>): void;
  setSetting(name: string | Partial<LoginConfig>, value?: unknown): void {
    this.#configs.change(typeof name === 'object' ? name : { [name]: value });
  }

  removeSetting(name: keyof LoginConfig): void {
    this.#configs.remove(name);
  }

  // Settings of the next sign-in

  /** Returns the settings that the login screens edit. They become active with the next sign-in. */
  getTempSetting(): LoginConfig {
    return this.#configs.getTemp();
  }

  setTempSetting(changes: Partial<LoginConfig>): Partial<LoginConfig> {
    return this.#configs.setTemp(changes);
  }

  /** Returns a function that restores the settings of the next sign-in to their current state. */
  rememberTempSetting(): () => void {
    return this.#configs.rememberTemp();
  }

  // The server

  /** Switches all requests to the server of a sign-in, by default the current one. */
  applyLoginSettings(config: Partial<LoginConfig> = this.getSetting()): void {
    // Never send the tokens of one server to another.
    if ((config.siteUrl ?? '') !== app.config.siteUrl) app.api.resetAuth();
    this.#useServer(config);
  }

  #useServer({ siteUrl = '', isSSO, isIdm }: Partial<LoginConfig>): void {
    app.config.siteUrl = siteUrl;
    app.api.serverUrl = this.getServerUrl();
    app.api.setExternalLogin(Boolean(isSSO || isIdm));
    // The identity service must not get the tokens of any other server.
    app.api.setIdmSettings(isIdm ? this.#configs.identityService : {});
  }

  /** Returns the base address of a server's REST interface. */
  getServerUrl(siteUrl = app.config.siteUrl): string {
    return buildServerUrl(siteUrl, this.getRestVersion());
  }

  getRestVersion(): string {
    return this.getSetting('restVersion') ?? app.config.restVersion;
  }

  /** Returns to the REST version that every server supports. */
  resetRestVersion(): void {
    this.#useRestVersion(app.config.restVersion);
  }

  /** Switches to the newest REST version that the server supports. */
  updateRestVersion(): void {
    this.#useRestVersion(chooseRestVersion(app.metadata.getServerInfo().version));
  }

  #useRestVersion(restVersion: string): void {
    this.setSetting({ restVersion });
    app.api.serverUrl = this.getServerUrl();
  }

  /** Checks whether the user can sign in on the server of the login screens. */
  async verifyLoginSettings(): Promise<ServerCheck> {
    const { siteUrl } = app.config;
    const externalLogin = await app.areas.loadForUser('externalLogin');
    const answered = await externalLogin?.signInAtIdentityService();
    if (answered) return answered;
    // A link has changed the server in the meantime. That one is checked when the user continues.
    if (app.config.siteUrl !== siteUrl) return { problems: ['NOT_SIGNED_IN'] };
    this.setTempSetting({ isIdm: false });
    const answer: ServerAnswer = {};
    this.#answer = answer;
    await pingServer(answer);
    this.#answer = undefined;
    return judgeAnswer(answer, this.getTempSetting());
  }

  /** Handles a 401 response that names a page for the sign-in. */
  handleExternalLoginManager: ExternalLoginHandler = ({ params }, error, report) => {
    if (this.#answer) Object.assign(this.#answer, { error, hasLoginPage: true });
    else if (this.#isPageWanted && isServerAddress(params.url)) this.handleExternalLogin(error);
    else {
      // A late response must not open the sign-in page after a sign-out, or that of another server.
      const isSessionOver = app.api.isAuthenticated() && isServerAddress(params.url);
      report();
      if (isSessionOver) this.#signInAgain(error);
    }
  };

  /** First closes the screens, as at every end of a session: somebody else may sign in on the page. */
  #signInAgain(refusal: HttpError): void {
    app.error.handleInvalidGrantError(refusal);
    // The login screen may have to wait for a save. If the user signs out until then, the page doesn't open any more.
    app.interruptions.admit(() => this.handleExternalLogin(refusal));
  }

  /** Opens the sign-in page that the server has named in its response. */
  async handleExternalLogin({ payload }: HttpError): Promise<void> {
    const externalLogin = await app.areas.loadForUser('externalLogin');
    await externalLogin?.signInOnPage(String(payload?.url));
  }

  /** Asks the server for its sign-in page. Resolves when the server has responded. */
  async verifyExternalLogin(): Promise<void> {
    const answer: ServerAnswer = {};
    this.#isPageWanted = true;
    await pingServer(answer);
    this.#isPageWanted = false;
    const { error } = answer;
    if (!error) {
      // The API client may already have received tokens from its own window.
      if (app.api.isAuthenticated()) await (await app.areas.loadForUser('externalLogin'))?.enter();
    } else if (error.status !== 401) app.error.handleHttpError(error);
    // If the server has a page, the user has closed it. Otherwise single sign-on isn't available.
    else if (!error.payload?.url) app.error.handleExternalLoginNotAvailable();
  }

  // Activating settings

  /** Called after a sign-in. Activates the settings from the login screens. */
  handleLoginSuccess(): void {
    const before = this.getSetting();
    this.#commit();
    if (!isSameSignIn(this.getSetting(), before)) this.#forgetPreviousUser();
    // If the app is closed during the sync, the same user can continue without another sign-in.
    const { id, user_name } = getStoredUser();
    if (id && user_name === this.getSetting('loginName')) app.api.nameUser(id);
  }

  /** The server has named the user, who isn't stored yet. */
  handleSyncComplete(): void {
    const loginName = app.user.get('user_name');
    // The app was closed right after the sign-in, before it had deleted the previous user's settings.
    const isNewUser = isOtherUserStored();
    if (isNewUser) this.setTempSetting({ loginName });
    this.#commit();
    if (app.api.isExternalLogin()) this.setSetting({ loginName });
    if (isNewUser) this.#forgetPreviousUser({ keepsUser: true });
  }

  #forgetPreviousUser(options?: { keepsUser: boolean }): void {
    logProd('New user login detected');
    resetUserSettings(options).catch((error) => logError('Failed to reset the settings: ', error));
  }

  /** Called after an update of the app. Reloads the built-in settings and resets the setup assistant. */
  handleAppUpgrade(): void {
    this.#configs.renewDefault();
    this.applyLoginSettings(this.getTempSetting());
  }

  #commit(): void {
    if (this.#configs.commitTemp()) this.applyLoginSettings();
  }

  // Signing in and out

  /** Called after a sign-out. Chooses the server and the user name for the login screen. */
  handleLogout(): void {
    this.#configs.handleLogout();
  }

  /**
   * Applies the server and user name of a link. Asks a signed-in user when to switch, and resolves when that is done:
   * with false if another link has replaced this one in the meantime.
   */
  reconfigure(values: ReconfigureValues): Promise<boolean> {
    return reconfigure(values, this.#configs, this.#question);
  }

  /** Whether a link means the server of the user, or that of the login screen. */
  isServerOfLink(linkUrl: string): boolean {
    const { siteUrl } = app.api.isAuthenticated() ? this.getSetting() : this.getTempSetting();
    return isServerOf(linkUrl, siteUrl);
  }

  /** Called when the company changes the profile of its phones. `values` is missing if the sign-in isn't affected. */
  followProfile(values?: ReconfigureValues): Promise<void> {
    return followProfile(values, this.#configs, this.#question);
  }

  /** Signs out and shows the login screen. Returns false if the user decides to stay. */
  logout(options?: LogoutOptions): Promise<boolean> {
    return logout(options);
  }

  // For extensions

  resetTempSetting(): void {
    this.#configs.resetTemp();
  }
}
