/** What the app says when it hands something to the device. */
export const device = {
  LBL_MOBILE_COPIED_TO_CLIPBOARD: 'Copied to clipboard.',
  LBL_VIEW_BUTTON: 'View',
  LBL_RECORD_SHARE_BUTTON: 'Share',
};
