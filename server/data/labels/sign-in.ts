import { texts } from '../../modules/texts.ts';

/** Signing in: the phone still has these when the user who has signed out comes back. */
export const signIn = {
  LBL_LOGIN_WELCOME: texts('Welcome back', 'Willkommen zurück'),
  LBL_LOGIN_FIRST_WELCOME: texts('Welcome', 'Willkommen'),
  LBL_LOGIN_USERNAME: texts('Username', 'Benutzername'),
  LBL_LOGIN_PASSWORD: texts('Password', 'Passwort'),
  LBL_LOGIN_BUTTON_TITLE: texts('Log In', 'Anmelden'),
  LBL_LOGIN_WITH_BIOMETRY: texts('Sign in with {{{biometryType}}}', 'Mit {{{biometryType}}} anmelden'),
  LBL_EXTERNAL_LOGIN_BUTTON_TITLE: texts('Single Sign-On', 'Single Sign-on'),
  LBL_LOGIN_PERMISSION_ABORTED: texts(
    'You need to login and accept permissions to be able to work with KorvelCRM instance.',
    'Bitte melden Sie sich an und erteilen Sie die Erlaubnis, um mit KorvelCRM zu arbeiten.',
  ),
  ERR_MOBILE_NO_TOKENS: texts('Unable to get tokens.', 'Die Anmeldung hat nicht geklappt.'),
  LBL_MOBILE_RELOGIN_BUTTON: texts('Re-login', 'Neu anmelden'),

  LBL_LOGIN_SETTINGS_HEADER: texts('Login Settings', 'Anmeldung'),
  LBL_LOGIN_SETTINGS_INSTANCE_SETUP_TITLE: texts(
    'Set up your {{{brandName}}} instance',
    '{{{brandName}}} einrichten',
  ),
  LBL_LOGIN_SETTINGS_INSTANCE_SETUP_DESC: texts(
    'In order for the app to work, you will need to type in the URL of the {{{brandName}}} instance. If you do not have the instance URL, please contact your administrator.',
    'Die App braucht die Adresse Ihres Servers mit {{{brandName}}}. Ihre Administration kennt sie.',
  ),
  LBL_USE_HTTPS: texts('Use secure connection', 'Sichere Verbindung'),
  LBL_UPDATE: texts('Update', 'Übernehmen'),
  LBL_MDM_CONFIRM_CHANGE: texts(
    'Application configuration has changed from Mobile Device Manager. Please re-login to apply changes.',
    'Ihre Firma hat die Einstellungen der App geändert. Melden Sie sich neu an, um sie zu übernehmen.',
  ),
  LBL_RECONFIGURE_LOGIN_SETTINGS_CONFIRM: texts(
    'Login settings have been reconfigured.',
    'Die Anmeldung wurde neu eingerichtet.',
  ),

  LBL_FACEID: texts('Face ID'),
  LBL_TOUCHID: texts('Touch ID'),
  LBL_ENABLE_TOUCHID: texts('Enable {{{biometryType}}}', '{{{biometryType}}} einschalten'),
  LBL_SETUP_TOUCHID: texts('Setup {{{biometryType}}}', '{{{biometryType}}} einrichten'),
  LBL_TOUCH_ID_AUTHENTICATE_SUBTITLE: texts('Sign in using your finger', 'Mit dem Finger anmelden'),
  LBL_TOUCH_ID_DISCLAIMER: texts(
    'Using {{{biometryType}}} with {{{brandName}}} will allow you to use your biometric identifier instead of entering your password to access {{{brandName}}}.',
    'Mit {{{biometryType}}} melden Sie sich bei {{{brandName}}} ohne Passwort an.',
  ),
  LBL_TOUCH_ID_ENABLE_CONFIRM_MSG: texts(
    ' Would you like to proceed with {{{biometryType}}}?',
    ' {{{biometryType}}} einschalten?',
  ),
  LBL_TOUCH_ID_ENTER_PASSWORD_TITLE: texts(
    'Enter {{{brandName}}} Password to Enable {{{biometryType}}}',
    'Passwort für {{{brandName}}}, um {{{biometryType}}} einzuschalten',
  ),
  LBL_TOUCH_ID_NOT_ENROLLED_MSG: texts(
    '{{{biometryType}}} is not set up on your device. \n\nGo to your device settings to set up {{{biometryType}}}. Once set up, enable {{{biometryType}}} for {{{brandName}}} in Main Menu > Settings.',
    '{{{biometryType}}} ist auf Ihrem Gerät nicht eingerichtet. \n\nDas geht in den Einstellungen des Geräts. Danach schalten Sie {{{biometryType}}} für {{{brandName}}} unter Hauptmenü > Einstellungen ein.',
  ),

  ERR_MOBILE_INVALID_PASSWORD: texts('Invalid password.', 'Das Passwort stimmt nicht.'),
  ERR_MOBILE_INVALID_CREDS: texts(
    'Invalid username or password.',
    'Benutzername oder Passwort stimmt nicht.',
  ),
  ERR_MOBILE_NOT_FOUND_LOGIN: texts(
    'No {{{brandName}}} instance found at the provided URL (error {{{code}}}).',
    'Unter dieser Adresse gibt es kein {{{brandName}}} (Fehler {{{code}}}).',
  ),
  ERR_MOBILE_SSO_NOT_CONFIGURED: texts(
    'The Korvel instance at the provided URL is not configured for Single Sign-On. Please turn off Single Sign-On or contact your administrator for assistance.',
    'Dieser Server ist nicht für Single Sign-on eingerichtet. Schalten Sie es aus, oder fragen Sie Ihre Administration.',
  ),
  ERR_MOBILE_HTTPS_CONNECTION_FAILED_LOGIN: texts(
    'Server does not support secure connection. Please turn off secure connection.',
    'Der Server hat keine sichere Verbindung. Bitte schalten Sie sie aus.',
  ),
  ERR_MOBILE_HTTP_CONNECTION_FAILED_LOGIN: texts(
    'Server supports secure connection. Please turn on secure connection.',
    'Der Server hat eine sichere Verbindung. Bitte schalten Sie sie ein.',
  ),
  ERR_MOBILE_HTTP_CONNECTION_USE_MSG: texts(
    'Your connection is not secure. Contact your administrator.',
    'Ihre Verbindung ist nicht sicher. Fragen Sie Ihre Administration.',
  ),

  LBL_MOBILE_SYNC_TITLE: texts('Getting your app ready', 'Die App wird eingerichtet'),
  LBL_MOBILE_SYNC_TEXT: texts(
    'Modules, fields and texts are coming from your server.',
    'Module, Felder und Texte kommen von Ihrem Server.',
  ),
  LBL_MOBILE_META_SYNC_FAILED: texts('Unable to sync with server.', 'Der Abgleich ist gescheitert.'),
  LBL_MOBILE_META_SYNC_FAILED_RETRY: texts(
    'Unable to sync with server. Retry',
    'Der Abgleich ist gescheitert. Noch einmal versuchen?',
  ),
  ERR_MOBILE_METADATA_RELOAD: texts(
    "An admin has made configuration changes in your Korvel instance. Press OK to sync your app's configuration with the server.",
    'Auf dem Server wurde etwas umgestellt. Mit „OK“ holt sich die App den neuen Stand.',
  ),
};
