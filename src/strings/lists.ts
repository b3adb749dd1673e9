/** Lists of records, and what can be done with the records in them. */
export const lists = {
  LBL_MOBILE_NO_RECORDS: 'No records',
  LBL_MOBILE_NO_RECORDS_HINT: 'Pull down to look again.',
  ERR_MOBILE_LIST_NOT_LOADED: 'The records could not be loaded.',
  ERR_MOBILE_RECORD_NOT_LOADED: 'The record could not be loaded.',
  LBL_SHOW_MORE: 'Show more...',
  LBL_SELECT_RECORD: 'Select',

  LBL_MORE_BUTTON: 'More',
  LBL_NO_ACTIONS: 'No actions',
  LBL_FAVORITE: 'Favorite',
  LBL_UNFAVORITE: 'Unfavorite',
  LBL_CALL_BUTTON: 'Call',
  LBL_SMS_BUTTON: 'SMS',
  LBL_URL_BUTTON: 'Link',
  LBL_UNLINK_BUTTON: 'Unlink',
  LBL_DELETE_BUTTON: 'Delete',
  LBL_MOBILE_UNLINK_CONFIRM: 'Are you sure you want to unlink this record?',
  LBL_MOBILE_DELETE_CONFIRM: 'Are you sure you want to delete this record?',
  LBL_IS_ESCALATED: 'Escalated',
};
