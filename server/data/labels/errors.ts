import { texts } from '../../modules/texts.ts';

/** What went wrong, and why a value can't be saved. `{0}` takes a limit or the name of another field. */
export const errors = {
  ERR_GENERIC_TITLE: texts('Error', 'Fehler'),
  ERR_INTERNAL_ERR_MSG: texts('Internal error', 'Interner Fehler'),
  ERR_HTTP_500_TEXT_LINE1: texts(
    'Something went wrong on the server.',
    'Auf dem Server ist etwas schiefgegangen.',
  ),
  ERR_HTTP_500_TEXT_LINE2: texts('Please try again later.', 'Bitte später noch einmal versuchen.'),
  ERR_MOBILE_INTERNAL: texts(
    'Internal error ({{{code}}}). Please try again later.',
    'Interner Fehler ({{{code}}}). Bitte später noch einmal versuchen.',
  ),
  ERR_MOBILE_NOT_AUTHORIZED: texts('Access not authorized.', 'Kein Zugriff.'),
  ERR_MOBILE_NOT_FOUND: texts(
    'This is gone, or you may not see it.',
    'Das gibt es nicht mehr, oder Sie dürfen es nicht sehen.',
  ),
  ERR_MOBILE_SESSION_EXPIRED: texts('Your session expired.', 'Bitte melden Sie sich wieder an.'),
  ERR_MOBILE_TIMEOUT: texts('Server is not responding.', 'Der Server antwortet nicht.'),
  ERR_MOBILE_CONNECTION_FAILED: texts("Can't reach the server.", 'Der Server ist nicht erreichbar.'),
  ERR_MOBILE_INTERNET_UNAVAILABLE: texts(
    'Internet connection unavailable.',
    'Keine Verbindung zum Internet.',
  ),
  WARN_MOBILE_INTERNET_UNAVAILABLE: texts(
    'Network is unavailable. You can still use the app while offline',
    'Keine Verbindung. Sie können die App trotzdem weiter nutzen.',
  ),
  LBL_OPERATION_NOT_AVAILABLE_OFFLINE: texts(
    'This action is only available when device is online',
    'Das geht nur mit einer Verbindung zum Internet',
  ),
  LBL_OFFLINE_STATUS_OFFLINE: texts('Device is offline.', 'Keine Verbindung.'),
  ERR_SYNC_FAILED: texts('Unable to sync with server', 'Der Abgleich mit dem Server ist gescheitert'),
  ERR_MOBILE_CONFLICT: texts(
    'Someone has edited the same record on the server. Confirm to auto-merge your changes or reject to discard them.',
    'Jemand hat denselben Datensatz geändert. Sollen Ihre Änderungen dazukommen? Sonst gehen sie verloren.',
  ),

  ERR_MOBILE_VALIDATION: texts('Record is invalid', 'Einige Angaben stimmen noch nicht'),
  ERROR_FIELD_REQUIRED: texts('This field is required.', 'Dieses Feld darf nicht leer sein.'),
  ERROR_MAXVALUE: texts('This value must be {0} or less.', 'Höchstens {0}.'),
  ERROR_MINVALUE: texts('This value must be {0} or more.', 'Mindestens {0}.'),
  ERROR_MAX_FIELD_LENGTH: texts('This value must have {0} characters or fewer.', 'Höchstens {0} Zeichen.'),
  ERROR_MIN_FIELD_LENGTH: texts('This value must have {0} characters or more.', 'Mindestens {0} Zeichen.'),
  ERROR_NUMBER: texts('This value must be a number.', 'Hier muss eine Zahl stehen.'),
  ERROR_DATETIME: texts('This value must be a valid date.', 'Dieses Datum gibt es nicht.'),
  ERROR_IS_BEFORE: texts('This date must be before {0}.', 'Das muss vor „{0}“ liegen.'),
  ERROR_IS_AFTER: texts('This date must be after {0}.', 'Das muss nach „{0}“ liegen.'),
  ERROR_EMAIL: texts('Invalid email address: {email}', 'Keine gültige E-Mail-Adresse: {email}'),
  ERR_MOBILE_EMAIL: texts('Invalid email address', 'Keine gültige E-Mail-Adresse'),
  ERROR_PRIMARY_EMAIL: texts(
    'One email address must be the primary one.',
    'Eine Adresse muss die Hauptadresse sein.',
  ),
  ERROR_DUPLICATE_EMAIL: texts('This email address is listed twice.', 'Diese Adresse steht zweimal da.'),
};
