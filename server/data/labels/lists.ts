import { texts } from '../../modules/texts.ts';

/** Lists, what narrows them, and what can be done with several records at once. */
export const listLabels = {
  LBL_MOBILE_NO_RECORDS: texts('Nothing here', 'Hier ist nichts'),
  LBL_MOBILE_NO_RECORDS_HINT: texts('Pull down to refresh.', 'Zum Aktualisieren nach unten ziehen.'),
  LBL_MOBILE_NOTHING_FITS_HINT: texts(
    'Pull down to refresh, or change the filter.',
    'Zum Aktualisieren nach unten ziehen, oder den Filter ändern.',
  ),
  LBL_MOBILE_FILTER_FITS_NOTHING: texts(
    'No records match the filter “{{{filter}}}”.',
    'Nichts passt zum Filter „{{{filter}}}“.',
  ),
  LBL_MOBILE_NOTHING_FOUND: texts('Nothing found for “{{{text}}}”', 'Nichts gefunden zu „{{{text}}}“'),
  LBL_MOBILE_NOTHING_FOUND_HINT: texts(
    'The search finds names by their beginning. Try fewer letters, or another filter.',
    'Die Suche findet Namen nach ihrem Anfang. Versuchen Sie weniger Buchstaben oder einen anderen Filter.',
  ),
  ERR_MOBILE_LIST_NOT_LOADED: texts(
    'The records could not be loaded.',
    'Die Datensätze konnten nicht geladen werden.',
  ),
  ERR_MOBILE_RECORD_NOT_LOADED: texts(
    'The record could not be loaded.',
    'Der Datensatz konnte nicht geladen werden.',
  ),
  LBL_MOBILE_LIST_PARTIAL: texts(
    'These are the records on this device. There may be more.',
    'Das sind die Datensätze auf diesem Gerät. Es kann mehr geben.',
  ),
  LBL_SELECT_RECORD: texts('Select', 'Auswählen'),
  LBL_MOBILE_PTR_RELEASE: texts('Release to refresh', 'Loslassen zum Aktualisieren'),
  LBL_OFFLINE_SERVER_FETCH: texts('Fetching from server...', 'Wird vom Server geladen ...'),

  LBL_MOBILE_GLOBAL_SEARCH: texts('Global Search', 'Suche'),
  LBL_MOBILE_SEARCH_PLACEHOLDER: texts('Search {{{searchCriteria}}}', '{{{searchCriteria}}} durchsuchen'),
  LBL_FACET_MODIFIED_BY_ME: texts('Changed by me', 'Von mir geändert'),
  LBL_FACET_MY_FAVORITES: texts('My favorites', 'Meine Favoriten'),
  LBL_FACET_ASSIGNED_TO_ME: texts('Assigned to me', 'Mir zugewiesen'),
  LBL_FACET_CREATED_BY_ME: texts('Created by me', 'Von mir erstellt'),
  LBL_SELECT_MODULES: texts('Module Selector', 'Module'),
  LBL_SELECT_ADDITIONAL_PARAMS: texts('Select Additional Parameter', 'Weitere Bedingung'),

  LBL_TAG_ADD: texts('Add tag', 'Schlagwort hinzufügen'),
  LBL_TAG_ENTER_TAG_NAME: texts('Type a tag', 'Schlagwort eingeben'),
  LBL_TAG_NEW_TAG: texts('(new)', '(neu)'),
  ERROR_TAG_NAME_INVALID: texts(
    'A tag must not contain: {{forbiddenChars}}',
    'Im Schlagwort nicht erlaubt: {{forbiddenChars}}',
  ),
  LBL_TAG_OFFLINE_READ_NOT_SUPPORTED: texts(
    'Tags can only be searched while you are online.',
    'Nach Schlagwörtern lässt sich nur mit Verbindung suchen.',
  ),

  LBL_MOBILE_NO_TAGS: texts('No matching tags', 'Kein Schlagwort beginnt so'),
  LBL_MOBILE_CLOSE_TAGS: texts('Close the tags', 'Schlagwörter schließen'),

  LBL_MOBILE_FILTER: texts('Filter', 'Filter'),
  LBL_MOBILE_SORT_BY: texts('Sort by', 'Sortieren nach'),
  LBL_MOBILE_ASCENDING: texts('In ascending order', 'Aufsteigend'),
  LBL_MOBILE_DESCENDING: texts('In descending order', 'Absteigend'),
  LBL_LISTVIEW_FILTER_ALL: texts('All {{{module}}}', 'Alle {{{module}}}'),
  LBL_ASSIGNED_TO_ME: texts('My {{{module}}}', 'Meine {{{module}}}'),
  LBL_FAVORITES_FILTER: texts('My favorites', 'Meine Favoriten'),
  LBL_RECENTLY_VIEWED: texts('Recently Viewed', 'Zuletzt angesehen'),
  LBL_FILTER_CREATE_NEW: texts('Build Filter', 'Filter bauen'),
  LBL_FILTER_EDIT: texts('Edit Filter', 'Filter bearbeiten'),
  LBL_FILTER_SAVE: texts('Save filter', 'Filter speichern'),
  LBL_FILTER_SYNC_TO_SERVER: texts('Save to Desktop App', 'Auch am Schreibtisch nutzen'),
  LBL_FILTER_NAME: texts('Filter name', 'Name des Filters'),
  LBL_FILTER_MY_FILTER: texts('My filter', 'Mein Filter'),
  LBL_FILTER_MY_FILTER_BY: texts('My filter by {{{filters}}}', 'Mein Filter nach {{{filters}}}'),
  LBL_FILTER_MY_DISTANCE_FILTER: texts('My distance filter', 'Mein Entfernung-Filter'),
  LBL_FILTER_FIELD: texts('Field', 'Feld'),
  LBL_FILTER_OPERATOR: texts('Operator', 'Vergleich'),
  LBL_FILTER_VALUE: texts('Value', 'Wert'),
  LBL_FILTER_VALUES: texts('Values', 'Werte'),
  LBL_FILTER_LOCAL: texts('Local filter', 'Nur auf diesem Gerät'),
  LBL_FILTER_TEMPORARY: texts('Temporary filter', 'Nicht gespeichert'),
  LBL_LIST_RELATED_TO: texts('Related To', 'Bezug'),
  LBL_MOBILE_FILTER_AND: texts('and', 'und'),
  LBL_MOBILE_FILTER_OR: texts('or', 'oder'),
  LBL_SELECT_PARAM: texts('Select', 'Auswählen'),
  LBL_DELETE_FILTER_CONFIRMATION: texts('Delete this filter?', 'Diesen Filter löschen?'),
  ERR_FILTERS_FETCHING: texts('Unable to fetch your filters', 'Ihre Filter konnten nicht geladen werden'),

  LBL_LIST_SETTINGS_TITLE: texts('Arrange the list', 'Liste einrichten'),
  LBL_LIST_SETTINGS_TEXT_TITLE: texts('What should the list show?', 'Was soll die Liste zeigen?'),
  LBL_LIST_SETTINGS_TEXT: texts(
    'Hold a field, then drag it to where you want it.',
    'Halten Sie ein Feld gedrückt, und ziehen Sie es dann an seinen Platz.',
  ),
  LBL_LIST_SETTINGS_REMOVE: texts('Drop here to remove', 'Zum Entfernen hierher ziehen'),
  LBL_LIST_SETTINGS_EMPTY: texts('All fields are in use', 'Alle Felder sind schon da'),
  LBL_LIST_SETTINGS_NO_MATCHING: texts('No such field', 'Kein solches Feld'),
  LBL_LIST_SETTINGS_RESTORE: texts('Start over', 'Zurücksetzen'),
  LBL_LIST_SETTINGS_RESTORE_CONFIRM: texts('Reset layout?', 'Zur ersten Anordnung zurück?'),
  LBL_LIST_SETTINGS_ERROR_EMPTY: texts('Choose at least one field.', 'Wählen Sie mindestens ein Feld.'),
  LBL_LIST_FILTER: texts('Search fields', 'Felder suchen'),

  LBL_ACTIONS_SELECTION_COUNT_SINGLE: texts('1 selected', '1 ausgewählt'),
  LBL_ACTIONS_SELECTION_COUNT_MULTIPLE: texts('{{{count}}} selected', '{{{count}}} ausgewählt'),
  LBL_ACTIONS_SELECT_ALL_TITLE: texts('Select all', 'Alle auswählen'),
  LBL_ACTIONS_SELECT_ALL_HEADER: texts(
    'You have selected {{{count}}} records in this view. Select all records?',
    'Sie haben {{{count}}} Einträge dieser Ansicht ausgewählt. Alle auswählen?',
  ),
  LBL_ACTIONS_SELECT_ALL_VISIBLE: texts('Select {{{count}}} records', '{{{count}}} Einträge auswählen'),
  LBL_MOBILE_SELECTION_PARTIAL: texts(
    'There are more records. The first {{{count}}} are selected.',
    'Es gibt mehr Einträge. Die ersten {{{count}}} sind ausgewählt.',
  ),
  LBL_ACTIONS_SELECT_DELETE_CONFIRM: texts(
    'Are you sure you want to delete selected record(s)?',
    'Sollen die ausgewählten Einträge gelöscht werden?',
  ),
  LBL_ACTIONS_MASS_DELETE_PROGRESS: texts(
    'Deleting… {{{count}}} out of {{{total}}}',
    '{{{count}}} von {{{total}}} gelöscht …',
  ),
  LBL_MOBILE_MASS_DELETE_FAILED: texts(
    '{{{count}}} could not be deleted.',
    '{{{count}}} ließen sich nicht löschen.',
  ),
  LBL_ACTIONS_MASS_EMAIL_EMPTY: texts(
    'No valid email found in the selected records',
    'Keiner der Einträge hat eine gültige E-Mail-Adresse',
  ),
  TPL_MASSDELETE_SUCCESS: texts('{{{num}}} deleted.', '{{{num}}} gelöscht.'),
  TPL_MASSUPDATE_WARNING_PERMISSION: texts(
    '{{{remain}}} left as they are: you may not change them.',
    '{{{remain}}} unverändert: Sie dürfen sie nicht ändern.',
  ),
  LBL_MOBILE_SWITCH_DOC_LIST: texts(
    'Switch between merges and templates',
    'Zwischen Dokumenten und Vorlagen wechseln',
  ),
  LBL_EXPORT_CSV: texts('Export CSV', 'Als CSV ausgeben'),
  LBL_ERR_EXPORTING_CSV: texts('Export failed', 'Die Ausgabe ist gescheitert'),
  LBL_ERR_SHOW_ON_MAP: texts(
    'Failed to open map for selected records.',
    'Die Einträge lassen sich nicht auf der Karte zeigen.',
  ),
  LBL_ERR_EXPORT_ALL: texts(
    'Failed fetching data for selected records, please retry',
    'Die Einträge konnten nicht geladen werden. Bitte noch einmal versuchen.',
  ),
};
