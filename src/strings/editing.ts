/** Screens on which a record is created or changed. */
export const editing = {
  LBL_MOBILE_UNSAVED_TITLE: 'Leave without saving?',
  LBL_MOBILE_UNSAVED_TEXT: 'What you have changed here will be lost.',
  LBL_MOBILE_HALF_SAVED_TEXT: 'A part of your changes is saved already. The rest will be lost.',
  LBL_MOBILE_KEEP_EDITING: 'Keep editing',
  LBL_MOBILE_DISCARD: 'Discard',
  LBL_MOBILE_MERGE: 'Merge',
  // What stays in a field
  LBL_MOBILE_KEEP_THEIRS: 'From the server',
  LBL_MOBILE_KEEP_OWN: 'My entry',
  LBL_MOBILE_CHANGES_MERGED: 'Your changes are merged, but not saved yet.',
  LBL_MOBILE_EMAIL_SAVE_DRAFT_TITLE: 'Save this email as a draft?',
  LBL_MOBILE_EMAIL_SAVE_DRAFT_CANCEL: 'Discard email',
  LBL_MOBILE_EMAIL_SAVE_DRAFT_CONFIRM: 'Save as draft',
  LBL_MOBILE_EMAIL_SAVED_DRAFT: 'Email saved as draft.',
  LBL_MOBILE_EMAIL_SENDING: 'Sending',
  LBL_MOBILE_EMAIL_SENT: 'Sent',
  LBL_MOBILE_EMAIL_SENT_ELSEWHERE:
    'The email “{{{subject}}}” was sent elsewhere, without the changes that you made offline.',
  LBL_MOBILE_EMAIL_OPEN_RECIPIENT:
    '“{{{text}}}” is not an email address yet: choose from the results, or type the whole address.',
  LBL_MOBILE_EMAIL_SENT_BEFORE: 'This email has already gone to {{{people}}}, but not as it is here.',
  LBL_MOBILE_EMAIL_DISCARDED_SENT: 'The email that you have discarded had already gone to {{{people}}}.',
  LBL_MOBILE_EMAIL_DISCARDED_UNCLEAR:
    'The email that you have discarded may already have gone to {{{people}}}. Look for it in your emails when you are online.',
  LBL_MOBILE_EMAIL_CHANGED_ELSEWHERE:
    'This email was changed elsewhere: {{{fields}}}. Send it as it is now, to {{{people}}}?',
  LBL_MOBILE_EMAIL_FILE_REFUSED: 'The server does not take “{{{name}}}”. Remove it to send this email.',
  LBL_MOBILE_EMAIL_STILL_WAITS:
    'Changes that you made to this email offline are still on their way. Send it in a moment.',
  LBL_MOBILE_EMAIL_CHOOSE_SIGNATURE: 'Select Signature',
  LBL_MOBILE_EMAIL_CHOOSE_TEMPLATE: 'Select Email Template',
  LBL_MOBILE_EMAIL_CONFIRM_TEMPLATE:
    'The template will overwrite all contents in this email. Are you sure you want to use this template and overwrite content?',
  LBL_EMAIL_COMPOSE_ERR_NO_RECIPIENTS: 'Please enter recipient(s) for this email.',
  LBL_ERR_NO_OUTBOUND_ACCOUNTS_AVAILABLE:
    'No outbound email account found. Please contact your Korvel admin.',
  LBL_EMAIL_SEND: 'Send',
  LBL_ARCHIVE: 'Archive',
  LBL_EMAIL_SIGNATURE: 'Signature',
  LBL_EMAIL_TEMPLATE: 'Template',
  LBL_EMAIL_ATTACH: 'Attach',
  LBL_EMAIL_CC: 'CC',
  LBL_EMAIL_BCC: 'BCC',
  LBL_FROM: 'From',
  LBL_SHOW_LESS: 'Show less',
  LBL_IDM_USER_PROFILE_READONLY:
    'If you wish to change certain fields that are not editable, please contact Administrator to notify these changes.',
  ERR_MOBILE_VALIDATION: 'Record is invalid',
  LBL_RECORD_NOT_FOUND: 'Record not found.',
  ERR_PA_RECORD_INVALID:
    '{{{moduleName}}} record has one or more invalid values and cannot be saved. Do you want to edit the record in order to perform {{{actionLabel}}} action?',
  LBL_ZULO_LABEL_DUEDATE: 'Due date',
  LBL_RELATED_RECORD_NOT_FOUND: 'Related record not found.',
  WARN_MOBILE_LINK_LOST: '{{module}} "{{name}}" has since been deleted and could not be added.',
  WARN_MOBILE_LINKS_LOST: 'These records have since been deleted and could not be added:',
  WARN_MOBILE_LINK_REFUSED: '{{module}} "{{name}}" could not be added: you may not link it.',
  ERR_MOBILE_RECORD_NOT_STORED: 'This record is not on this device. It takes a connection to open it.',
  ERR_MOBILE_RECORD_INCOMPLETE:
    'This takes a connection, because only a part of the record is on this device.',
  ERR_MOBILE_RECORD_NOT_SENT: 'The server has failed to send the whole record. Please try again later.',
  LBL_DROPDOWN_VIEW_CHANGE_INFO: 'An edit you made to this record has changed this view.',
  LBL_LOCKED_FIELD_RECORD_VIEW_WARNING:
    'This record is participating in a process and may contain some locked fields.',
  LBL_DUPLICATES_FOUND: 'Possible duplicates: {{{duplicateCount}}}',
  LBL_IGNORE_DUPLICATE_AND_SAVE: 'Ignore and save',
  LBL_MOBILE_PROCESSING_IMAGE: 'Preparing picture...',
  LBL_MOBILE_PROCESSING_FILE: 'Preparing file...',
  LBL_FILE_UPLOAD_ONE: 'Saving file...',
  LBL_FILE_UPLOAD_MANY: 'Saving file {{{index}}} of {{{total}}}...',
  LBL_EDITOR_BOLD: 'Bold',
  LBL_EDITOR_ITALIC: 'Italic',
  LBL_EDITOR_UNDERLINE: 'Underline',
  LBL_EDITOR_BULLETS: 'Bulleted list',
  LBL_EDITOR_NUMBERS: 'Numbered list',
  LBL_EDITOR_UNDO: 'Undo',
  LBL_EDITOR_REDO: 'Redo',
};
