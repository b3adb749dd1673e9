/** What went wrong with the sign-in, the connection, the server or a part of the screen. */
export const errors = {
  LBL_ERROR: 'Error',
  ERR_ASSIGNTO_ACTION: 'The record could not be assigned: the user was not found.',
  ERR_CONTACT_TECH_SUPPORT: 'Please contact technical support.',

  ERR_MOBILE_INVALID_CREDS: 'Invalid username or password.',
  ERR_MOBILE_SESSION_EXPIRED: 'Your session expired.',
  ERR_MOBILE_NOT_AUTHORIZED: 'Access not authorized.',
  ERR_MOBILE_SSO_NOT_CONFIGURED:
    'The Korvel instance at the provided URL is not configured for Single Sign-On. Please turn off Single Sign-On or contact your administrator for assistance.',

  ERR_MOBILE_NOT_FOUND: 'Resource not found.',
  ERR_MOBILE_NOT_FOUND_LOGIN: 'No {{{brandName}}} instance found at the provided URL (error {{{code}}}).',
  ERR_PAGE_WITHOUT_SERVER:
    'This page has no {{{brandName}}} server yet. An administrator can set "siteUrl" in the settings of the page.',
  ERR_MOBILE_TIMEOUT: 'Server is not responding.',
  ERR_MOBILE_INTERNAL: 'Internal error ({{{code}}}). Please try again later.',
  ERR_MOBILE_SERVER_BUSY: 'The server is busy. Please try again later.',
  ERR_MOBILE_FILE_TOO_LARGE: 'The file is too large for the server.',
  ERR_MOBILE_INTERNET_UNAVAILABLE: 'Internet connection unavailable.',
  WARN_MOBILE_INTERNET_UNAVAILABLE: 'Network is unavailable. You can still use the app while offline',

  // What the phone's browser and file viewer fail with
  ERR_MOBILE_BROWSER_NOT_AUTHORIZED: 'You are not authorized to open this page.',
  ERR_MOBILE_BROWSER_FORBIDDEN: 'Access to this page is forbidden.',
  ERR_MOBILE_BROWSER_PAGE_NOT_FOUND: 'The page was not found.',
  ERR_MOBILE_BROWSER_INTERNAL_SERVER_ERROR: 'The server has failed to open the page.',
  ERR_MOBILE_BROWSER_SERVICE_UNAVAILABLE: 'The page is not available now. Please try again later.',
  ERR_MOBILE_GENERIC_NATIVE_ERROR: 'Your device could not do this.',

  ERR_SYNC_FAILED: 'Unable to sync with server',
  LBL_MOBILE_META_SYNC_FAILED: 'Unable to sync with server.',
  LBL_MOBILE_META_SYNC_FAILED_RETRY: 'Unable to sync with server. Retry',
  LBL_MOBILE_RELOGIN_BUTTON: 'Re-login',
  ERR_MOBILE_METADATA_RELOAD:
    "An admin has made configuration changes in your Korvel instance. Press OK to sync your app's configuration with the server.",
  ERR_SERVER_FLAVOR_INCOMPATIBLE:
    'Incompatible server flavor: {{{flavor}}}. Supported flavors: {{{supportedFlavors}}}.',
  ERR_SERVER_VERSION_INCOMPATIBLE:
    'Incompatible server version: {{{version}}}. Minimum required version: {{{minVersion}}}.',
  ERR_MOBILE_INCOMPATIBLE_CLIENT_VERSION:
    'Your app is outdated and is no longer compatible with the {{{brandName}}} instance you are connecting to. Do you want to download the new version from App Store?',
  ERR_MOBILE_INCOMPATIBLE_CLIENT_VERSION_UPDATE:
    'Your app is outdated and is no longer compatible with the {{{brandName}}} instance you are connecting to. Do you want to update it?',

  ERROR_LOAD_SCREEN: 'This screen could not be loaded.',
  ERR_ACCESS_SPECIFIC_MODULE: 'You do not have access to {{{module}}}.',
  ERR_MOBILE_DASHBOARDS_FETCHING: 'Failed to load dashboards from server',
  ERR_MOBILE_CONFLICT:
    'Someone has edited the same record on the server. Confirm to auto-merge your changes or reject to discard them.',
  ERR_MOBILE_OTHER_VALUES: 'The server already has something else here: {{{fields}}}. What should stay?',
  ERROR_RECURRENCE_EVENT_PARAMS: 'Invalid recurrence settings',

  // {0} takes the name of the field or module that is not shown.
  ERR_RENDER_FAILED_TITLE: 'Unable to show this screen',
  ERR_RENDER_FAILED_MSG: 'A part of {0} could not be shown.',
  ERR_RENDER_SCREEN_FAILED_MSG: 'A part of this screen could not be shown.',
  ERR_RENDER_FIELD_FAILED_TITLE: 'Unable to show a field',
  ERR_RENDER_FIELD_FAILED_MSG: 'The field {0} could not be shown.',
  ERR_NO_VIEW_ACCESS_TITLE: 'No access',
  ERR_NO_VIEW_ACCESS_MSG: 'You do not have access to this view of {0}.',
  ERR_LAYOUT_RENDER_TITLE: 'Unable to show this screen',
  ERR_LAYOUT_RENDER_MSG: 'The screen of {0} could not be shown.',
};
