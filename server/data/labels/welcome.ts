import { texts } from '../../modules/texts.ts';

/** What new users are told, and asked when they know the app. */
export const welcomeLabels = {
  LBL_USE_COOKIES_CONFIRM_TITLE: texts('This app uses cookies', 'Diese App verwendet Cookies'),
  LBL_USE_COOKIES_CONFIRM: texts(
    'This application uses cookies to aid in providing you with a better experience. By continuing, you consent to the use of cookies in accordance with our privacy policy.',
    'Cookies helfen uns, die App für Sie besser zu machen. Wenn Sie fortfahren, stimmen Sie ihnen nach unserer Datenschutzerklärung zu.',
  ),

  LBL_MOBILE_TUTORIAL_HOME_MENU: texts('Main menu', 'Hauptmenü'),
  LBL_MOBILE_TUTORIAL_HOME_PLUS: texts('Quick create new record', 'Neuen Eintrag anlegen'),
  LBL_MOBILE_TUTORIAL_HOME_SWIPE: texts('Swipe for more options', 'Wischen zeigt mehr'),
  LBL_MOBILE_TUTORIAL_DETAIL_EDIT_ACTION: texts('Edit record', 'Eintrag bearbeiten'),

  LBL_NPS_RATING_MSG: texts(
    'How would you rate your \n{{{productName}}} experience?',
    'Wie gefällt Ihnen \n{{{productName}}}?',
  ),
  LBL_NPS_THANKS_MSG: texts('Thanks for your feedback!', 'Danke für Ihre Antwort!'),
  LBL_NPS_APPSTORE_RATE_MSG: texts(
    'Would you mind rating it on the App Store?',
    'Möchten Sie die App auch im App Store bewerten?',
  ),
  LBL_NPS_RATE_NOW: texts('Rate Now', 'Jetzt bewerten'),
  LBL_NPS_NOT_NOW: texts('Not Now', 'Jetzt nicht'),
  LBL_NPS_NO_THANKS: texts('No, Thanks', 'Nein, danke'),
};
