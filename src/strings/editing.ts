/** Screens on which a record is created or changed. */
export const editing = {
  LBL_MOBILE_UNSAVED_TITLE: 'Leave without saving?',
  LBL_MOBILE_UNSAVED_TEXT: 'What you have changed here will be lost.',
  LBL_MOBILE_KEEP_EDITING: 'Keep editing',
  LBL_MOBILE_DISCARD: 'Discard',
  LBL_MOBILE_MERGE: 'Merge',
  LBL_MOBILE_CHANGES_MERGED: 'Your changes are merged, but not saved yet.',
  LBL_MOBILE_EMAIL_SAVE_DRAFT_TITLE: 'Save this email as a draft?',
  LBL_MOBILE_EMAIL_SAVE_DRAFT_CANCEL: "Don't save",
  LBL_MOBILE_EMAIL_SAVE_DRAFT_CONFIRM: 'Save draft',
  ERR_MOBILE_VALIDATION: 'Record is invalid',
  LBL_RECORD_NOT_FOUND: 'Record not found.',
  LBL_RELATED_RECORD_NOT_FOUND: 'Related record not found.',
  LBL_OFFLINE_MERGE_DATA_CONFIRM:
    'Someone has edited the same record on the server. Confirm to auto-merge your changes or reject to discard them.',
  LBL_DROPDOWN_VIEW_CHANGE_INFO: 'An edit you made to this record has changed this view.',
  LBL_LOCKED_FIELD_RECORD_VIEW_WARNING:
    'This record is participating in a process and may contain some locked fields.',
  LBL_DUPLICATES_FOUND: '{{{duplicateCount}}} duplicate records found.',
  LBL_IGNORE_DUPLICATE_AND_SAVE: 'Ignore and save',
  LBL_MOBILE_PROCESSING_IMAGE: 'Preparing picture...',
  LBL_MOBILE_PROCESSING_FILE: 'Preparing file...',
  LBL_FILE_UPLOAD_ONE: 'Saving file...',
  LBL_FILE_UPLOAD_MANY: 'Saving file {{{index}}} of {{{total}}}...',
};
