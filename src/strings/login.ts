/** Signing in and out, the server's address, and the check of a finger or a face. */
export const login = {
  LBL_LOGIN_WELCOME: 'Welcome back',
  LBL_LOGIN_FIRST_WELCOME: 'Welcome',
  LBL_LOGIN_USERNAME: 'Username',
  LBL_LOGIN_PASSWORD: 'Password',
  LBL_LOGIN_BUTTON_TITLE: 'Log In',
  LBL_LOGIN_WITH_BIOMETRY: 'Log in with {{{biometryType}}}',
  ERR_STORED_PASSWORD_REFUSED:
    'The server no longer accepts the password that is stored for {{{biometryType}}}. Enter your new password.',
  LBL_EXTERNAL_LOGIN_BUTTON_TITLE: 'Single Sign-On',
  LBL_LOGIN_PERMISSION_ABORTED:
    'You need to login and accept permissions to be able to work with KorvelCRM instance.',
  ERR_MOBILE_NO_TOKENS: 'Unable to get tokens.',
  ERR_MOBILE_INVALID_PASSWORD: 'Invalid password.',

  LBL_LOGIN_SETTINGS_HEADER: 'Login Settings',
  LBL_LOGIN_SETTINGS_INSTANCE_SETUP_TITLE: 'Set up your {{{brandName}}} instance',
  LBL_LOGIN_SETTINGS_INSTANCE_SETUP_DESC:
    'In order for the app to work, you will need to type in the URL of the {{{brandName}}} instance. If you do not have the instance URL, please contact your administrator.',
  LBL_MOBILE_SERVER_URL: 'Server URL',
  LBL_USE_HTTPS: 'Use secure connection',
  LBL_UPDATE: 'Update',
  LBL_MDM_CONFIRM_CHANGE:
    'Application configuration has changed from Mobile Device Manager. Please re-login to apply changes.',
  LBL_RECONFIGURE_LOGIN_SETTINGS_CONFIRM: 'Login settings have been reconfigured.',
  ERR_MOBILE_LINK_REFUSED:
    'The link leads to a server that this app may not use. You still sign in at the same server as before.',
  LBL_LATER: 'Later',
  ERR_MOBILE_HTTPS_CONNECTION_FAILED_LOGIN:
    'Server does not support secure connection. Please turn off secure connection.',
  ERR_MOBILE_HTTP_CONNECTION_FAILED_LOGIN:
    'Server supports secure connection. Please turn on secure connection.',
  ERR_MOBILE_HTTP_CONNECTION_USE_MSG: 'Your connection is not secure. Contact your administrator.',

  LBL_FACEID: 'Face ID',
  LBL_TOUCHID: 'Touch ID',
  LBL_ENABLE: 'Enable',
  LBL_SKIP: 'Skip',
  LBL_ENABLE_TOUCHID: 'Enable {{{biometryType}}}',
  LBL_SETUP_TOUCHID: 'Setup {{{biometryType}}}',
  LBL_TOUCH_ID_AUTHENTICATE_SUBTITLE: 'Sign in using your finger',
  LBL_TOUCH_ID_DISCLAIMER:
    'Using {{{biometryType}}} with {{{brandName}}} will allow you to use your biometric identifier instead of entering your password to access {{{brandName}}}.',
  LBL_TOUCH_ID_ENABLE_CONFIRM_MSG: ' Would you like to proceed with {{{biometryType}}}?',
  LBL_TOUCH_ID_ENTER_PASSWORD_TITLE: 'Enter {{{brandName}}} Password to Enable {{{biometryType}}}',
  LBL_TOUCH_ID_NOT_ENROLLED_MSG:
    '{{{biometryType}}} is not set up on your device. \n\nGo to your device settings to set up {{{biometryType}}}. Once set up, enable {{{biometryType}}} for {{{brandName}}} in Main Menu > Settings.',
};
