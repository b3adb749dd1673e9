import { LoginSettingsView } from './login-settings-view';

/** Lets the user choose another server. Triggers "settings:submit" when the server has been accepted. */
export class LoginSettingsScreenView extends LoginSettingsView {
  override _stringType = 'login-settings';
  override className = 'view__login-settings';

  protected override onSettingsAccepted(): void {
    this.trigger('settings:submit');
  }
}
