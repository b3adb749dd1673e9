/** The names of callers. */
export const callerLabels = {
  LBL_CALLER_ID: 'Anrufernamen',
  LBL_CALLER_ID_SETUP_HINT_IOS:
    'Sehen Sie, wer anruft: Ihr Telefon kann die Namen Ihrer Kontakte und Leads anzeigen.\n\nErlauben Sie es in den Einstellungen des Telefons, unter Telefon, Anrufe blockieren und identifizieren.',
  LBL_CALLER_ID_SETUP_HINT_ANDROID:
    'Sehen Sie, wer anruft: Ihr Telefon kann die Namen Ihrer Kontakte und Leads anzeigen.\n\nEs fragt Sie gleich, ob es das darf.',
  LBL_CALLER_ID_SETUP_ENABLE: 'Einschalten',
  LBL_CALLER_ID_SETUP_LATER_IN_SETTINGS: 'Später in den Einstellungen',
  LBL_CALLER_ID_SETTINGS: 'Anrufernamen',
  LBL_CALLER_ID_ENABLED: 'Anrufernamen sind an',
  LBL_CALLER_ID_DISABLED: 'Anrufernamen sind aus',
  LBL_CALLER_ID_ENABLED_TEXT:
    'Bei einem Anruf steht der Name des Kontakts oder Leads da, dem die Nummer gehört.',
  LBL_CALLER_ID_SETTINGS_HINT_IOS:
    'Erlauben Sie {{{brandName}}} in den Einstellungen des Telefons, Anrufer zu nennen, unter Telefon, Anrufe blockieren und identifizieren.',
  LBL_CALLER_ID_SETTINGS_HINT_ANDROID:
    'Erlauben Sie {{{brandName}}} in den Einstellungen des Telefons, Anrufer zu nennen.',
  LBL_CALLER_ID_GO_TO_SETTINGS: 'Zu den Einstellungen',
  LBL_CALLER_ID_SYNC_HINT: 'Holt geänderte Namen und Nummern von Kontakten und Leads.',
  LBL_CALLER_ID_SYNC: 'Jetzt abgleichen',
  LBL_CALLER_ID_FETCHING: 'Wird abgeglichen ...',
  LBL_CALLER_ID_FETCH_ALL: 'Alles neu holen',
  LBL_CALLER_ID_FETCH_NEW: 'Nur Geändertes holen',
  LBL_CALLER_ID_NOT_ENABLED: 'Erlauben Sie erst in den Einstellungen des Telefons, Anrufer zu nennen.',
  LBL_MOBILE_LAST_SYNC: 'Letzter Abgleich',
  LBL_NEVER: 'Nie',
};
