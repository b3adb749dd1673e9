/** What can be done with records, and what the app asks before it does it. {0} takes a module's name. */
export const actions = {
  LBL_DUPLICATE_BUTTON_LABEL: 'Copy',
  LBL_ASSOC_EXISTING: 'Link existing {0}',
  LBL_ASSOC_RELATED_RECORD: 'Link a record',
  LBL_CREATE_RELATED_RECORD: 'Create a related record',
  LBL_CHOOSE_LINK: 'Choose a kind',
  LBL_CLOSE_AND_SAVE_BUTTON: 'Close {{moduleSingular}} and save',
  LBL_EMAIL_BUTTON: 'Email',
  LBL_FILE_BUTTON: 'File',
  LBL_LOADING_FILES: 'Still loading document list. Please try again later',
  ERR_NO_DOCS: 'There are no documents.',
  LBL_MOBILE_EMAIL_COMPOSE: 'Compose Email',
  LBL_MOBILE_CHOOSE_RECIPIENT: 'Choose a recipient',
  LBL_MOBILE_DELETE_ALL_OCCURRENCES: 'Delete All Recurrences',
  LBL_MOBILE_SWITCH_DOC_LIST: 'Switch between merges and templates',
  LBL_MOBILE_LOG_CALL_CONFIRM: 'Keep a record of this call?',
};
