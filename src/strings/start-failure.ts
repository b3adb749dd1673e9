/** Why the app can't start. The only texts that are there from the beginning. */
export const startFailure = {
  ERR_GENERIC_TITLE: 'Error',
  ERR_INTERNAL_ERR_MSG: 'Internal error',
  ERR_MOBILE_CONNECTION_FAILED: "Can't reach the server.",
  ERR_MOBILE_STORAGE_UNAVAILABLE: 'The storage of your device is not available.',
  LBL_PART_NEEDS_NEW_PAGE:
    'This part of the app could not be loaded. Save your work, then load the page again.',
  LBL_PART_NEEDS_CONNECTION:
    'This part of the app could not be loaded without a connection. Try again later.',
  LBL_TRY_AGAIN: 'Try again',
};
