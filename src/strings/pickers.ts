/** Choosing records, and the fields that hold the chosen ones. */
export const pickers = {
  LBL_DONE_BUTTON_LABEL: 'Done',
  LBL_MOBILE_CLOSE: 'Close',
  LBL_CHOOSE_ITEMS: 'Choose',
  LBL_CLEAR: 'Clear',
  LBL_MOBILE_ADD: 'Add',
  LBL_MOBILE_SELECT_TEAMS: 'Select Teams',
  LBL_MOBILE_PRIMARY_TEAM: 'Primary team',
  LBL_MOBILE_TEAM_RIGHTS: 'Rights by team',
  LBL_OVERWRITE_PROCESS_CLAIM_QUESTION:
    'The selected {{entityName}} has related values: {{localizedFieldNames}}. ' +
    'Cancel to keep existing values. Confirm to overwrite with new values.',
  LBL_TAG_ADD: 'Add tag',
  LBL_TAG_ENTER_TAG_NAME: 'Type a tag',
  LBL_TAG_NEW_TAG: '(new)',
  ERROR_TAG_NAME_INVALID: 'A tag must not contain: {{forbiddenChars}}',
};
