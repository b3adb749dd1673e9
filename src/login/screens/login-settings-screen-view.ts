import { LoginSettingsView } from './login-settings-view';

/** Lets the user choose another server. Triggers "settings:submit" once the server has been checked. */
export class LoginSettingsScreenView extends LoginSettingsView {
  override _stringType = 'login-settings';
  override className = 'view__login-settings';

  protected override onSettingsAccepted(): void {
    this.trigger('settings:submit');
  }
}
