/** Working without a connection, and the records kept on the device. */
export const offline = {
  LBL_OFFLINE_MENU_SETTINGS: 'Offline',
  LBL_OFFLINE_DEBUG_SETTINGS: 'Offline Debug Settings',
  LBL_BULK_LOAD_OFFLINE_RECORDS: 'Offline Records',
  LBL_TX_LOG: 'Waiting changes',
  LBL_TX_LOG_DETAIL: 'Change',

  // How the records on the device are doing
  LBL_ALWAYS_OFFLINE_MODE: 'Always work offline',
  LBL_OFFLINE_STATUS_ONLINE: 'Connected',
  LBL_OFFLINE_STATUS_BAD_NETWORK: 'The server cannot be reached',
  LBL_OFFLINE_STATUS_CLOSED: 'The server refuses all requests at the moment',
  LBL_OFFLINE_STATUS_CONNECTING: 'Connecting...',
  LBL_OFFLINE_STATUS_OFFLINE: 'Device is offline.',
  LBL_OFFLINE_STATUS_NO_PENDING_TX: 'No changes are waiting',
  LBL_OFFLINE_STATUS_PENDING_TX: 'Changes are waiting to be sent',
  LBL_OFFLINE_STATUS_SYNC_FAILED: 'Some changes could not be sent',
  LBL_OFFLINE_LAST_SYNC_TS: 'Last synchronized {{ts}}',
  LBL_OFFLINE_SYNCING: 'Synchronizing',
  LBL_OFFLINE_DATA_ENCRYPTION_ENABLED: 'The records on this device are encrypted.',

  // The download of records
  LBL_BULK_LOAD_PREFETCH_MESSAGE:
    'Download your records to this device, and work with them wherever you are, with or without a connection.',
  LBL_BULK_LOAD_NOT_RIGHT_NOW: 'Not now',
  LBL_BULK_LOAD_USE_CELLULAR: 'Use mobile data',
  LBL_BULK_LOAD_CONNECTION_USE_MESSAGE: 'Otherwise records are downloaded over Wi-Fi only.',
  LBL_BULK_LOAD_BTN_DOWNLOAD: 'Download',
  LBL_BULK_LOAD_BTN_PAUSE: 'Pause',
  LBL_BULK_LOAD_BTN_RESUME: 'Resume',
  LBL_BULK_LOAD_DOWNLOAD_SETTINGS: 'Download',
  LBL_BULK_LOAD_STATUS_DOWNLOADING: 'Downloading {{module}} ({{count}})',
  LBL_BULK_LOAD_STATUS_IDLE: 'No download is running',
  LBL_BULK_LOAD_STATUS_WAITING_FOR_CONNECTION: 'Waiting for a connection',
  LBL_BULK_LOAD_STATUS_WAITING_FOR_WIFI: 'Waiting for Wi-Fi',
  LBL_BULK_LOAD_STATUS_PAUSED: 'Paused',
  LBL_BULK_LOAD_STATUS_STOPPING: 'Stopping...',
  LBL_BULK_LOAD_PAUSED_MESSAGE: 'The download of your records is paused. Open the app to go on.',
  LBL_BULK_LOAD_COMPLETED_MESSAGE: 'Your latest records are on this device.',
  LBL_BULK_LOAD_ERROR_CONFIRM: 'Some records could not be downloaded. Do you want to try again?',
  LBL_OFFLINE_LAST_DOWNLOAD: 'Last download',
  LBL_OFFLINE_TOTAL_RECORDS: 'Records on this device',
  ERR_OFFLINE_NOT_COUNTED: 'The records were not counted',

  // Changes that wait to be sent
  LBL_TX_LOG_ERROR_COUNT: 'Error count',
  LBL_TX_LOG_ERROR_DESCRIPTION: 'Error Description',
  LBL_TX_LOG_SUMMARY: 'Summary',
  LBL_TX_LOG_ACTION: 'Action',
  LBL_TX_LOG_MODULE: 'Module',
  LBL_TX_LOG_LINK: 'Link',
  LBL_ACTION_CREATE: 'CREATE',
  LBL_ACTION_UPDATE: 'UPDATE',
  LBL_ACTION_DELETE: 'DELETE',
  LBL_ACTION_LINK: 'LINK',
  LBL_ACTION_UNLINK: 'UNLINK',
  LBL_ACTION_FAVORITE: 'FAVORITE',
  LBL_ACTION_FOLLOW: 'FOLLOW',
  LBL_ACTION_CREATE_EXPLANATION: 'Created {{module}} "{{name}}"',
  LBL_ACTION_CREATE_RELATED_EXPLANATION:
    'Created {{module}} "{{name}}" related to {{relatedModule}} "{{relatedName}}"',
  LBL_ACTION_UPDATE_EXPLANATION: 'Updated {{module}} "{{name}}"',
  LBL_ACTION_DELETE_EXPLANATION: 'Deleted {{module}} "{{name}}"',
  LBL_ACTION_LINK_EXPLANATION: 'Linked {{module}} "{{name}}" to {{relatedModule}} "{{relatedName}}"',
  LBL_ACTION_UNLINK_EXPLANATION: 'Unlinked {{module}} "{{name}}" from {{relatedModule}} "{{relatedName}}"',
  LBL_ACTION_FAVORITE_EXPLANATION: 'Favorited {{module}} "{{name}}"',
  LBL_ACTION_UNFAVORITE_EXPLANATION: 'Unfavorited {{module}} "{{name}}"',
  LBL_ACTION_FOLLOW_EXPLANATION: 'Followed {{module}} "{{name}}"',
  LBL_ACTION_UNFOLLOW_EXPLANATION: 'Unfollowed {{module}} "{{name}}"',
  LBL_RECORD_DELETED: '(Record deleted)',
  LBL_RECORD_NOT_STORED: '(not on this device)',
  /** In a sentence, in place of a name. */
  LBL_RECORD_UNNAMED: '(no name)',
  ERR_OFFLINE_SYNC_CONFLICT: 'Synchronization conflict',
  ERR_OFFLINE_SYNC_GONE: 'The record that this belongs to has been deleted.',
  ERR_OFFLINE_SYNC_NO_PLACE: 'The server can no longer store this. If you still need it, copy it from here.',
  ERR_OFFLINE_SYNC_UNANSWERED: 'The server does not answer this change. It will be sent again.',
  ERR_OFFLINE_FILE_UNREADABLE: 'The file cannot be read on this device right now. It will be sent later.',
  ERR_OFFLINE_FILE_UNANSWERED:
    'The server has not confirmed the file. It will be sent again later, or at once on Wi-Fi or when you open this change.',
  LBL_OFFLINE_WAITS_FOR: 'Waits for: {{{change}}}',
  WARN_OFFLINE_RECORD_LOST:
    '{{module}} "{{name}}" has since been deleted. Your changes to it could not be saved.',
  WARN_OFFLINE_RECORDS_LOST:
    'These records have since been deleted. Your changes to them could not be saved:',
  ERR_MOBILE_METADATA_CHANGED: 'Server configuration has changed.',
  LBL_ROLLBACK_BUTTON: 'Undo',
  LBL_OFFLINE_ROLLBACK_PROMPT: 'Do you want to undo this change?',
  LBL_OFFLINE_ROLLBACK_SUCCESS: 'The change has been undone.',
  LBL_OFFLINE_ROLLBACK_FAILED: 'The change could not be undone.',
  ERR_OFFLINE_ROLLBACK_UNCLEAR: 'The server may have this change already. You need a connection to undo it.',
  LBL_OFFLINE_TRANSACTION_DELETED: 'The change has been deleted.',
  LBL_OFFLINE_TRANSACTION_DELETE_ERROR: 'The change could not be deleted.',
  LBL_OFFLINE_DELETE_NEW_PROMPT: 'This record is only on this device. Do you want to delete it?',
  LBL_OFFLINE_SHOW_RECORD: 'Show record',
  LBL_OFFLINE_SEND_AGAIN: 'Send again',
  LBL_OFFLINE_TRANSACTION_SYNCED: "This change has already been sent and can't be undone here.",
  LBL_MOBILE_CHANGES_WAIT:
    'Your latest changes to “{{{name}}}” are still among the waiting changes on this device. Try again when they have been sent.',
  LBL_MOBILE_DOCUMENT_FILE_WAITS:
    'The latest file of “{{{name}}}” is still among the waiting changes on this device. Try again when it has been sent.',
  LBL_OFFLINE_SYNC_IN_PROGRESS: 'Your changes are being sent. Please try again in a moment.',

  WARN_MOBILE_INTERNET_UNAVAILABLE_AND_UNSYNCED_TRANSACTIONS:
    'Your changes are saved on this device. They are sent when the app is online again.',
  WARN_OFFLINE_CHANGES_SOON_SENT: 'Your changes are saved on this device, and are about to be sent.',
  WARN_OFFLINE_CHANGES_HELD:
    'Your changes are sent when the app has synced its configuration with the server.',
  WARN_OFFLINE_SERVER_CLOSED:
    'The server refuses all requests at the moment. Your changes are saved on this device, and are sent when it accepts them again.',
  ERR_MOBILE_INTERNET_UNAVAILABLE_AND_TRANSACTION_ERRORS:
    'Some of your changes could not be saved on the server.',
  LBL_OFFLINE_SHOW_CHANGES: 'Show changes',

  // Changes that could not be sent when a user leaves
  LBL_OFFLINE_UNSENT_CHANGE_SIGN_OUT:
    '1 change has not been sent. Log in again to send it. Somebody else who logs in here can delete it.',
  LBL_OFFLINE_UNSENT_CHANGES_SIGN_OUT:
    '{{count}} changes have not been sent. Log in again to send them. Somebody else who logs in here can delete them.',
  LBL_OFFLINE_STAY: 'Stay',
  LBL_OFFLINE_SIGN_OUT: 'Log out',
  LBL_OFFLINE_SERVER_MOVED:
    'Your changes for {{{former}}} have not been sent. Is {{{present}}} the same server with a new address? Then take them along.',
  LBL_OFFLINE_LEAVE_BEHIND: "Don't take along",
  LBL_OFFLINE_TAKE_ALONG: 'Take along',
  LBL_OFFLINE_FOREIGN_CHANGES:
    'Changes of another user or for another server wait on this device to be sent. They are lost when you log in.',
  LBL_OFFLINE_SIGN_IN: 'Log in',
  LBL_OFFLINE_DAMAGED:
    'The records on this device are damaged and cannot be read. If you start over, they come from the server again. Changes that have not been sent are lost.',
  LBL_OFFLINE_START_OVER: 'Start over',

  LBL_ALWAYS_OFFLINE_MODE_ENABLED_PROMPT:
    'You work offline, and your changes stay on this device. Do you want to reconnect?',
  LBL_STAY_OFFLINE: 'Stay offline',
  LBL_RECONNECT: 'Reconnect',
  LBL_ERROR_FILE_UPLOAD: 'The file "{{fileName}}" in "{{fieldLabel}}" was not saved. {{reason}}',
  LBL_ERROR_EDIT_FAILED_UPLOAD: 'Choose the file again',
  ERR_OFFLINE_FILE_GONE: 'It is no longer on this device.',

  LBL_OFFLINE_SERVER_FETCH: 'Fetching from server...',
  LBL_OPERATION_NOT_AVAILABLE_OFFLINE: 'This action is only available when device is online',
  LBL_OFFLINE_DISABLED: 'Offline mode is switched off.',
  LBL_OFFLINE_ENCRYPTION_IN_PROGRESS: 'Encrypting the records on this device...',
  LBL_OFFLINE_ENCRYPTION_SUCCESS: 'The records on this device are encrypted.',
  ERR_OFFLINE: 'The records on this device could not be used.',
  ERR_OFFLINE_SYNC_ERROR: 'Your changes could not be exchanged with the server.',
  ERR_OFFLINE_STORAGE_UNAVAILABLE: 'The records on this device cannot be opened.',
  ERR_OFFLINE_ENCRYPTION_FAILED: 'The records on this device could not be encrypted.',
  LBL_OFFLINE_DB_CLEANING_IN_PROGRESS: 'Removing older records from this device...',
  LBL_OFFLINE_DB_CLEANING_COMPLETED: 'Older records were removed from this device.',
  ERR_OFFLINE_DB_CLEANING_ERROR: 'Older records could not be removed from this device.',
  ERR_OFFLINE_OUT_OF_SPACE: 'This device has no space left for more records. Free up some space.',
  ERR_OFFLINE_FILE_NOT_STORED:
    'The file could not be stored on this device. Free up some space and try again.',
  ERR_OFFLINE_CLEAN_UP_CONFIRMATION:
    'Older records will be removed from this device to make room. They stay on the server.',
};
