import { texts } from '../../modules/texts.ts';

/** What can be done with a record, and what the app says while and after it is done. */
export const records = {
  LBL_DETAILS: 'Details',
  LBL_DETAIL_RELATED: 'Zugehörig',
  LBL_DASHBOARDS: 'Dashboards',
  LBL_ACTIVITY_STREAM: 'Aktivitäten',

  LBL_EDITOR_BOLD: 'Fett',
  LBL_EDITOR_ITALIC: 'Kursiv',
  LBL_EDITOR_UNDERLINE: 'Unterstrichen',
  LBL_EDITOR_BULLETS: 'Aufzählung',
  LBL_EDITOR_NUMBERS: 'Nummerierte Liste',
  LBL_EDITOR_UNDO: 'Rückgängig',
  LBL_EDITOR_REDO: 'Wiederholen',

  LBL_VIEW_BUTTON: 'Ansehen',
  LBL_EDIT_BUTTON: 'Bearbeiten',
  LBL_DELETE_BUTTON: 'Löschen',
  LBL_DELETE: texts('Delete', 'Löschen'),
  LBL_UNLINK_BUTTON: 'Trennen',
  LBL_DUPLICATE_BUTTON_LABEL: 'Kopieren',
  LBL_FAVORITE: 'Favorit',
  LBL_UNFAVORITE: 'Kein Favorit',
  LBL_CALL_BUTTON: 'Anrufen',
  LBL_SMS_BUTTON: texts('Message', 'Nachricht'),
  LBL_EMAIL_BUTTON: 'E-Mail',
  LBL_URL_BUTTON: texts('Website', 'Webseite'),
  LBL_MAP_BUTTON: texts('Map', 'Karte'),
  LBL_FILE_BUTTON: 'Datei',
  LBL_RECORD_SHARE_BUTTON: 'Teilen',
  LBL_CLOSE_BUTTON_TITLE: 'Erledigen',
  LBL_CLOSE_AND_SAVE_BUTTON: texts('Complete and save', 'Erledigen und speichern'),
  LBL_ESCALATE_BUTTON_LABEL: texts('Escalate', 'Eskalieren'),
  LBL_MERGE_TEMPLATE_BUTTON_LABEL: texts('Fill in a template', 'Vorlage ausfüllen'),
  LBL_MERGE_TEMPLATE_PDF_BUTTON_LABEL: texts('Fill in a template as PDF', 'Vorlage als PDF ausfüllen'),
  LBL_DOC_MERGES_SELECT_TEMPLATE: 'Vorlage wählen',
  LBL_CONVERT: 'Umwandeln',
  LBL_MOBILE_PDF_DOWNLOAD: 'PDF laden: {{{pdfTemplateName}}}',
  LBL_MOBILE_PDF_EMAIL: 'PDF mailen: {{{pdfTemplateName}}}',
  LBL_MOBILE_PDF_NO_ADDRESS:
    '„{{{name}}}“ hat keine gültige E-Mail-Adresse. Wählen Sie einen anderen Empfänger.',

  ERR_NO_VIEW_ACCESS_ACTION: 'Das dürfen Sie nicht.',
  ERR_CREATE_REFUSED: 'Sie dürfen {{{module}}} nicht anlegen.',
  ERR_EDIT_REFUSED: 'Sie dürfen {{{module}}} nicht ändern.',
  LBL_ACTIONBUTTON_NOT_SUPPORTED_ACTION: texts(
    'This phone app can’t do that. Open the record in the browser?',
    'Das kann die App nicht. Den Datensatz im Browser öffnen?',
  ),
  LBL_ACTIONBUTTON_DOC_MERGE_NO_TEMPLATE: texts(
    'The template could not be loaded. Please ask your administrator.',
    'Die Vorlage konnte nicht geladen werden. Bitte fragen Sie Ihre Administration.',
  ),
  LBL_ACTIONBUTTON_DOC_MERGE_STARTED: texts(
    'The document is being made. You find it under Document Merges.',
    'Das Dokument wird erstellt. Sie finden es unter „Erstellte Dokumente“.',
  ),
  LBL_MOBILE_MERGE_UNANSWERED: 'Der Server hat die letzte Anfrage nach diesem Dokument nicht beantwortet.',
  LBL_MOBILE_MAY_EXIST:
    'Der Server hat es vielleicht trotzdem getan. Sehen Sie unter „{{{place}}}“ nach, bevor Sie es noch einmal versuchen.',
  LBL_MOBILE_DECISION_WITHOUT_CHANGES:
    'Ihre neuesten Änderungen an „{{{name}}}“ sind noch bei den wartenden Änderungen auf diesem Gerät. Sie entscheiden über die Fassung ohne diese Änderungen.',
  LBL_MOBILE_DECISION_UNCONFIRMED:
    'Entweder hat jemand anderes entschieden, oder der Server hatte Ihre Entscheidung „{{{action}}}“ bereits.',
  LBL_MOBILE_DECISION_FAILED:
    'Ihre Änderungen an den Positionen sind gespeichert. Der Prozess wartet noch auf Ihre Entscheidung.',
  LBL_MOBILE_PROCESS_TAKEN: 'Jemand anderes hat diesen Prozess übernommen.',
  LBL_ACTION_COMPOSE_FAILED_DATA_FETCH: texts(
    'The email could not be prepared.',
    'Die E-Mail konnte nicht vorbereitet werden.',
  ),
  LBL_ACTION_CREATE_FAILURE: 'Der neue Datensatz ist nicht gespeichert: \n {{{reason}}}',
  LBL_ACTION_CREATE_RECORD_SUCCESS: '{{{module}}} angelegt: {{{recordName}}}',
  LBL_MOBILE_BUTTON_REST: 'Ein Teil davon ist beim letzten Mal schon geschehen und wird nicht wiederholt.',
  ERR_MOBILE_BUTTON_OUTDATED: 'Die Felder, die diese Schaltfläche ändert, gibt es nicht mehr.',
  LBL_ACTION_UPDATE_FAILURE: 'Der Datensatz ist nicht geändert: \n {{{reason}}}',
  LBL_ACTION_MODEL_VALIDATION_ERROR: 'Diese Felder sind ungültig: {{{fields}}}.',
  LBL_ACTION_UPDATE_SUCCESS: 'Der Datensatz ist geändert',
  LBL_ASSIGN_SUCCESS: 'Der Datensatz gehört jetzt {{{userName}}}',

  LBL_MOBILE_DELETE_CONFIRM: texts('Delete this record?', 'Diesen Datensatz löschen?'),
  LBL_MOBILE_UNLINK_CONFIRM: texts('Unlink this record?', 'Verknüpfung mit diesem Datensatz trennen?'),
  LBL_MOBILE_DELETE_ALL_OCCURRENCES: 'Alle Wiederholungen löschen',
  LBL_EDIT_ALL_RECURRENCES: 'Alle Wiederholungen bearbeiten',
  LBL_RECORD_NOT_FOUND: texts(
    'This record is gone, or you may not see it.',
    'Diesen Datensatz gibt es nicht mehr, oder Sie dürfen ihn nicht sehen.',
  ),
  ERR_PA_RECORD_INVALID: texts(
    '{{{moduleName}}}: something is missing or wrong. Do you want to edit the record before you go on with "{{{actionLabel}}}"?',
    '{{{moduleName}}}: Es fehlt etwas, oder etwas stimmt nicht. Möchten Sie den Datensatz bearbeiten, bevor Sie mit „{{{actionLabel}}}“ fortfahren?',
  ),
  LBL_ZULO_LABEL_DUEDATE: texts('Due', 'Fällig'),
  LBL_RELATED_RECORD_NOT_FOUND: texts(
    'The related record does not exist any more.',
    'Den zugehörigen Datensatz gibt es nicht mehr.',
  ),
  WARN_MOBILE_LINK_LOST: '{{module}} „{{name}}“ wurde inzwischen gelöscht und ließ sich nicht hinzufügen.',
  WARN_MOBILE_LINKS_LOST: 'Diese Datensätze wurden inzwischen gelöscht und ließen sich nicht hinzufügen:',
  WARN_MOBILE_LINK_REFUSED:
    '{{module}} „{{name}}“ ließ sich nicht hinzufügen: Sie dürfen den Datensatz nicht verknüpfen.',
  WARN_STATUS_CHANGED: 'Der Status wurde inzwischen geändert: {{{status}}}',
  ERR_MOBILE_RECORD_INCOMPLETE:
    'Dafür ist eine Verbindung nötig, denn auf diesem Gerät ist nur ein Teil des Datensatzes.',
  ERR_MOBILE_RECORD_NOT_SENT:
    'Der Server konnte den Datensatz nicht vollständig senden. Bitte versuchen Sie es später noch einmal.',
  ERR_MOBILE_RECORD_NOT_STORED:
    'Dieser Datensatz liegt nicht auf diesem Gerät. Er lässt sich nur mit Verbindung öffnen.',
  LBL_DISCOUNT_AS_PERCENT: 'Rabatt in %',
  LBL_VALUE_ERASED: 'Wert gelöscht',
  LBL_DUPLICATES_FOUND: texts(
    '{{{duplicateCount}}} similar found.',
    'Ähnliche Datensätze: {{{duplicateCount}}}.',
  ),
  LBL_IGNORE_DUPLICATE_AND_SAVE: texts('Save anyway', 'Trotzdem speichern'),
  LBL_DROPDOWN_VIEW_CHANGE_INFO: 'Ihre Änderung hat diese Ansicht verändert.',
  LBL_LOCKED_FIELD_RECORD_VIEW_WARNING:
    'Dieser Datensatz nimmt an einem Prozess teil und kann gesperrte Felder enthalten.',
  LBL_OVERWRITE_PROCESS_CLAIM_QUESTION:
    'Ausgewählt wurde: {{entityName}}. Dazu gibt es Werte für {{localizedFieldNames}}. „Bestätigen“ ersetzt die vorhandenen, „Abbrechen“ behält sie.',
  LBL_CASCADE_RLI_EDIT: texts(
    'Change it here and in the open line items',
    'Hier und in den offenen Positionen ändern',
  ),
  LBL_RLI_MISSING_ERROR: '{{{moduleName}}} dürfen nicht fehlen.',

  ERR_MOBILE_CONVERSION_WAITS:
    'Der Lead wurde noch nicht umgewandelt, weil dem Server noch Änderungen an diesen Datensätzen fehlen.',
  LBL_MOBILE_CONVERT_WITHOUT: 'Das haben Sie eingegeben, aber nicht ausgewählt. Es wird nicht angelegt:',
  LBL_LEAD_CONVERSION_SUCCESS: 'Der Lead {{{name}}} wurde umgewandelt',
  LBL_LEAD_ALREADY_CONVERTED: 'Dieser Lead wurde schon umgewandelt.',
  LBL_MOBILE_LEAD_CONVERTED_BEFORE: 'Dieser Lead wurde schon umgewandelt, aber ohne die letzten Änderungen.',
  LBL_LEAD_CONVERSION_MISSING_REQUIRED: 'Es fehlen noch: {{{missingRecords}}}',
  LBL_MOVE_RELATED_ACTIVITIES_PROMPT: 'Sollen die Aktivitäten zum Kontakt übernommen werden?',
  LBL_CREATING_NEW_RECORD: 'Neu: {{{moduleSingular}}}',
  LBL_SELECTING_EXISTING_RECORD: '{{{moduleSingular}}} auswählen',
  LBL_SELECT_DUPLICATE_RECORD: 'Ähnliche {{{modulePlural}}}',

  LBL_COMMENT_ADD: 'Kommentar schreiben',
  LBL_COMMENT_VIEW: 'Kommentar ansehen',
  LBL_COMMENT: 'Kommentar',
  LBL_COMMENTLOG_EXPANDBUTTON_COLLAPSE: 'Weniger anzeigen',
  LBL_COMMENTLOG_EXPANDBUTTON_EXPAND: 'Die nächsten {{{commentsLeft}}} Kommentare zeigen',
  LBL_COMMENTLOG_ERROR_IS_EMPTY: 'Der Kommentar ist leer',

  LBL_EMAIL_ACTION_SET_PRIMARY: 'Hauptadresse',
  LBL_EMAIL_ACTION_SET_OPT_IN: 'Post erwünscht',
  LBL_EMAIL_ACTION_SET_OPT_OUT: 'Post unerwünscht',
  LBL_EMAIL_ACTION_SET_VALID: 'Gültig',
  LBL_EMAIL_ACTION_SET_INVALID: 'Ungültig',

  TPL_RECORD_SHARE_SUBJECT: texts('{{{module}}}: {{{name}}}'),
  // The link follows by itself.
  TPL_RECORD_SHARE_BODY: texts('Have a look at {{{name}}}:', 'Schauen Sie sich {{{name}}} an:'),
};
