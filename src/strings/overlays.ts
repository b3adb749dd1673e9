/** What lies over a screen: alerts, dialogs, questions and the panel of the first sync. */
export const overlays = {
  LBL_MOBILE_WAIT: 'Please wait...',
  LBL_SELECT_ACTION_LABEL: 'Select action',
  LBL_MOBILE_SYNC_TITLE: 'Getting your app ready',
  LBL_MOBILE_SYNC_TEXT: 'Modules, fields and texts are coming from your server.',

  LBL_NPS_THANKS_MSG: 'Thanks for your feedback!',
  LBL_NPS_APPSTORE_RATE_MSG: 'Would you mind rating it on the App Store?',
  LBL_NPS_RATE_NOW: 'Rate Now',
  LBL_NPS_NOT_NOW: 'Not Now',
  LBL_NPS_NO_THANKS: 'No, Thanks',

  LBL_IMAGE_QUALITY_SELECTOR_HEADER: 'Image quality',
  LBL_IMAGE_QUALITY_SELECTOR_LABEL: 'Image Size',
};
