/** Signing in: the phone still has these when the user who has signed out comes back. */
export const signIn = {
  LBL_LOGIN_WELCOME: 'Willkommen zurück',
  LBL_LOGIN_FIRST_WELCOME: 'Willkommen',
  LBL_LOGIN_USERNAME: 'Benutzername',
  LBL_LOGIN_PASSWORD: 'Passwort',
  LBL_LOGIN_BUTTON_TITLE: 'Anmelden',
  LBL_LOGIN_WITH_BIOMETRY: 'Mit {{{biometryType}}} anmelden',
  ERR_STORED_PASSWORD_REFUSED:
    'Der Server nimmt das Passwort nicht mehr an, das für {{{biometryType}}} gespeichert ist. Geben Sie Ihr neues Passwort ein.',
  LBL_EXTERNAL_LOGIN_BUTTON_TITLE: 'Single Sign-on',
  LBL_LOGIN_PERMISSION_ABORTED:
    'Bitte melden Sie sich an und erteilen Sie die Erlaubnis, um mit KorvelCRM zu arbeiten.',
  ERR_MOBILE_NO_TOKENS: 'Die Anmeldung hat nicht geklappt.',
  LBL_MOBILE_RELOGIN_BUTTON: 'Neu anmelden',

  LBL_LOGIN_SETTINGS_HEADER: 'Anmeldung',
  LBL_LOGIN_SETTINGS_INSTANCE_SETUP_TITLE: '{{{brandName}}} einrichten',
  LBL_LOGIN_SETTINGS_INSTANCE_SETUP_DESC:
    'Die App braucht die Adresse Ihres Servers mit {{{brandName}}}. Ihre Administration kennt sie.',
  LBL_USE_HTTPS: 'Sichere Verbindung',
  LBL_UPDATE: 'Übernehmen',
  LBL_MDM_CONFIRM_CHANGE:
    'Ihre Firma hat die Einstellungen der App geändert. Melden Sie sich neu an, um sie zu übernehmen.',
  ERR_MOBILE_LINK_REFUSED:
    'Der Link führt zu einem Server, den diese App nicht nutzen darf. Sie melden sich weiterhin am bisherigen Server an.',
  LBL_RECONFIGURE_LOGIN_SETTINGS_CONFIRM: 'Die Anmeldung wurde neu eingerichtet.',

  LBL_FACEID: 'Face ID',
  LBL_TOUCHID: 'Touch ID',
  LBL_ENABLE_TOUCHID: '{{{biometryType}}} einschalten',
  LBL_SETUP_TOUCHID: '{{{biometryType}}} einrichten',
  LBL_TOUCH_ID_AUTHENTICATE_SUBTITLE: 'Mit dem Finger anmelden',
  LBL_TOUCH_ID_DISCLAIMER: 'Mit {{{biometryType}}} melden Sie sich bei {{{brandName}}} ohne Passwort an.',
  LBL_TOUCH_ID_ENABLE_CONFIRM_MSG: ' {{{biometryType}}} einschalten?',
  LBL_TOUCH_ID_ENTER_PASSWORD_TITLE: 'Passwort für {{{brandName}}}, um {{{biometryType}}} einzuschalten',
  LBL_TOUCH_ID_NOT_ENROLLED_MSG:
    '{{{biometryType}}} ist auf Ihrem Gerät nicht eingerichtet. \n\nDas geht in den Einstellungen des Geräts. Danach schalten Sie {{{biometryType}}} für {{{brandName}}} unter Hauptmenü > Einstellungen ein.',

  ERR_MOBILE_INVALID_PASSWORD: 'Das Passwort stimmt nicht.',
  ERR_MOBILE_INVALID_CREDS: 'Benutzername oder Passwort stimmt nicht.',
  ERR_PAGE_WITHOUT_SERVER:
    'Diese Seite hat noch keinen Server mit {{{brandName}}}. Ihre Administration kann „siteUrl“ in den Einstellungen der Seite angeben.',
  ERR_MOBILE_NOT_FOUND_LOGIN: 'Unter dieser Adresse gibt es kein {{{brandName}}} (Fehler {{{code}}}).',
  ERR_MOBILE_SSO_NOT_CONFIGURED:
    'Dieser Server ist nicht für Single Sign-on eingerichtet. Schalten Sie es aus, oder fragen Sie Ihre Administration.',
  ERR_MOBILE_HTTPS_CONNECTION_FAILED_LOGIN:
    'Der Server hat keine sichere Verbindung. Bitte schalten Sie sie aus.',
  ERR_MOBILE_HTTP_CONNECTION_FAILED_LOGIN:
    'Der Server hat eine sichere Verbindung. Bitte schalten Sie sie ein.',
  ERR_MOBILE_HTTP_CONNECTION_USE_MSG: 'Ihre Verbindung ist nicht sicher. Fragen Sie Ihre Administration.',

  LBL_MOBILE_SYNC_TITLE: 'Die App wird eingerichtet',
  LBL_MOBILE_SYNC_TEXT: 'Module, Felder und Texte kommen von Ihrem Server.',
  LBL_MOBILE_META_SYNC_FAILED: 'Der Abgleich ist gescheitert.',
  LBL_MOBILE_META_SYNC_FAILED_RETRY: 'Der Abgleich ist gescheitert. Noch einmal versuchen?',
  ERR_MOBILE_METADATA_RELOAD:
    'Auf dem Server wurde etwas umgestellt. Mit „OK“ holt sich die App den neuen Stand.',
};
