/** Working without a connection, and the records kept on the device. */
export const offline = {
  LBL_OFFLINE_MENU_SETTINGS: 'Offline',
  LBL_OFFLINE_DEBUG_SETTINGS: 'Offline Debug Settings',
  LBL_BULK_LOAD_OFFLINE_RECORDS: 'Offline Records',
  LBL_TX_LOG: 'Transaction Log',
  LBL_TX_LOG_DETAIL: 'Transaction',
  LBL_OFFLINE_SERVER_FETCH: 'Fetching from server...',
  LBL_OPERATION_NOT_AVAILABLE_OFFLINE: 'This action is only available when device is online',
  LBL_OFFLINE_DISABLED: 'Offline mode is switched off.',
  LBL_OFFLINE_ENCRYPTION_IN_PROGRESS: 'Encrypting the records on this device...',
  LBL_OFFLINE_ENCRYPTION_SUCCESS: 'The records on this device are encrypted.',
  ERR_OFFLINE_OUT_OF_SPACE: 'This device has no space left for more records.',
  ERR_OFFLINE_CLEAN_UP_CONFIRMATION: 'Older records will be removed from this device to make room.',
};
