import { texts } from '../../modules/texts.ts';

/** What can be done with a record, and what the app says while and after it is done. */
export const records = {
  LBL_DETAILS: texts('Details'),
  LBL_DETAIL_RELATED: texts('Related', 'Zugehörig'),
  LBL_DASHBOARDS: texts('Dashboards'),
  LBL_ACTIVITY_STREAM: texts('Activity Stream', 'Aktivitäten'),

  LBL_EDITOR_BOLD: texts('Bold', 'Fett'),
  LBL_EDITOR_ITALIC: texts('Italic', 'Kursiv'),
  LBL_EDITOR_UNDERLINE: texts('Underline', 'Unterstrichen'),
  LBL_EDITOR_BULLETS: texts('Bulleted list', 'Aufzählung'),
  LBL_EDITOR_NUMBERS: texts('Numbered list', 'Nummerierte Liste'),
  LBL_EDITOR_UNDO: texts('Undo', 'Rückgängig'),
  LBL_EDITOR_REDO: texts('Redo', 'Wiederholen'),

  LBL_VIEW_BUTTON: texts('View', 'Ansehen'),
  LBL_EDIT_BUTTON: texts('Edit', 'Bearbeiten'),
  LBL_DELETE_BUTTON: texts('Delete', 'Löschen'),
  LBL_DELETE: texts('Delete', 'Löschen'),
  LBL_UNLINK_BUTTON: texts('Unlink', 'Verknüpfung lösen'),
  LBL_DUPLICATE_BUTTON_LABEL: texts('Copy', 'Kopieren'),
  LBL_FAVORITE: texts('Favorite', 'Favorit'),
  LBL_UNFAVORITE: texts('Unfavorite', 'Kein Favorit'),
  LBL_CALL_BUTTON: texts('Call', 'Anrufen'),
  LBL_SMS_BUTTON: texts('Message', 'Nachricht'),
  LBL_EMAIL_BUTTON: texts('Email', 'E-Mail'),
  LBL_URL_BUTTON: texts('Website', 'Webseite'),
  LBL_MAP_BUTTON: texts('Map', 'Karte'),
  LBL_FILE_BUTTON: texts('File', 'Datei'),
  LBL_RECORD_SHARE_BUTTON: texts('Share', 'Teilen'),
  LBL_CLOSE_BUTTON_TITLE: texts('Complete', 'Erledigen'),
  LBL_CLOSE_AND_SAVE_BUTTON: texts('Complete and save', 'Erledigen und speichern'),
  LBL_ESCALATE_BUTTON_LABEL: texts('Escalate', 'Eskalieren'),
  LBL_MERGE_TEMPLATE_BUTTON_LABEL: texts('Fill in a template', 'Vorlage ausfüllen'),
  LBL_MERGE_TEMPLATE_PDF_BUTTON_LABEL: texts('Fill in a template as PDF', 'Vorlage als PDF ausfüllen'),
  LBL_DOC_MERGES_SELECT_TEMPLATE: texts('Select Template', 'Vorlage wählen'),
  LBL_CONVERT: texts('Convert', 'Umwandeln'),
  LBL_MOBILE_PDF_DOWNLOAD: texts('Download {{{pdfTemplateName}}} PDF', 'PDF laden: {{{pdfTemplateName}}}'),
  LBL_MOBILE_PDF_EMAIL: texts('Email {{{pdfTemplateName}}} PDF', 'PDF mailen: {{{pdfTemplateName}}}'),

  ERR_NO_VIEW_ACCESS_ACTION: texts('You may not do this.', 'Das dürfen Sie nicht.'),
  LBL_ACTIONBUTTON_NOT_SUPPORTED_ACTION: texts(
    'This phone app can’t do that. Open the record in the browser?',
    'Das kann die App nicht. Den Datensatz im Browser öffnen?',
  ),
  LBL_ACTIONBUTTON_DOC_MERGE_NO_TEMPLATE: texts(
    'The template could not be loaded. Please ask your administrator.',
    'Die Vorlage konnte nicht geladen werden. Bitte fragen Sie Ihren Administrator.',
  ),
  LBL_ACTIONBUTTON_DOC_MERGE_STARTED: texts(
    'The document is being made. You find it under Document Merges.',
    'Das Dokument wird erstellt. Sie finden es unter „Erstellte Dokumente“.',
  ),
  LBL_ACTION_COMPOSE_FAILED_DATA_FETCH: texts(
    'The email could not be prepared.',
    'Die E-Mail konnte nicht vorbereitet werden.',
  ),
  LBL_ACTION_CREATE_FAILURE: texts(
    'Failed to save the record: \n {{{reason}}}',
    'Der Datensatz ist nicht gespeichert: \n {{{reason}}}',
  ),
  LBL_ACTION_CREATE_RECORD_SUCCESS: texts(
    '{{{module}}} created: {{{recordName}}}',
    '{{{module}}} angelegt: {{{recordName}}}',
  ),
  LBL_ACTION_UPDATE_FAILURE: texts(
    'Failed to update the record: \n {{{reason}}}',
    'Der Datensatz ist nicht geändert: \n {{{reason}}}',
  ),
  LBL_ACTION_MODEL_VALIDATION_ERROR: texts(
    'Following fields are invalid: {{{fields}}}.',
    'Diese Felder sind ungültig: {{{fields}}}.',
  ),
  LBL_ACTION_UPDATE_SUCCESS: texts('You successfully updated the record', 'Der Datensatz ist geändert'),
  LBL_ASSIGN_SUCCESS: texts(
    'The record has been assigned to {{{userName}}}',
    'Der Datensatz gehört jetzt {{{userName}}}',
  ),

  LBL_MOBILE_DELETE_CONFIRM: texts('Delete this record?', 'Diesen Datensatz löschen?'),
  LBL_MOBILE_UNLINK_CONFIRM: texts('Unlink this record?', 'Verknüpfung mit diesem Datensatz lösen?'),
  LBL_MOBILE_DELETE_ALL_OCCURRENCES: texts('Delete All Recurrences', 'Alle Wiederholungen löschen'),
  LBL_EDIT_ALL_RECURRENCES: texts('Edit All Recurrences', 'Alle Wiederholungen bearbeiten'),
  LBL_RECORD_NOT_FOUND: texts('This record does not exist any more.', 'Diesen Datensatz gibt es nicht mehr.'),
  ERR_PA_RECORD_INVALID: texts(
    '{{{moduleName}}}: something is missing or wrong. Do you want to edit the record before you go on with "{{{actionLabel}}}"?',
    '{{{moduleName}}}: Es fehlt etwas, oder etwas stimmt nicht. Möchten Sie den Datensatz bearbeiten, bevor Sie mit „{{{actionLabel}}}“ fortfahren?',
  ),
  LBL_ZULO_LABEL_DUEDATE: texts('Due', 'Fällig'),
  LBL_RELATED_RECORD_NOT_FOUND: texts(
    'The related record does not exist any more.',
    'Den zugehörigen Datensatz gibt es nicht mehr.',
  ),
  ERR_MOBILE_RECORD_NOT_STORED: texts(
    'This record is not on this device. It takes a connection to open it.',
    'Dieser Datensatz liegt nicht auf diesem Gerät. Er lässt sich nur mit Verbindung öffnen.',
  ),
  LBL_DISCOUNT_AS_PERCENT: texts('Discount in %', 'Rabatt in %'),
  LBL_VALUE_ERASED: texts('Value erased', 'Wert gelöscht'),
  LBL_DUPLICATES_FOUND: texts(
    '{{{duplicateCount}}} similar found.',
    '{{{duplicateCount}}} ähnliche gefunden.',
  ),
  LBL_IGNORE_DUPLICATE_AND_SAVE: texts('Save anyway', 'Trotzdem speichern'),
  LBL_DROPDOWN_VIEW_CHANGE_INFO: texts(
    'An edit you made to this record has changed this view.',
    'Ihre Änderung hat diese Ansicht verändert.',
  ),
  LBL_LOCKED_FIELD_RECORD_VIEW_WARNING: texts(
    'This record is participating in a process and may contain some locked fields.',
    'Dieser Datensatz nimmt an einem Prozess teil und kann gesperrte Felder enthalten.',
  ),
  LBL_OVERWRITE_PROCESS_CLAIM_QUESTION: texts(
    'The selected {{entityName}} has related values: {{localizedFieldNames}}. Cancel to keep existing values. Confirm to overwrite with new values.',
    'Ausgewählt wurde: {{entityName}}. Dazu gibt es Werte für {{localizedFieldNames}}. Sollen sie die vorhandenen ersetzen?',
  ),
  LBL_CASCADE_RLI_EDIT: texts(
    'Change it here and in the open line items',
    'Hier und in den offenen Positionen ändern',
  ),
  LBL_RLI_MISSING_ERROR: texts('{{{moduleName}}} cannot be empty.', '{{{moduleName}}} dürfen nicht fehlen.'),

  LBL_LEAD_CONVERSION_SUCCESS: texts(
    'You successfully converted the lead {{{name}}}',
    'Der Lead {{{name}}} wurde umgewandelt',
  ),
  LBL_LEAD_ALREADY_CONVERTED: texts(
    'Selected lead is already converted.',
    'Dieser Lead wurde schon umgewandelt.',
  ),
  LBL_LEAD_CONVERSION_MISSING_REQUIRED: texts(
    'Missing required records: {{{missingRecords}}}',
    'Es fehlen noch: {{{missingRecords}}}',
  ),
  LBL_MOVE_RELATED_ACTIVITIES_PROMPT: texts(
    'Do you want to move related activities to the contact record?',
    'Sollen die Aktivitäten zum Kontakt übernommen werden?',
  ),
  LBL_CREATING_NEW_RECORD: texts('Creating New {{{moduleSingular}}}', 'Neu: {{{moduleSingular}}}'),
  LBL_SELECTING_EXISTING_RECORD: texts('Selecting {{{moduleSingular}}}', '{{{moduleSingular}}} auswählen'),
  LBL_SELECT_DUPLICATE_RECORD: texts(
    'Select From Duplicate {{{modulePlural}}}',
    'Ähnliche {{{modulePlural}}}',
  ),

  LBL_COMMENT_ADD: texts('Add a Comment', 'Kommentar schreiben'),
  LBL_COMMENT_VIEW: texts('View a Comment', 'Kommentar ansehen'),
  LBL_COMMENT: texts('Comment', 'Kommentar'),
  LBL_COMMENTLOG_EXPANDBUTTON_COLLAPSE: texts('Collapse', 'Weniger anzeigen'),
  LBL_COMMENTLOG_EXPANDBUTTON_EXPAND: texts(
    'Show the next {{{commentsLeft}}} comments',
    'Die nächsten {{{commentsLeft}}} Kommentare zeigen',
  ),
  LBL_COMMENTLOG_ERROR_IS_EMPTY: texts('Comment Log cannot be empty', 'Der Kommentar ist leer'),

  LBL_EMAIL_ACTION_SET_PRIMARY: texts('Primary', 'Hauptadresse'),
  LBL_EMAIL_ACTION_SET_OPT_IN: texts('Opt-in', 'Post erwünscht'),
  LBL_EMAIL_ACTION_SET_OPT_OUT: texts('Opt-out', 'Post unerwünscht'),
  LBL_EMAIL_ACTION_SET_VALID: texts('Valid', 'Gültig'),
  LBL_EMAIL_ACTION_SET_INVALID: texts('Invalid', 'Ungültig'),

  TPL_RECORD_SHARE_SUBJECT: texts('{{{module}}}: {{{name}}}'),
  // The link follows by itself.
  TPL_RECORD_SHARE_BODY: texts('Have a look at {{{name}}}:', 'Schauen Sie sich {{{name}}} an:'),
};
