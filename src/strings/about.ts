/** The about screen, the legal links that the login screen shows too, and the screen for unknown addresses. */
export const about = {
  LBL_MOBILE_APP_VERSION: 'App Version',
  LBL_MOBILE_SDK_VERSION: 'SDK Version',
  LBL_MOBILE_SERVER_VERSION: 'Server Version',
  LBL_MOBILE_FEEDBACK: 'Feedback',
  LBL_MOBILE_SUPPORT: 'Support',
  LBL_MOBILE_RELEASE_NOTE_ALL: 'KorvelCRM Mobile App Release Notes',
  LBL_MOBILE_USER_GUIDE_ALL: 'KorvelCRM Mobile App User Guide',
  LNK_PRIVACY_POLICY: 'Privacy Policy',
  LNK_TERMS_OF_USE: 'Terms of Use',
  LNK_OPEN_ON_WEBSITE: 'Open on the website',
  ERR_MOBILE_NO_SUCH_SCREEN: "This screen isn't available in the app.",
};
