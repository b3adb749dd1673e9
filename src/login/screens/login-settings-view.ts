import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { isComposing } from '../../framework/utils/browser';
import { StaticView } from '../../ui/static-view';
import { isSameUser, type LoginConfig, normalizeServerUrl } from '../login-config';
import type { LoginSettingsErrorCode, ServerCheck } from '../server-check';
import { showBusy } from './busy-button';

const OVERLAY_KEY = 'loginsettings';

const CONNECTION_MESSAGES: { [Code in LoginSettingsErrorCode]?: string } = {
  SSL_AVAILABLE: 'ERR_MOBILE_HTTP_CONNECTION_FAILED_LOGIN',
  SSL_NOT_SUPPORTED: 'ERR_MOBILE_HTTPS_CONNECTION_FAILED_LOGIN',
};

/** Base class of screens with the form for the server and the sign-in method. */
export class LoginSettingsView extends StaticView {
  override _bodyScroll = true;
  /** Initial values of the form. */
  settings: Partial<LoginConfig> = {};
  #isChecking = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'input #login_settings_server_url': this._updateSettingsBtnsState,
      'keydown #login_settings_server_url': this.#onKeyDown,
      'click #continue_btn': this.onSettingsContinue,
      ...own,
    });
  }

  override onBeforeRender(): void {
    super.onBeforeRender();
    this.settings = app.loginManager.getTempSetting();
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this._updateSettingsBtnsState();
  }

  /** No server has been set up yet. */
  get firstLaunch(): boolean {
    return app.isNative && !this.settings.siteUrl;
  }

  get isOnLoginScreen(): boolean {
    return false;
  }

  /** The user wants to sign in and only needs to confirm the server. */
  get isServerKnown(): boolean {
    return this.isOnLoginScreen && !this.firstLaunch;
  }

  /** "Welcome back" would be wrong on a device where no user has signed in yet. */
  get welcomeLabel(): string {
    return app.loginManager.getSetting('loginTS') ? 'LBL_LOGIN_WELCOME' : 'LBL_LOGIN_FIRST_WELCOME';
  }

  get loginSettingsEditable(): boolean {
    return app.config.loginSettings.editable;
  }

  /** Whether the form offers single sign-on. */
  get showExternalLogin(): boolean {
    return app.config.loginSettings.externalLoginVisible;
  }

  /**
   * The address to show in the form. An address that came with the app isn't in `loginUrl`, because the user didn't
   * type it.
   */
  get serverUrl(): string {
    return this.settings.loginUrl || this.settings.siteUrl || '';
  }

  _updateSettingsBtnsState(): void {
    const isComplete = Boolean(normalizeServerUrl(this.#getUrl(), true)) || !this.loginSettingsEditable;
    this.$('#continue_btn').prop('disabled', !isComplete || this.#isChecking);
  }

  #onKeyDown({ key, originalEvent }: JQuery.KeyDownEvent): void {
    if (key === 'Enter' && !isComposing(originalEvent)) this.onSettingsContinue();
  }

  async onSettingsContinue(): Promise<void> {
    if (this.$('#continue_btn').prop('disabled')) return;
    if ((await this.updateLoginSettings()) && !this.disposed) this.onSettingsAccepted();
  }

  /** Called when the server has responded and the user can sign in there. */
  protected onSettingsAccepted(): void {
    this.render();
  }

  /** Applies the form's values if the server accepts them. Otherwise restores the old settings. */
  async updateLoginSettings(): Promise<boolean> {
    app.alert.dismissAll('error');
    const before = app.loginManager.getTempSetting();
    const restoreSettings = app.loginManager.rememberTempSetting();
    const loginUrl = this.#getUrl();
    const isOtherServer = loginUrl !== this.serverUrl;
    const $singleSignOn = this.$('#sso_checkbox');
    app.loginManager.setTempSetting({
      loginUrl,
      useHttps: this.$('#ssl_checkbox').is(':checked'),
      // Where the app doesn't let users choose, the setting stays as it is.
      ...($singleSignOn.length && { isSSO: $singleSignOn.is(':checked') }),
      ...(isOtherServer && { loginName: '' }),
    });
    const checked = app.loginManager.getTempSetting();
    app.loginManager.applyLoginSettings(checked);
    const check = await this.#checkServer();
    // Keep the server of a link that has arrived in the meantime.
    if (app.loginManager.getTempSetting().loginUrl !== checked.loginUrl) return false;
    if (check.problems.length) {
      showProblems(check);
      restoreSettings();
      app.loginManager.applyLoginSettings(before);
      return false;
    }
    const settings = app.loginManager.getTempSetting();
    if (!settings.useHttps) showHttpMessage('ERR_MOBILE_HTTP_CONNECTION_USE_MSG', 'warning');
    // The stored password belongs to the previous server.
    if (!isSameUser(settings, before)) app.localSecurityManager.resetCredentials();
    return true;
  }

  async #checkServer(): Promise<ServerCheck> {
    const restore = showBusy(this.$('#continue_btn'));
    this.#isChecking = true;
    this._updateSettingsBtnsState();
    app.overlayManager.show(OVERLAY_KEY);
    const check = await app.loginManager.verifyLoginSettings();
    app.overlayManager.hide(OVERLAY_KEY);
    this.#isChecking = false;
    restore();
    this._updateSettingsBtnsState();
    return check;
  }

  #getUrl(): string {
    return String(this.$('#login_settings_server_url').val() ?? '').trim();
  }
}

function showProblems({ problems, error }: ServerCheck): void {
  for (const problem of problems) {
    const message = CONNECTION_MESSAGES[problem];
    if (message) showHttpMessage(message, 'error');
    else if (problem === 'SSO_NOT_SUPPORTED') app.error.handleExternalLoginNotAvailable();
    // Without a status there was no response, possibly because the phone is offline.
    else if (error?.status) app.error.handleNotFoundError(error);
    else if (error) app.error.handleHttpError(error);
  }
}

function showHttpMessage(label: string, level: 'error' | 'warning'): void {
  const messages = app.lang.get(label);
  logError(messages);
  app.alert.show('invalid_login_settings', { level, messages, autoClose: true });
}
