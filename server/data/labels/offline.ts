/** Working without a connection. */
export const offlineLabels = {
  LBL_OFFLINE_MENU_SETTINGS: 'Offline',
  LBL_OFFLINE_DEBUG_SETTINGS: 'Offline für Entwickler',
  LBL_BULK_LOAD_OFFLINE_RECORDS: 'Datensätze auf diesem Gerät',
  LBL_TX_LOG: 'Wartende Änderungen',
  LBL_TX_LOG_DETAIL: 'Änderung',

  LBL_ALWAYS_OFFLINE_MODE: 'Immer offline arbeiten',
  LBL_OFFLINE_STATUS_ONLINE: 'Verbunden',
  LBL_OFFLINE_STATUS_BAD_NETWORK: 'Der Server ist nicht erreichbar',
  LBL_OFFLINE_STATUS_CLOSED: 'Der Server lehnt zurzeit alle Anfragen ab',
  LBL_OFFLINE_STATUS_CONNECTING: 'Wird verbunden ...',
  LBL_OFFLINE_STATUS_OFFLINE: 'Keine Verbindung.',
  LBL_OFFLINE_STATUS_NO_PENDING_TX: 'Es warten keine Änderungen',
  LBL_OFFLINE_STATUS_PENDING_TX: 'Änderungen warten darauf, gesendet zu werden',
  LBL_OFFLINE_STATUS_SYNC_FAILED: 'Manche Änderungen ließen sich nicht senden',
  LBL_OFFLINE_LAST_SYNC_TS: 'Zuletzt abgeglichen: {{ts}}',
  LBL_OFFLINE_SYNCING: 'Wird abgeglichen',
  LBL_OFFLINE_DATA_ENCRYPTION_ENABLED: 'Die Datensätze auf diesem Gerät sind verschlüsselt.',

  LBL_BULK_LOAD_PREFETCH_MESSAGE:
    'Laden Sie Ihre Datensätze auf dieses Gerät, und arbeiten Sie überall damit, mit oder ohne Verbindung.',
  LBL_BULK_LOAD_NOT_RIGHT_NOW: 'Jetzt nicht',
  LBL_BULK_LOAD_USE_CELLULAR: 'Mobile Daten nutzen',
  LBL_BULK_LOAD_CONNECTION_USE_MESSAGE: 'Sonst wird nur über WLAN geladen.',
  LBL_BULK_LOAD_BTN_DOWNLOAD: 'Laden',
  LBL_BULK_LOAD_BTN_PAUSE: 'Anhalten',
  LBL_BULK_LOAD_BTN_RESUME: 'Weiter',
  LBL_BULK_LOAD_DOWNLOAD_SETTINGS: 'Laden',
  LBL_BULK_LOAD_STATUS_DOWNLOADING: '{{module}} werden geladen ({{count}})',
  LBL_BULK_LOAD_STATUS_IDLE: 'Es wird nichts geladen',
  LBL_BULK_LOAD_STATUS_WAITING_FOR_CONNECTION: 'Wartet auf eine Verbindung',
  LBL_BULK_LOAD_STATUS_WAITING_FOR_WIFI: 'Wartet auf WLAN',
  LBL_BULK_LOAD_STATUS_PAUSED: 'Angehalten',
  LBL_BULK_LOAD_STATUS_STOPPING: 'Wird angehalten ...',
  LBL_BULK_LOAD_PAUSED_MESSAGE: 'Ihre Datensätze werden weiter geladen, wenn Sie die App öffnen.',
  LBL_BULK_LOAD_COMPLETED_MESSAGE: 'Ihre neuesten Datensätze sind auf diesem Gerät.',
  LBL_BULK_LOAD_ERROR_CONFIRM: 'Manche Datensätze ließen sich nicht laden. Noch einmal versuchen?',
  LBL_OFFLINE_LAST_DOWNLOAD: 'Zuletzt geladen',
  LBL_OFFLINE_TOTAL_RECORDS: 'Datensätze auf diesem Gerät',
  ERR_OFFLINE_NOT_COUNTED: 'Die Datensätze wurden nicht gezählt',

  LBL_TX_LOG_ERROR_COUNT: 'Fehlversuche',
  LBL_TX_LOG_ERROR_DESCRIPTION: 'Fehler',
  LBL_TX_LOG_SUMMARY: 'Änderung',
  LBL_TX_LOG_ACTION: 'Aktion',
  LBL_TX_LOG_MODULE: 'Modul',
  LBL_TX_LOG_LINK: 'Verknüpfung',
  LBL_ACTION_CREATE: 'NEU',
  LBL_ACTION_UPDATE: 'GEÄNDERT',
  LBL_ACTION_DELETE: 'GELÖSCHT',
  LBL_ACTION_LINK: 'VERKNÜPFT',
  LBL_ACTION_UNLINK: 'GETRENNT',
  LBL_ACTION_FAVORITE: 'FAVORIT',
  LBL_ACTION_FOLLOW: 'GEFOLGT',
  LBL_ACTION_CREATE_EXPLANATION: '{{module}} „{{name}}“ angelegt',
  LBL_ACTION_CREATE_RELATED_EXPLANATION:
    '{{module}} „{{name}}“ zu {{relatedModule}} „{{relatedName}}“ angelegt',
  LBL_ACTION_UPDATE_EXPLANATION: '{{module}} „{{name}}“ geändert',
  LBL_ACTION_DELETE_EXPLANATION: '{{module}} „{{name}}“ gelöscht',
  LBL_ACTION_LINK_EXPLANATION: '{{module}} „{{name}}“ mit {{relatedModule}} „{{relatedName}}“ verknüpft',
  LBL_ACTION_UNLINK_EXPLANATION: '{{module}} „{{name}}“ von {{relatedModule}} „{{relatedName}}“ getrennt',
  LBL_ACTION_FAVORITE_EXPLANATION: '{{module}} „{{name}}“ ist jetzt Favorit',
  LBL_ACTION_UNFAVORITE_EXPLANATION: '{{module}} „{{name}}“ ist kein Favorit mehr',
  LBL_ACTION_FOLLOW_EXPLANATION: 'Sie folgen {{module}} „{{name}}“',
  LBL_ACTION_UNFOLLOW_EXPLANATION: 'Sie folgen {{module}} „{{name}}“ nicht mehr',
  LBL_RECORD_DELETED: '(gelöscht)',
  LBL_RECORD_NOT_STORED: '(nicht auf diesem Gerät)',
  LBL_RECORD_UNNAMED: '(ohne Namen)',
  ERR_OFFLINE_SYNC_CONFLICT: 'Der Datensatz wurde auf dem Server inzwischen geändert',
  ERR_OFFLINE_SYNC_GONE: 'Der Datensatz, zu dem dies gehört, wurde gelöscht.',
  ERR_OFFLINE_SYNC_NO_PLACE:
    'Der Server kann das nicht mehr speichern. Wenn Sie es noch brauchen, kopieren Sie es von hier.',
  ERR_OFFLINE_SYNC_UNANSWERED: 'Der Server antwortet auf diese Änderung nicht. Sie wird erneut gesendet.',
  ERR_OFFLINE_FILE_UNREADABLE:
    'Die Datei lässt sich auf diesem Gerät gerade nicht lesen. Sie wird später gesendet.',
  ERR_OFFLINE_FILE_UNANSWERED:
    'Der Server hat die Datei nicht bestätigt. Sie wird später noch einmal gesendet, sofort bei WLAN oder wenn Sie diese Änderung öffnen.',
  LBL_OFFLINE_WAITS_FOR: 'Wartet auf: {{{change}}}',
  WARN_OFFLINE_RECORD_LOST:
    '{{module}} „{{name}}“ wurde inzwischen gelöscht. Ihre Änderungen daran ließen sich nicht speichern.',
  WARN_OFFLINE_RECORDS_LOST:
    'Diese Datensätze wurden inzwischen gelöscht. Ihre Änderungen daran ließen sich nicht speichern:',
  ERR_MOBILE_METADATA_CHANGED: 'Der Server wurde anders eingerichtet.',
  LBL_ROLLBACK_BUTTON: 'Zurücknehmen',
  LBL_OFFLINE_ROLLBACK_PROMPT: 'Soll diese Änderung zurückgenommen werden?',
  LBL_OFFLINE_ROLLBACK_SUCCESS: 'Die Änderung ist zurückgenommen.',
  LBL_OFFLINE_ROLLBACK_FAILED: 'Die Änderung ließ sich nicht zurücknehmen.',
  ERR_OFFLINE_ROLLBACK_UNCLEAR:
    'Vielleicht hat der Server diese Änderung schon. Zum Zurücknehmen brauchen Sie eine Verbindung.',
  LBL_OFFLINE_TRANSACTION_DELETED: 'Die Änderung ist gelöscht.',
  LBL_OFFLINE_TRANSACTION_DELETE_ERROR: 'Die Änderung ließ sich nicht löschen.',
  LBL_OFFLINE_DELETE_NEW_PROMPT: 'Diesen Datensatz gibt es nur auf diesem Gerät. Soll er gelöscht werden?',
  LBL_OFFLINE_SHOW_RECORD: 'Datensatz zeigen',
  LBL_OFFLINE_SEND_AGAIN: 'Noch einmal senden',
  LBL_OFFLINE_TRANSACTION_SYNCED:
    'Diese Änderung ist schon gesendet und lässt sich hier nicht mehr zurücknehmen.',
  LBL_MOBILE_CHANGES_WAIT:
    'Ihre neuesten Änderungen an „{{{name}}}“ sind noch bei den wartenden Änderungen auf diesem Gerät. Versuchen Sie es noch einmal, wenn sie gesendet sind.',
  LBL_MOBILE_DOCUMENT_FILE_WAITS:
    'Die neueste Datei von „{{{name}}}“ ist noch bei den wartenden Änderungen auf diesem Gerät. Versuchen Sie es noch einmal, wenn sie gesendet ist.',
  LBL_OFFLINE_SYNC_IN_PROGRESS: 'Ihre Änderungen werden gerade gesendet. Bitte gleich noch einmal versuchen.',

  LBL_OFFLINE_DB_CLEANING_IN_PROGRESS: 'Ältere Datensätze werden von diesem Gerät entfernt ...',
  LBL_OFFLINE_DB_CLEANING_COMPLETED: 'Ältere Datensätze sind von diesem Gerät entfernt.',
  ERR_OFFLINE_DB_CLEANING_ERROR: 'Ältere Datensätze ließen sich nicht von diesem Gerät entfernen.',
  ERR_OFFLINE_OUT_OF_SPACE: 'Auf diesem Gerät ist kein Platz für weitere Datensätze. Bitte Platz schaffen.',
  ERR_OFFLINE_FILE_NOT_STORED:
    'Die Datei ließ sich auf diesem Gerät nicht speichern. Bitte Platz schaffen und noch einmal versuchen.',
  ERR_OFFLINE_CLEAN_UP_CONFIRMATION:
    'Um Platz zu schaffen, werden ältere Datensätze vom Gerät entfernt. Auf dem Server bleiben sie.',

  WARN_MOBILE_INTERNET_UNAVAILABLE_AND_UNSYNCED_TRANSACTIONS:
    'Ihre Änderungen sind auf diesem Gerät gespeichert. Sie werden gesendet, wenn die App wieder online ist.',
  WARN_OFFLINE_CHANGES_SOON_SENT:
    'Ihre Änderungen sind auf diesem Gerät gespeichert und werden gleich gesendet.',
  WARN_OFFLINE_CHANGES_HELD:
    'Ihre Änderungen werden gesendet, sobald sich die App den neuen Stand vom Server geholt hat.',
  WARN_OFFLINE_SERVER_CLOSED:
    'Der Server lehnt zurzeit alle Anfragen ab. Ihre Änderungen sind auf diesem Gerät gespeichert und werden gesendet, sobald er sie wieder annimmt.',
  ERR_MOBILE_INTERNET_UNAVAILABLE_AND_TRANSACTION_ERRORS:
    'Manche Ihrer Änderungen ließen sich nicht auf dem Server speichern.',
  LBL_OFFLINE_SHOW_CHANGES: 'Änderungen zeigen',
  LBL_OFFLINE_UNSENT_CHANGE_SIGN_OUT:
    '1 Änderung ist nicht gesendet. Melden Sie sich wieder an, um sie zu senden. Wer sich hier sonst anmeldet, kann sie löschen.',
  LBL_OFFLINE_UNSENT_CHANGES_SIGN_OUT:
    '{{count}} Änderungen sind nicht gesendet. Melden Sie sich wieder an, um sie zu senden. Wer sich hier sonst anmeldet, kann sie löschen.',
  LBL_OFFLINE_STAY: 'Bleiben',
  LBL_OFFLINE_SIGN_OUT: 'Abmelden',
  LBL_OFFLINE_SERVER_MOVED:
    'Ihre Änderungen für {{{former}}} sind nicht gesendet. Ist {{{present}}} derselbe Server mit neuer Adresse? Dann nehmen Sie sie mit.',
  LBL_OFFLINE_LEAVE_BEHIND: 'Nicht mitnehmen',
  LBL_OFFLINE_TAKE_ALONG: 'Mitnehmen',
  LBL_OFFLINE_FOREIGN_CHANGES:
    'Auf diesem Gerät warten Änderungen eines anderen Benutzers oder für einen anderen Server darauf, gesendet zu werden. Sie gehen verloren, wenn Sie sich anmelden.',
  LBL_OFFLINE_SIGN_IN: 'Anmelden',
  LBL_OFFLINE_DAMAGED:
    'Die Datensätze auf diesem Gerät sind beschädigt und nicht lesbar. Wenn Sie neu beginnen, kommen sie wieder vom Server. Änderungen, die nicht gesendet sind, gehen verloren.',
  LBL_OFFLINE_START_OVER: 'Neu beginnen',
  LBL_ALWAYS_OFFLINE_MODE_ENABLED_PROMPT:
    'Sie arbeiten offline, und Ihre Änderungen bleiben auf diesem Gerät. Wieder verbinden?',
  LBL_STAY_OFFLINE: 'Offline bleiben',
  LBL_RECONNECT: 'Verbinden',
  LBL_ERROR_FILE_UPLOAD: 'Die Datei „{{fileName}}“ in „{{fieldLabel}}“ wurde nicht gespeichert. {{reason}}',
  LBL_ERROR_EDIT_FAILED_UPLOAD: 'Datei noch einmal wählen',
  ERR_OFFLINE_FILE_GONE: 'Sie ist nicht mehr auf diesem Gerät.',
  LBL_OFFLINE_DISABLED: 'Der Offline-Modus ist ausgeschaltet.',
  LBL_OFFLINE_ENCRYPTION_IN_PROGRESS: 'Die Datensätze auf diesem Gerät werden verschlüsselt ...',
  LBL_OFFLINE_ENCRYPTION_SUCCESS: 'Die Datensätze auf diesem Gerät sind verschlüsselt.',
  ERR_OFFLINE: 'Die Datensätze auf diesem Gerät ließen sich nicht nutzen.',
  ERR_OFFLINE_SYNC_ERROR: 'Ihre Änderungen ließen sich nicht mit dem Server abgleichen.',
  ERR_OFFLINE_STORAGE_UNAVAILABLE: 'Die Datensätze auf diesem Gerät lassen sich nicht öffnen.',
  ERR_OFFLINE_ENCRYPTION_FAILED: 'Die Datensätze auf diesem Gerät ließen sich nicht verschlüsseln.',
};
