/** What fields show in place of a value, or beside one. */
export const fields = {
  LBL_REQUIRED: 'Required',
  LBL_NOT_AVAILABLE: 'N/A',
  LBL_CURRENCY: 'Currency',
  LBL_VALUE_ERASED: 'Value erased',
  LBL_MOBILE_TIME: 'Time',
  LBL_MOBILE_ADD_EMAIL: 'Add an email address',
  LBL_EMAIL_ACTION_SET_PRIMARY: 'Primary',
  LBL_EMAIL_ACTION_SET_OPT_IN: 'Opt-in',
  LBL_EMAIL_ACTION_SET_OPT_OUT: 'Opt-out',
  LBL_EMAIL_ACTION_SET_VALID: 'Valid',
  LBL_EMAIL_ACTION_SET_INVALID: 'Invalid',
  LBL_REMOVE: 'Remove',
  LBL_CASCADE_RLI_EDIT: 'Update Open Revenue Line Items',
};
