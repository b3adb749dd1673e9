/** What new users are told, and asked when they know the app. */
export const welcomeLabels = {
  LBL_USE_COOKIES_CONFIRM_TITLE: 'Diese App verwendet Cookies',
  LBL_USE_COOKIES_CONFIRM:
    'Cookies helfen uns, die App für Sie besser zu machen. Wenn Sie fortfahren, stimmen Sie ihnen nach unserer Datenschutzerklärung zu.',

  LBL_MOBILE_TUTORIAL_HOME_MENU: 'Hauptmenü',
  LBL_MOBILE_TUTORIAL_HOME_PLUS: 'Neuen Datensatz anlegen',
  LBL_MOBILE_TUTORIAL_HOME_SWIPE: 'Wischen zeigt mehr',
  LBL_MOBILE_TUTORIAL_DETAIL_EDIT_ACTION: 'Datensatz bearbeiten',

  LBL_NPS_RATING_MSG: 'Wie gefällt Ihnen \n{{{productName}}}?',
  LBL_NPS_THANKS_MSG: 'Danke für Ihre Antwort!',
  LBL_NPS_APPSTORE_RATE_MSG: 'Möchten Sie die App auch im App Store bewerten?',
  LBL_NPS_RATE_NOW: 'Jetzt bewerten',
  LBL_NPS_NOT_NOW: 'Jetzt nicht',
  LBL_NPS_NO_THANKS: 'Nein, danke',
};
