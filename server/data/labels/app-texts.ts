import { dates } from '../../../src/strings/dates.ts';
import { editing } from '../../../src/strings/editing.ts';
import { errors } from '../../../src/strings/errors.ts';
import { fields } from '../../../src/strings/fields.ts';
import { files } from '../../../src/strings/files.ts';
import { filters } from '../../../src/strings/filters.ts';
import { general } from '../../../src/strings/general.ts';
import { lists } from '../../../src/strings/lists.ts';
import { maps } from '../../../src/strings/maps.ts';
import { menus } from '../../../src/strings/menus.ts';
import { records } from '../../../src/strings/records.ts';
import { settings } from '../../../src/strings/settings.ts';
import { validation } from '../../../src/strings/validation.ts';
import type { Texts } from '../../module-definition.ts';
import { texts } from '../../modules/texts.ts';

const english = {
  ...dates,
  ...editing,
  ...errors,
  ...fields,
  ...files,
  ...filters,
  ...general,
  ...lists,
  ...maps,
  ...menus,
  ...records,
  ...settings,
  ...validation,
};

const german: Partial<Record<keyof typeof english, string>> = {
  ERR_ASSIGNTO_ACTION: 'Die Zuweisung ist gescheitert: Diesen Benutzer gibt es nicht.',
  ERR_CONTACT_TECH_SUPPORT: 'Bitte wenden Sie sich an den Support.',
  ERR_MOBILE_BROWSER_NOT_AUTHORIZED: 'Für diese Seite müssen Sie angemeldet sein.',
  ERR_MOBILE_BROWSER_FORBIDDEN: 'Sie dürfen diese Seite nicht sehen.',
  ERR_MOBILE_BROWSER_PAGE_NOT_FOUND: 'Diese Seite gibt es nicht.',
  ERR_MOBILE_BROWSER_INTERNAL_SERVER_ERROR: 'Der Server konnte die Seite nicht öffnen.',
  ERR_MOBILE_BROWSER_SERVICE_UNAVAILABLE:
    'Die Seite ist gerade nicht zu erreichen. Bitte später noch einmal versuchen.',
  ERR_MOBILE_STORAGE_UNAVAILABLE: 'Der Speicher Ihres Geräts ist nicht verfügbar.',
  ERR_MOBILE_GENERIC_NATIVE_ERROR: 'Das konnte Ihr Gerät nicht tun.',
  ERR_SERVER_FLAVOR_INCOMPATIBLE:
    'Die App kennt diese Ausgabe des Servers nicht: {{{flavor}}}. Sie kennt {{{supportedFlavors}}}.',
  ERR_SERVER_VERSION_INCOMPATIBLE:
    'Der Server ist zu alt: Er hat Version {{{version}}}, die App braucht {{{minVersion}}}.',
  ERR_MOBILE_INCOMPATIBLE_CLIENT_VERSION:
    'Ihre App ist zu alt für {{{brandName}}}. Möchten Sie die neue aus dem App Store laden?',
  ERR_MOBILE_INCOMPATIBLE_CLIENT_VERSION_UPDATE:
    'Ihre App ist zu alt für {{{brandName}}}. Möchten Sie sie auf den neuen Stand bringen?',
  ERROR_LOAD_SCREEN: 'Diese Seite ließ sich nicht laden.',
  ERR_ACCESS_SPECIFIC_MODULE: 'Sie haben keinen Zugriff auf {{{module}}}.',
  ERR_MOBILE_DASHBOARDS_FETCHING: 'Ihre Dashboards ließen sich nicht laden',
  ERR_RENDER_FAILED_TITLE: 'Diese Seite lässt sich nicht anzeigen',
  ERR_RENDER_FAILED_MSG: 'Ein Teil von {0} ließ sich nicht anzeigen.',
  ERR_RENDER_FIELD_FAILED_TITLE: 'Ein Feld lässt sich nicht anzeigen',
  ERR_RENDER_FIELD_FAILED_MSG: 'Das Feld {0} ließ sich nicht anzeigen.',
  ERR_NO_VIEW_ACCESS_TITLE: 'Kein Zugriff',
  ERR_NO_VIEW_ACCESS_MSG: 'Sie dürfen diese Ansicht von {0} nicht sehen.',
  ERR_LAYOUT_RENDER_TITLE: 'Diese Seite lässt sich nicht anzeigen',
  ERR_LAYOUT_RENDER_MSG: 'Die Seite von {0} ließ sich nicht anzeigen.',

  ERROR_IS_GREATER_THAN: 'Das muss mehr als {0} sein.',
  ERROR_IS_LESS_THAN: 'Das muss weniger als {0} sein.',

  LBL_DURATION_DAY: 'Tag',
  LBL_DURATION_DAYS: 'Tage',
  LBL_DURATION_HOUR: 'Stunde',
  LBL_DURATION_HOURS: 'Stunden',
  LBL_DURATION_MINUTE: 'Minute',
  LBL_DURATION_MINUTES: 'Minuten',

  LBL_MOBILE_EMAIL_CHOOSE_ATTACHMENT: 'Anhang hinzufügen',
  LBL_MOBILE_EMAIL_LOCAL_ATTACHMENT: 'Von diesem Gerät',
  LBL_MOBILE_EMAIL_KORVEL_DOCUMENT_ATTACHMENT: 'Aus den Dokumenten',
  LBL_FILE_STORED_LOCALLY:
    'Die Datei liegt auf diesem Gerät und wird gesendet, sobald es eine Verbindung gibt.',
  ERR_MOBILE_FILE_ABORTED: 'Das Lesen der Datei wurde abgebrochen',
  ERR_MOBILE_FILE_SECURITY: 'Diese Datei darf nicht gelesen werden',
  ERR_MOBILE_FILE_PROCESSING: 'Die Datei ließ sich nicht verarbeiten',
  LBL_ERROR_IMAGE_CANNOT_PROCESS: 'Das Bild ließ sich nicht verarbeiten',
  LBL_ERROR_IMAGE_CANVAS_FAILED: 'Das Bild ließ sich nicht verkleinern',
  LBL_ERROR_IMAGE_LOAD_FAILED: 'Diese Datei ist kein Bild, das sich laden lässt',
  LBL_ERROR_IMAGE_TOO_BIG: 'Das Bild ist zu groß',
  ERR_NO_PERMISSION_TITLE: 'Nicht erlaubt',
  ERR_NO_CAMERA_PERMISSION_MSG:
    '{brandName} darf die Kamera nicht nutzen. Sie können es in den Einstellungen Ihres Geräts erlauben.',

  LBL_MAPS_MAX_COLLECTION_LENGTH: 'Auf eine Karte passen höchstens {{{num}}} Datensätze.',
  LBL_MOBILE_ADDRESS_NOT_GEOCODED: 'Diese Adresse ist nicht zu finden: \n{{{address}}}',
  LBL_MAPS_MISSING_GEOCODING_RECORD: 'Es gibt keine Adresse, die die Karte zeigen könnte.',
  ERR_GEOLOCATION_PERMISSION_DENIED:
    'Bitte erlauben Sie {{{brandName}}} in den Einstellungen Ihres Geräts, Ihren Standort zu sehen.',
  ERR_GEOLOCATION_INVALID_COORDINATES_MSG: 'Diesen Ort gibt es nicht',

  LBL_DASHBOARDS_CHANGED_PROMPT: 'Ihre Dashboards haben sich geändert. Neu laden?',
  LBL_MOBILE_ALL_DASHLETS: 'Alle Dashlets',
  LBL_MOBILE_APP: 'App',

  LBL_DESCRIPTION: 'Beschreibung',
  LBL_STATUS: 'Status',
  LBL_LIST_STATUS: 'Status',
  LBL_DEFAULT: 'Standard',
  LBL_DATE_ENTERED: 'Angelegt am',
  LBL_CREATED: 'Angelegt von',
  LBL_MODIFIED: 'Geändert von',
  LBL_ASSIGNED_TO: 'Zugewiesen an',
  LBL_TEAMS: 'Teams',
  LBL_TAGS: 'Tags',
  LBL_COMMENTLOG: 'Kommentare',
  LBL_HAS_VARIABLES: 'Hat Platzhalter',
  LBL_IS_ESCALATED: 'Eskaliert',
  LBL_EMAIL: 'E-Mail',
  LBL_EMAIL_ADDRESS: 'E-Mail-Adresse',
  LBL_EMAIL_MORE_RECIPIENTS: ' und {{{count}}} weitere',
  LBL_EMAIL_RECIPIENTS_EMPTY_HINT: 'Name eines Kontakts oder E-Mail-Adresse',
  LBL_EMAIL_RECIPIENT_NEW_EMAIL: '{{{email}}} (neue Adresse)',
  LBL_EMAIL_ADDRESS_BOOK_TITLE: 'Adressbuch',
  LBL_DISCOUNT_AMOUNT: 'Rabatt',
  LBL_ITEM_NAME: 'Artikel',
  LBL_LINE_ITEM_TOTAL: 'Summe der Position',
  LBL_COUNTRY: 'Land',
  LBL_PRIMARY_ADDRESS: 'Hauptadresse',
  LBL_BILLING_ADDRESS: 'Rechnungsadresse',
  LBL_BILLING_CONTACT_ADDRESS: 'Adresse des Rechnungskontakts',
  LBL_KBCONTENTS_SUBPANEL_TITLE: 'Wissensdatenbank',
  LBL_IDM_USER_PROFILE_READONLY:
    'Manche Felder kann nur Ihre Verwaltung ändern. Bitte wenden Sie sich an sie.',
  LBL_OFFLINE_MERGE_DATA_CONFIRM:
    'Jemand hat denselben Datensatz geändert. Sollen Ihre Änderungen dazukommen? Sonst gehen sie verloren.',

  LBL_ACTIVITY_CREATE: '{{{record}}} {{{module}}} angelegt',
  LBL_ACTIVITY_UPDATE: '{{{changes}}} von {{{record}}} {{{module}}} geändert',
  LBL_ACTIVITY_LINK: '{{{relatedRecord}}} mit {{{record}}} {{{module}}} verknüpft',
  LBL_ACTIVITY_UNLINK: '{{{relatedRecord}}} von {{{record}}} {{{module}}} gelöst',
  LBL_ACTIVITY_POST: '{{{value}}}zu {{{link}}}',

  LBL_FAVORITES: 'Meine Favoriten',
  LBL_NEW_RECORDS: 'Neu angelegt',
  LBL_ADD_FILTER: 'Bedingung hinzufügen',
  LBL_MOBILE_FILTER_IS_NOT_AVAILABLE: 'Dieser Filter braucht eine Verbindung.',
  LBL_FILTER_EMAIL_TYPE_TEMPLATES: 'Vorlagen für E-Mails',
  LBL_FILTER_CAMPAIGN_TYPE_TEMPLATES: 'Vorlagen für Kampagnen',
  LBL_FILTER_WORKFLOW_TYPE_TEMPLATES: 'Vorlagen für Abläufe',
  LBL_FILTER_SYSTEM_TYPE_TEMPLATES: 'Vorlagen des Systems',
  LBL_CALENDAR_AVAILABLE_CALENDARS: 'Verfügbare Kalender',
};

/** The app's own words that are in none of the other files here. */
export const appTexts: Record<string, Texts> = Object.fromEntries(
  Object.entries(german).map(([key, translated]) => [
    key,
    texts(english[key as keyof typeof english], translated), // `german` has no other keys
  ]),
);
