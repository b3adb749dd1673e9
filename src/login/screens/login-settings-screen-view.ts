import { LoginSettingsView } from './login-settings-view';

/** Lets the user choose another server. Triggers "settings:submit" when the server has been accepted. */
export class LoginSettingsScreenView extends LoginSettingsView {}
