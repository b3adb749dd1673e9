import { texts } from '../../modules/texts.ts';

/** The names of callers. */
export const callerLabels = {
  LBL_CALLER_ID: texts('Caller ID', 'Anrufernamen'),
  LBL_CALLER_ID_SETUP_HINT_IOS: texts(
    "See who calls: your phone can show the names of your contacts and leads.\n\nAllow it in your phone's settings, under Phone, Call Blocking & Identification.",
    'Sehen Sie, wer anruft: Ihr Telefon kann die Namen Ihrer Kontakte und Interessenten anzeigen.\n\nErlauben Sie es in den Einstellungen des Telefons, unter Telefon, Anrufe blockieren und identifizieren.',
  ),
  LBL_CALLER_ID_SETUP_HINT_ANDROID: texts(
    'See who calls: your phone can show the names of your contacts and leads.\n\nIt will ask you to allow that.',
    'Sehen Sie, wer anruft: Ihr Telefon kann die Namen Ihrer Kontakte und Interessenten anzeigen.\n\nEs fragt Sie gleich, ob es das darf.',
  ),
  LBL_CALLER_ID_SETUP_ENABLE: texts('Enable', 'Einschalten'),
  LBL_CALLER_ID_SETUP_LATER_IN_SETTINGS: texts('Later in the settings', 'Später in den Einstellungen'),
  LBL_CALLER_ID_SETTINGS: texts('Caller ID Settings', 'Anrufernamen'),
  LBL_CALLER_ID_ENABLED: texts('Caller ID Enabled', 'Anrufernamen sind an'),
  LBL_CALLER_ID_DISABLED: texts('Caller ID Disabled', 'Anrufernamen sind aus'),
  LBL_CALLER_ID_ENABLED_TEXT: texts(
    'On incoming calls, the name of the contact or lead that matches the phone number is displayed.',
    'Bei einem Anruf steht der Name des Kontakts oder Interessenten da, dem die Nummer gehört.',
  ),
  LBL_CALLER_ID_SETTINGS_HINT_IOS: texts(
    "Allow {{{brandName}}} to name callers in your phone's settings, under Phone, Call Blocking & Identification.",
    'Erlauben Sie {{{brandName}}} in den Einstellungen des Telefons, Anrufer zu nennen, unter Telefon, Anrufe blockieren und identifizieren.',
  ),
  LBL_CALLER_ID_SETTINGS_HINT_ANDROID: texts(
    "Allow {{{brandName}}} to name callers in your phone's settings.",
    'Erlauben Sie {{{brandName}}} in den Einstellungen des Telefons, Anrufer zu nennen.',
  ),
  LBL_CALLER_ID_GO_TO_SETTINGS: texts('Go to Settings', 'Zu den Einstellungen'),
  LBL_CALLER_ID_SYNC_HINT: texts(
    'Check for changes to contact information from records (e.g., Contacts, Leads) in your Korvel instance.',
    'Holt geänderte Namen und Nummern von Kontakten und Interessenten.',
  ),
  LBL_CALLER_ID_SYNC: texts('Sync Record Data', 'Jetzt abgleichen'),
  LBL_CALLER_ID_FETCHING: texts('Syncing…', 'Wird abgeglichen ...'),
  LBL_CALLER_ID_FETCH_ALL: texts('Resync all records', 'Alles neu holen'),
  LBL_CALLER_ID_FETCH_NEW: texts('Check for record updates', 'Nur Geändertes holen'),
  LBL_CALLER_ID_NOT_ENABLED: texts(
    'Caller Id must be enabled in system settings before synchronization.',
    'Erlauben Sie erst in den Einstellungen des Telefons, Anrufer zu nennen.',
  ),
  LBL_MOBILE_LAST_SYNC: texts('Last Sync', 'Letzter Abgleich'),
  LBL_NEVER: texts('Never', 'Nie'),
};
