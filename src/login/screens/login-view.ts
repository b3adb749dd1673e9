import { LoginSettingsView } from './login-settings-view';

/** Where the user signs in. */
export class LoginView extends LoginSettingsView {
  override _stringType = 'login';
  override className = 'view__login';
}
