import { texts } from '../../modules/texts.ts';

/** The calendar, and how calls and meetings repeat. */
export const calendar = {
  LBL_MOBILE_CALENDAR: texts('Calendar', 'Kalender'),
  LBL_MOBILE_CALENDAR_TODAY: texts('Today', 'Heute'),
  LBL_MOBILE_CALENDAR_CREATE_TITLE: texts('Schedule an activity', 'Was möchten Sie planen?'),
  LBL_MOBILE_CALENDAR_CREATE_MSG: texts('Add {{{moduleName}}}', 'Neu: {{{moduleName}}}'),
  LBL_MOBILE_CALENDAR_EVENT_ALL_DAY: texts('All day', 'Ganztägig'),
  LBL_MOBILE_CALENDAR_DURATION_HR_MIN: texts(
    '{{{hours}}}h:{{{minutes}}} mins',
    '{{{hours}}} Std. {{{minutes}}} Min.',
  ),
  LBL_MOBILE_CALENDAR_DURATION_HR: texts('{{{hours}}} Hrs', '{{{hours}}} Std.'),
  LBL_MOBILE_CALENDAR_DURATION_MIN: texts('{{{minutes}}} Mins', '{{{minutes}}} Min.'),
  LBL_MOBILE_CALENDAR_SETTINGS: texts('Calendar Settings', 'Kalender einrichten'),
  LBL_MOBILE_CALENDAR_WEEK_START: texts('Week start day', 'Erster Tag der Woche'),
  LBL_MOBILE_CALENDAR_MODULES: texts('Events to display', 'Angezeigte Termine'),
  LBL_MOBILE_CALENDAR_ERROR_NO_MODULE: texts(
    'Please enable at least one event type.',
    'Bitte mindestens eine Art von Terminen einschalten.',
  ),
  LBL_MOBILE_CALENDAR_INITIALIZATION_ERROR: texts(
    'Failed to load Calendars.',
    'Die Kalender konnten nicht geladen werden.',
  ),
  LBL_MOBILE_CALENDAR_NEEDS_CONNECTION: texts(
    'The calendar needs a connection.',
    'Der Kalender braucht eine Verbindung.',
  ),
  LBL_MOBILE_CALENDAR_MAY_HAVE_CHANGED: texts(
    'No connection: activities may have changed.',
    'Keine Verbindung: Termine können sich geändert haben.',
  ),
  LBL_MOBILE_CALENDAR_DAY_NEEDS_CONNECTION: texts(
    'Shown when there is a connection',
    'Wird angezeigt, sobald es eine Verbindung gibt',
  ),
  LBL_MOBILE_CALENDAR_INCOMPLETE: texts(
    'Some activities could not be loaded: {{{modules}}}',
    'Nicht alles konnte geladen werden: {{{modules}}}',
  ),
  ERR_MOBILE_CALENDAR_DAY_NOT_LOADED: texts(
    'This day could not be loaded.',
    'Dieser Tag konnte nicht geladen werden.',
  ),
  LBL_MOBILE_CALENDAR_DAY: texts('Show a day', 'Einen Tag zeigen'),
  LBL_MOBILE_CALENDAR_AGENDA: texts('Show all days', 'Alle Tage zeigen'),
  LBL_CALENDAR_MY_CALENDARS: texts('My calendars', 'Meine Kalender'),
  LBL_CALENDAR_OTHER_CALENDARS: texts('Other calendars', 'Weitere Kalender'),
  LBL_SEARCH_AND_SELECT: texts('Search and select {{{module}}}', '{{{module}}} suchen und auswählen'),
  LBL_ALL_MODULES: texts('All Modules', 'Alle Module'),

  LBL_REPEAT_TYPE: texts('Repeats', 'Wiederholung'),
  LBL_REPEAT_END_TYPES: texts('Repeat', 'Wiederholen'),
  LBL_RECURRENCE_ADD: texts('Configure', 'Einrichten'),
  ERROR_INTERVAL_INVALID: texts(
    'Repeat interval must be between 1 and 99',
    'Der Abstand muss zwischen 1 und 99 liegen',
  ),
  ERROR_RECURRENCE_EVENT_PARAMS: texts(
    'Invalid recurrence settings',
    'Diese Wiederholung ergibt keinen Termin',
  ),
  LBL_SEND_INVITE: texts('Send Invitations', 'Einladungen senden'),
  LBL_INVITEES: texts('Guests', 'Teilnehmer'),
};
