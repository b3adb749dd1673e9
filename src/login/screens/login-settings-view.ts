import { logError } from '../../app/logger';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { StaticView } from '../../ui/static-view';
import { isSameUser, type LoginConfig } from '../login-config';
import type { LoginSettingsErrorCode, ServerCheck } from '../server-check';
import { showBusy } from './busy-button';

const OVERLAY_KEY = 'loginsettings';

const CONNECTION_MESSAGES: { [Code in LoginSettingsErrorCode]?: string } = {
  SSL_AVAILABLE: 'ERR_MOBILE_HTTP_CONNECTION_FAILED_LOGIN',
  SSL_NOT_SUPPORTED: 'ERR_MOBILE_HTTPS_CONNECTION_FAILED_LOGIN',
};

/** A screen with the form that names the server and the way to sign in there. */
export class LoginSettingsView extends StaticView {
  override _bodyScroll = true;
  /** What the form starts with. */
  settings: Partial<LoginConfig> = {};
  #isChecking = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'input #login_settings_server_url': this._updateSettingsBtnsState,
      'keydown #login_settings_server_url': (event) => {
        if (event.key === 'Enter') this.onSettingsContinue();
      },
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

  /** No server is set up yet. */
  get firstLaunch(): boolean {
    return app.isNative && !this.settings.siteUrl;
  }

  get isOnLoginScreen(): boolean {
    return false;
  }

  /** The user has come to sign in, and only confirms the server. */
  get isServerKnown(): boolean {
    return this.isOnLoginScreen && !this.firstLaunch;
  }

  /** Nobody comes back to a device on which nobody has signed in yet. */
  get welcomeLabel(): string {
    return app.loginManager.getSetting('loginTS') ? 'LBL_LOGIN_WELCOME' : 'LBL_LOGIN_FIRST_WELCOME';
  }

  get loginSettingsEditable(): boolean {
    return app.config.loginSettings.editable;
  }

  /** Single sign-on is offered. */
  get showExternalLogin(): boolean {
    return app.config.loginSettings.externalLoginVisible;
  }

  /** The server's address as the form shows it; one that came with the app wasn't typed. */
  get serverUrl(): string {
    return this.settings.loginUrl || this.settings.siteUrl || '';
  }

  _updateSettingsBtnsState(): void {
    const isComplete = Boolean(this.#getUrl()) || !this.loginSettingsEditable;
    this.$('#continue_btn').prop('disabled', !isComplete || this.#isChecking);
  }

  async onSettingsContinue(): Promise<void> {
    if (this.$('#continue_btn').prop('disabled')) return;
    if ((await this.updateLoginSettings()) && !this.disposed) this.onSettingsAccepted();
  }

  /** The server is there, and the user can sign in. */
  protected onSettingsAccepted(): void {
    this.render();
  }

  /** Takes over what the form says when the server agrees; else all stays as it was. */
  async updateLoginSettings(): Promise<boolean> {
    app.alert.dismissAll('error');
    const before = app.loginManager.getTempSetting();
    const restoreSettings = app.loginManager.rememberTempSetting();
    const loginUrl = this.#getUrl();
    const isOtherServer = loginUrl !== this.serverUrl;
    app.loginManager.setTempSetting({
      loginUrl,
      useHttps: this.$('#ssl_checkbox').is(':checked'),
      isSSO: this.$('#sso_checkbox').is(':checked'),
      ...(isOtherServer && { loginName: '' }),
    });
    app.loginManager.applyLoginSettings(app.loginManager.getTempSetting());
    const check = await this.#checkServer();
    if (check.problems.length) {
      showProblems(check);
      restoreSettings();
      app.loginManager.applyLoginSettings(before);
      return false;
    }
    const settings = app.loginManager.getTempSetting();
    if (!settings.useHttps) showHttpMessage('ERR_MOBILE_HTTP_CONNECTION_USE_MSG', 'warning');
    // The stored password is for the server before.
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
    // Without an answer it may be the phone that has no connection.
    else if (error?.status) app.error.handleNotFoundError(error);
    else if (error) app.error.handleHttpError(error);
  }
}

function showHttpMessage(label: string, level: 'error' | 'warning'): void {
  const messages = app.lang.get(label);
  logError(messages);
  app.alert.show('invalid_login_settings', { level, messages, autoClose: true });
}
