import { texts } from '../../modules/texts.ts';

/** The main menu, the settings and the page about the app. */
export const settings = {
  LNK_SETTINGS: texts('Settings', 'Einstellungen'),
  LNK_ABOUT: texts('About', 'Über die App'),
  LNK_NOTIFICATIONS_SETTINGS: texts('Notification Settings', 'Benachrichtigungen'),
  LNK_TERMS_OF_USE: texts('Terms of Use', 'Nutzungsbedingungen'),
  LNK_PRIVACY_POLICY: texts('Privacy Policy', 'Datenschutz'),
  LBL_MOBILE_FULL_SITE: texts('Full Site', 'Zur Website'),
  LNK_OPEN_ON_WEBSITE: texts('Open on the website', 'Auf der Website öffnen'),
  LBL_MOBILE_RELEASE_NOTE_ALL: texts('KorvelCRM Mobile App Release Notes', 'Was neu ist in der App'),
  LBL_MOBILE_USER_GUIDE_ALL: texts('KorvelCRM Mobile App User Guide', 'Handbuch der App'),
  LBL_MOBILE_APP_VERSION: texts('App Version', 'Version der App'),
  LBL_MOBILE_SDK_VERSION: texts('SDK Version', 'Version des SDK'),
  LBL_MOBILE_SERVER_VERSION: texts('Server Version', 'Version des Servers'),
  LBL_MOBILE_SERVER_URL: texts('Server URL', 'Adresse des Servers'),
  LBL_MOBILE_FEEDBACK: texts('Feedback', 'Rückmeldung'),
  LBL_MOBILE_SUPPORT: texts('Support', 'Hilfe'),

  LBL_MOBILE_DEFAULT_VIEW: texts('Start Screen', 'Startseite'),
  LBL_MOBILE_SPECIFIC_MODULE: texts('Specific Module', 'Ein Modul'),
  LBL_MOBILE_DEFAULT_MODULE: texts('Selected Module', 'Gewähltes Modul'),
  LBL_MOBILE_SPECIFIC_DASHBOARD: texts('Specific Dashboard', 'Ein Dashboard'),
  LBL_MOBILE_DEFAULT_DASHBOARD: texts('Selected Dashboard', 'Gewähltes Dashboard'),
  LBL_FONTSIZE_TINY: texts('Tiny', 'Winzig'),
  LBL_FONTSIZE_SMALL: texts('Small', 'Klein'),
  LBL_FONTSIZE_NORMAL: texts('Normal (default)', 'Normal'),
  LBL_FONTSIZE_LARGE: texts('Large', 'Groß'),
  LBL_FONTSIZE_LARGER: texts('Larger', 'Größer'),
  LBL_FONTSIZE_HUGE: texts('Huge', 'Sehr groß'),
  LBL_FONTSIZE_EXTRA_HUGE: texts('Extra huge', 'Riesig'),
  LBL_SECURE_MODE: texts('Enhanced Security Mode', 'Besonders geschützt'),
  LBL_NOTIFICATION_ASSIGMENTS: texts('Assignments', 'Zuweisungen'),
  LBL_NOTIFICATION_ASSIGMENTS_DSC: texts(
    'Receive notifications when records are assigned to you.',
    'Melden, wenn mir etwas zugewiesen wird.',
  ),
  LBL_NOTIFICATION_MENTIONS: texts('Mentions', 'Erwähnungen'),
  LBL_NOTIFICATION_MENTIONS_DSC: texts(
    'Receive notifications when you are mentioned in comment log entries.',
    'Melden, wenn mich jemand in einem Kommentar erwähnt.',
  ),
};
