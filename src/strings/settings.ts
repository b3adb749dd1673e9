/** What users choose for themselves: how the app looks and behaves. */
export const settings = {
  LBL_MOBILE_FONT_SIZE: 'Font Size',
  LBL_FONTSIZE_TINY: 'Tiny',
  LBL_FONTSIZE_SMALL: 'Small',
  LBL_FONTSIZE_NORMAL: 'Normal (default)',
  LBL_FONTSIZE_LARGE: 'Large',
  LBL_FONTSIZE_LARGER: 'Larger',
  LBL_FONTSIZE_HUGE: 'Huge',
  LBL_FONTSIZE_EXTRA_HUGE: 'Extra huge',
  LBL_MOBILE_LANGUAGE: 'Language',
  LBL_MOBILE_COLOR_THEME: 'Theme',
  LBL_MOBILE_THEME_SYSTEM: 'As on the phone',
  LBL_MOBILE_THEME_LIGHT: 'Light',
  LBL_MOBILE_THEME_DARK: 'Dark',
  LBL_MOBILE_EMAIL_CLIENT: 'Email App',
  LBL_MOBILE_EMAIL_IN_APP: 'This app',
  LBL_MOBILE_EMAIL_PHONE: "The phone's email app",
  LBL_MOBILE_LOG_LEVEL: 'Log Level',
  LBL_MOBILE_DEFAULT_VIEW: 'Start Screen',
  LBL_MOBILE_SPECIFIC_MODULE: 'Specific Module',
  LBL_MOBILE_DEFAULT_MODULE: 'Selected Module',
  LBL_MOBILE_SPECIFIC_DASHBOARD: 'Specific Dashboard',
  LBL_MOBILE_DEFAULT_DASHBOARD: 'Selected Dashboard',
  LBL_MOBILE_DEFAULT_DASHLET: 'Selected Dashlet',
  LBL_ALL_DASHLETS: 'All Dashlets',
  LBL_OFFLINE_MODE: 'Offline Mode',
  LBL_OFFLINE_ENABLE_PROMPT: 'Are you sure you want to turn on offline support?',
  LBL_OFFLINE_DISABLE_PROMPT:
    'Do you want to turn off offline support? All changes pending synchronization will be lost.',
  ERR_OFFLINE_NO_CONNECTION_ENABLE_ERROR: 'Failed to enable offline mode. Unable to reach the server.',
  LBL_SECURE_MODE: 'Enhanced Security Mode',
  LBL_SECURE_MODE_IOS_TEXT:
    'Enable this setting to hide the contents of Korvel Mobile when the app is in the background.',
  LBL_SECURE_MODE_ANDROID_TEXT:
    'Enable this setting to hide the contents of Korvel Mobile when the app is in the background and to prevent screenshots of the app at any time.',
  LBL_NOTIFICATIONS_CHANNEL: 'Updates',
  LBL_NOTIFICATIONS_COMMENTLOG_MISSING:
    'The Comment Log field has not been added to this layout by an administrator. Please contact your Korvel admin.',
  LBL_PUSH_NOTIFICATIONS_SETTINGS: 'Manage your push notifications',
  LBL_PUSH_NOTIFICATIONS_SETTINGS_FOOTER:
    "Control how notifications appear using your device's notification settings.",
  LBL_NOTIFICATION_ASSIGMENTS: 'Assignments',
  LBL_NOTIFICATION_ASSIGMENTS_DSC: 'Receive notifications when records are assigned to you.',
  LBL_NOTIFICATION_MENTIONS: 'Mentions',
  LBL_NOTIFICATION_MENTIONS_DSC: 'Receive notifications when you are mentioned in comment log entries.',

  // Names of callers
  LBL_CALLER_ID_SETUP_HINT_IOS:
    "See who calls: your phone can show the names of your contacts and leads.\n\nAllow it in your phone's settings, under Phone, Call Blocking & Identification.",
  LBL_CALLER_ID_SETUP_HINT_ANDROID:
    'See who calls: your phone can show the names of your contacts and leads.\n\nIt will ask you to allow that.',
  LBL_CALLER_ID_SETUP_ENABLE: 'Enable',
  LBL_CALLER_ID_SETUP_LATER_IN_SETTINGS: 'Later in the settings',
  LBL_CALLER_ID_SETTINGS: 'Caller ID Settings',
  LBL_CALLER_ID_ENABLED: 'Caller ID Enabled',
  LBL_CALLER_ID_DISABLED: 'Caller ID Disabled',
  LBL_CALLER_ID_ENABLED_TEXT:
    'On incoming calls, the name of the contact or lead that matches the phone number is displayed.',
  LBL_CALLER_ID_SETTINGS_HINT_IOS:
    "Allow {{{brandName}}} to name callers in your phone's settings, under Phone, Call Blocking & Identification.",
  LBL_CALLER_ID_SETTINGS_HINT_ANDROID: "Allow {{{brandName}}} to name callers in your phone's settings.",
  LBL_CALLER_ID_GO_TO_SETTINGS: 'Go to Settings',
  LBL_CALLER_ID_SYNC_HINT:
    'Check for changes to contact information from records (e.g., Contacts, Leads) in your Korvel instance.',
  LBL_CALLER_ID_SYNC: 'Sync Record Data',
  LBL_CALLER_ID_FETCHING: 'Syncing…',
  LBL_CALLER_ID_FETCH_ALL: 'Resync all records',
  LBL_CALLER_ID_FETCH_NEW: 'Check for record updates',
  LBL_CALLER_ID_NOT_ENABLED: 'Caller Id must be enabled in system settings before synchronization.',
  LBL_MOBILE_LAST_SYNC: 'Last Sync',
  LBL_NEVER: 'Never',
};
