import { compact } from 'lodash-es';
import { completeAddress } from '../../app/config/browser-config';
import { type Biometry, getBiometry } from '../../app/device/biometry';
import type { HttpError } from '../../framework/api/http-error';
import type { RequestHandle } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { Context } from '../../framework/records/context';
import { isComposing } from '../../framework/utils/browser';
import { stripHttpPrefix } from '../../framework/utils/urls';
import type { LoginConfig } from '../login-config';
import { showBusy } from './busy-button';
import { LoginSettingsScreenView } from './login-settings-screen-view';
import { LoginSettingsView } from './login-settings-view';

const OVERLAY_KEY = 'login';
/** How long the button stays busy after a sign-in, until the sync covers the screen. In milliseconds. */
const HANDOVER_TIME = 500;
/** Delay before the overlays of the previous screen are removed, in milliseconds. */
const APPEARANCE_TIME = 100;
/** The phone's question for the fingerprint covers the button by then, in milliseconds. */
const QUESTION_TIME = 3000;

declare module '../../ui/component-registry' {
  interface ViewTypes {
    login: typeof LoginView;
  }
}

/** The login screen. If no server is set up, it asks for that first. */
export class LoginView extends LoginSettingsView {
  override _stringType = 'login';
  override className = 'view__login';
  #isSigningIn = false;
  /** The phone is asking for the user's fingerprint or face, since this time. */
  #askedAt?: number;
  /** The user has left the app, and wasn't just sent away by the phone's question. */
  #hasLeft = false;
  #isDrawn = false;
  #request?: RequestHandle;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'input .login-fields input': this._updateBtnsState,
      'change .login-fields input': this._updateBtnsState,
      'keydown .login-fields input': this.#onKeyDown,
      'click #login_btn': this.login,
      'click #touchid_btn': this.loginWithBiometry,
      'click #external_login_btn': this.externalLogin,
      'click .login__settings_btn': this.showLoginSettings,
      'click .about-link': showAbout,
      ...own,
    });
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    // Another server may have been set. Cancel a running sign-in to the previous one.
    this.#request?.abort();
    app.loginManager.applyLoginSettings(this.settings);
    this.model?.set({ username: this.settings.loginName }, { silent: true });
  }

  override onAfterRender(): void {
    super.onAfterRender();
    // Keep typed values only in the inputs. A record would be another place that holds the password.
    for (const field of this.fields.values()) field.unbindDom();
    this.#isDrawn = true;
    this._updateBtnsState();
  }

  // Template values

  get serverName(): string {
    return stripHttpPrefix(completeAddress(this.settings.siteUrl ?? ''));
  }

  /**
   * Shows the form for the server, because only the server knows whether it uses an identity service. A preset server
   * is confirmed each time, any other one only before the first sign-in.
   */
  get showLoginSettingsSection(): boolean {
    if (!app.isNative || this.firstLaunch) return this.firstLaunch;
    if (app.config.scheme === 'e2e') return false;
    const { defaultServerUrl, idm } = app.config.loginSettings;
    const { isIdm, loginUrl } = this.settings;
    const isPreset = Boolean(defaultServerUrl) && !this.#isDrawn;
    // Identity services only know apps with a client id.
    return isPreset || (isIdm ?? Boolean(loginUrl || idm.clientId));
  }

  /** Continuing leads to the sign-in here, instead of only changing settings. */
  override get isOnLoginScreen(): boolean {
    return true;
  }

  get productVersion(): string | undefined {
    return app.clientInfo.app.productVersion;
  }

  get settingsButtonVisible(): boolean {
    return app.isNative;
  }

  /** On a phone, the settings of the server decide how the user signs in. A web page has no such settings. */
  get hasExternalLogin(): boolean {
    return app.isNative ? Boolean(this.settings.isSSO) : this.showExternalLogin || !this.hasPassword;
  }

  get hasPassword(): boolean {
    return app.isNative ? !this.settings.isSSO : !app.config.loginSettings.externalLoginOnly;
  }

  /** How the phone recognizes the user. Undefined if the user hasn't turned this on. */
  get biometry(): Biometry | undefined {
    return app.localSecurityManager.isTouchIdForLoginSetup() ? getBiometry() : undefined;
  }

  // Signing in

  _updateBtnsState(): void {
    const isComplete = Boolean(this.#getInput('username') && this.#getInput('password'));
    this.$('#login_btn').prop('disabled', !isComplete || this.#isSigningIn);
  }

  /** Signs in with the values of the form. */
  login(): void {
    const password = this.#getInput('password');
    if (password) this.#signIn(password);
  }

  /** Signs in with the stored password once the phone has recognized the user. */
  async loginWithBiometry(): Promise<void> {
    const now = performance.now();
    // Ignore a double tap. Who can still tap the button later sees no question: the phone has lost it.
    if (this.#askedAt !== undefined && now - this.#askedAt < QUESTION_TIME) return;
    this.#askedAt = now;
    const password = await app.localSecurityManager.performTouchId(this.#getUserName()).finally(() => {
      if (this.#askedAt === now) this.#askedAt = undefined;
    });
    if (this.disposed) return;
    if (password) this.#signIn(password, { isStored: true });
    else if (!(await app.localSecurityManager.hasCredentials())) this.#askForNewPassword();
  }

  /** The server has refused the stored password. Each further attempt could lock the account. */
  #askForNewPassword(reason?: string): void {
    const text = app.lang.get('ERR_STORED_PASSWORD_REFUSED', undefined, getBiometry());
    const messages = compact([reason, text]);
    app.alert.show('auth_error', { level: 'error', messages, autoClose: true, forceUpdate: true });
    this.#focusPassword();
  }

  /** Signs in on a page of the server. */
  async externalLogin(): Promise<void> {
    if (!this.#isServerShown()) return;
    const restore = this.#start('#external_login_btn', { loginName: '', isSSO: true });
    await app.loginManager.verifyExternalLogin();
    restore();
  }

  #signIn(password: string, { isStored = false } = {}): void {
    const username = this.#getUserName();
    if (!username || this.#isSigningIn || !this.#isServerShown()) return;
    const restore = this.#start('#login_btn', { loginName: username, isSSO: false });
    this.#request = app.login({ username, password }, app.clientInfo, {
      success: () => {
        const { localSecurityManager: security } = app;
        // The user may have a new password since the app stored the last one.
        if (security.isTouchIdForLoginSetup()) security.storeCredentials(username, password);
        else if (isBiometryOffered()) security.setTempCredential(password);
        this.#forgetPassword();
        setTimeout(restore, HANDOVER_TIME);
      },
      complete: () => {
        this.#request = undefined;
      },
      error: (error) => {
        const { status, message } = error;
        const isRefused = status >= 400 && status <= 403;
        if (isRefused) this.#forgetPassword();
        restore();
        if (isRefused) this.#focusPassword();
        if (!isStored || !isPasswordRefused(error)) return;
        app.localSecurityManager.forgetCredentials();
        this.#askForNewPassword(message);
      },
    });
  }

  /** A link may have changed the server. The new server must not get a password typed for the one on the screen. */
  #isServerShown(): boolean {
    const isShown = app.loginManager.getTempSetting().siteUrl === this.settings.siteUrl;
    if (!isShown) this.render();
    return isShown;
  }

  /** Blocks the screen. Returns a function that unblocks it. */
  #start(button: string, settings: Partial<LoginConfig>): () => void {
    app.alert.dismissAll();
    app.overlayManager.show(OVERLAY_KEY);
    app.loginManager.setTempSetting(settings);
    app.loginManager.applyLoginSettings(app.loginManager.getTempSetting());
    this.#isSigningIn = true;
    this.$('button').prop('disabled', true);
    const restoreText = showBusy(this.$(button));
    return () => {
      app.overlayManager.hide(OVERLAY_KEY);
      this.#isSigningIn = false;
      this.$('button').prop('disabled', false);
      restoreText();
      this._updateBtnsState();
    };
  }

  #getUserName(): string {
    return this.#getInput('username').trim();
  }

  #getInput(name: 'username' | 'password'): string {
    return String(this.$(`#${name}`).val() ?? '');
  }

  /** Lets the user enter another one. The focus closes alerts, but they still have to read why. */
  #focusPassword(): void {
    const reasons = [...app.alert.getAll().values()].filter(({ options }) => !options.preventDismissAll);
    for (const { options } of reasons) options.preventDismissAll = true;
    this.$('#password').trigger('focus');
    for (const { options } of reasons) options.preventDismissAll = false;
  }

  #forgetPassword(): void {
    this.$('#password').val('');
  }

  #onKeyDown(event: JQuery.KeyDownEvent): void {
    if (event.key !== 'Enter' || isComposing(event.originalEvent)) return;
    event.target.blur();
    if (this.#getInput('password')) this.login();
    else if (app.localSecurityManager.isTouchIdEnabledOnLogin()) this.loginWithBiometry();
  }

  // Lifecycle

  override onAfterShow(): void {
    super.onAfterShow();
    setTimeout(() => {
      // The user may have gone on already. The overlays then belong to the next screen.
      if (!this.el.isConnected) return;
      app.overlayManager.hideAll();
      app.localSecurityManager.toggleTouchIdOnLogin();
    }, APPEARANCE_TIME);
  }

  protected override _dispose(): void {
    this.#request?.abort();
    super._dispose();
  }

  /** On some phones, the question for the fingerprint itself sends the app to the background and back. */
  override onAppPause(): void {
    super.onAppPause();
    this.#hasLeft = this.#askedAt === undefined;
  }

  /** Asks users who return for their fingerprint, once. The answer may arrive before or after the app returns. */
  override onAppResume(): void {
    super.onAppResume();
    const isReturning = this.#hasLeft;
    this.#hasLeft = false;
    // After a sign-in, this screen stays until the app is ready.
    const isSignedIn = this.#isSigningIn || app.api.isAuthenticated();
    if (!isReturning || isSignedIn || this.#getInput('password')) return;
    if (app.localSecurityManager.isTouchIdEnabledOnLogin()) this.loginWithBiometry();
  }

  /** Opens the form for the server on its own screen. Keeps the typed user name. */
  showLoginSettings(): void {
    const loginName = this.#getUserName();
    if (loginName) app.loginManager.setTempSetting({ loginName });
    const [layout] = app.controller._loadScreen({
      isDynamic: true,
      layouts: {
        views: LoginSettingsScreenView,
        className: 'layout__loginSettings',
        context: new Context({ create: true }),
        headerConfig: { title: app.lang.get('LBL_LOGIN_SETTINGS_HEADER'), back: true },
        appendTo: 'root',
      },
    });
    const screen = layout?._components.find((view) => view instanceof LoginSettingsScreenView);
    if (!screen) return;
    this.listenToOnce(screen, 'settings:submit', () => {
      app.controller.disposeDynamic({ disposeAll: true });
      this.render();
    });
  }
}

/** A closed server refuses everybody, with another status. */
function isPasswordRefused({ status, isFromCrm }: HttpError): boolean {
  return isFromCrm && (status === 400 || status === 401);
}

/** Returns whether the setup assistant will offer to store the password. */
function isBiometryOffered(): boolean {
  const { localSecurityManager: security, setupBuddyManager: assistant } = app;
  return (
    security.isTouchIdAuthenticationSupported() &&
    security.isStepNeeded() &&
    assistant.isSetupBuddySupported() &&
    !assistant.isSetupBuddyItemCompleted('localSecurity')
  );
}

async function showAbout(event: JQuery.ClickEvent): Promise<void> {
  event.preventDefault();
  if (!(await app.areas.loadViewForUser('about'))) return;
  app.controller._loadScreen({
    isDynamic: true,
    layouts: {
      module: 'About',
      baseType: 'about',
      context: new Context({ module: 'About', create: true }).prepare(),
      appendTo: 'root',
    },
  });
}
