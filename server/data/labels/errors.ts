import { texts } from '../../modules/texts.ts';

/** What went wrong, and why a value can't be saved. `{0}` takes a limit or the name of another field. */
export const errors = {
  ERR_GENERIC_TITLE: 'Fehler',
  ERR_INTERNAL_ERR_MSG: 'Interner Fehler',
  ERR_HTTP_500_TEXT_LINE1: texts(
    'Something went wrong on the server.',
    'Auf dem Server ist etwas schiefgegangen.',
  ),
  ERR_HTTP_500_TEXT_LINE2: texts('Please try again later.', 'Bitte später noch einmal versuchen.'),
  ERR_MOBILE_INTERNAL: 'Interner Fehler ({{{code}}}). Bitte später noch einmal versuchen.',
  ERR_MOBILE_NOT_AUTHORIZED: 'Kein Zugriff.',
  ERR_MOBILE_NOT_FOUND: texts(
    'This is gone, or you may not see it.',
    'Das gibt es nicht mehr, oder Sie dürfen es nicht sehen.',
  ),
  ERR_MOBILE_SESSION_EXPIRED: 'Bitte melden Sie sich wieder an.',
  ERR_MOBILE_TIMEOUT: 'Der Server antwortet nicht.',
  ERR_MOBILE_SERVER_BUSY: 'Der Server ist überlastet. Bitte später noch einmal versuchen.',
  ERR_MOBILE_FILE_TOO_LARGE: 'Die Datei ist zu groß für den Server.',
  ERR_MOBILE_CONNECTION_FAILED: 'Der Server ist nicht erreichbar.',
  ERR_MOBILE_INTERNET_UNAVAILABLE: 'Keine Verbindung zum Internet.',
  WARN_MOBILE_INTERNET_UNAVAILABLE: 'Keine Verbindung. Sie können die App trotzdem weiter nutzen.',
  LBL_OPERATION_NOT_AVAILABLE_OFFLINE: 'Das geht nur mit einer Verbindung zum Internet',
  LBL_OFFLINE_STATUS_OFFLINE: 'Keine Verbindung.',
  ERR_SYNC_FAILED: 'Der Abgleich mit dem Server ist gescheitert',
  ERR_MOBILE_CONFLICT:
    'Der Datensatz wurde auf dem Server inzwischen geändert. Sollen Ihre Änderungen die Werte dort ersetzen? Sonst gehen sie verloren.',
  ERR_MOBILE_OTHER_VALUES: 'Auf dem Server steht hier schon etwas anderes: {{{fields}}}. Was soll bleiben?',

  ERR_MOBILE_VALIDATION: 'Einige Angaben stimmen noch nicht',
  ERROR_FIELD_REQUIRED: 'Dieses Feld darf nicht leer sein.',
  ERROR_MAXVALUE: 'Höchstens {0}.',
  ERROR_MINVALUE: 'Mindestens {0}.',
  ERROR_MAX_FIELD_LENGTH: 'Höchstens {0} Zeichen.',
  ERROR_MIN_FIELD_LENGTH: 'Mindestens {0} Zeichen.',
  ERROR_NUMBER: 'Hier muss eine Zahl stehen.',
  ERROR_DATETIME: 'Dieses Datum gibt es nicht.',
  ERROR_IS_BEFORE: 'Das muss vor „{0}“ liegen.',
  ERROR_IS_AFTER: 'Das muss nach „{0}“ liegen.',
  ERROR_EMAIL: 'Keine gültige E-Mail-Adresse: {email}',
  ERR_MOBILE_EMAIL: 'Keine gültige E-Mail-Adresse',
  ERROR_PRIMARY_EMAIL: 'Eine Adresse muss die Hauptadresse sein.',
  ERROR_DUPLICATE_EMAIL: 'Diese Adresse steht zweimal da.',
};
