/** What fields show in place of a value, or beside one. */
export const fields = {
  LBL_REQUIRED: 'Required',
  LBL_NOT_AVAILABLE: 'N/A',
  LBL_CURRENCY: 'Currency',
  LBL_VALUE_ERASED: 'Value erased',
  LBL_CASCADE_RLI_EDIT: 'Update Open Revenue Line Items',
};
