import type { ModuleMetadata } from '../metadata-types';
import { defineFields } from './record-fields';
import { defineView } from './views';

/** A screen of the app that shows all of its fields, in their order. */
function defineScreen(
  name: string,
  _hash: string,
  definitions: Parameters<typeof defineFields>[0],
): ModuleMetadata {
  const fields = defineFields(definitions);
  return { _hash, fields, views: { [name]: defineView(...Object.keys(fields)) }, layouts: {} };
}

/** The fields of the login screen. */
export const login = defineScreen('login', 'LoginHash', {
  username: { type: 'base', vname: 'LBL_LOGIN_USERNAME', required: true },
  password: { type: 'password', vname: 'LBL_LOGIN_PASSWORD', required: true },
});

/** The app and server details on the about screen. */
export const about = defineScreen('about', 'AboutHash', {
  app_version: { type: 'base', vname: 'LBL_MOBILE_APP_VERSION' },
  sdk_version: { type: 'base', vname: 'LBL_MOBILE_SDK_VERSION' },
  server_version: { type: 'base', vname: 'LBL_MOBILE_SERVER_VERSION' },
  server_url: { type: 'url', vname: 'LBL_MOBILE_SERVER_URL' },
  support_email: { type: 'url', vname: 'LBL_MOBILE_FEEDBACK' },
  support_website: { type: 'url', vname: 'LBL_MOBILE_SUPPORT' },
  release_note: { type: 'url', vname: 'LBL_MOBILE_RELEASE_NOTE_ALL' },
  user_guide: { type: 'url', vname: 'LBL_MOBILE_USER_GUIDE_ALL' },
});

/** The user's settings. One of the type "bool" becomes a switch. The screen adds the start screen, and the phone's switches. */
export const settings = defineScreen('settings', 'SettingsHash', {
  fontSize: {
    type: 'enum',
    vname: 'LBL_MOBILE_FONT_SIZE',
    options: {
      tiny: 'LBL_FONTSIZE_TINY',
      small: 'LBL_FONTSIZE_SMALL',
      normal: 'LBL_FONTSIZE_NORMAL',
      large: 'LBL_FONTSIZE_LARGE',
      larger: 'LBL_FONTSIZE_LARGER',
      huge: 'LBL_FONTSIZE_HUGE',
      extra_huge: 'LBL_FONTSIZE_EXTRA_HUGE',
    },
  },
  language: { type: 'enum', vname: 'LBL_MOBILE_LANGUAGE', options: 'available_language_dom' },
  colorTheme: {
    type: 'enum',
    vname: 'LBL_MOBILE_COLOR_THEME',
    options: { 0: 'LBL_MOBILE_THEME_SYSTEM', 1: 'LBL_MOBILE_THEME_LIGHT', 2: 'LBL_MOBILE_THEME_DARK' },
  },
  emailClient: {
    type: 'enum',
    vname: 'LBL_MOBILE_EMAIL_CLIENT',
    options: { korvel: 'LBL_MOBILE_EMAIL_IN_APP', external: 'LBL_MOBILE_EMAIL_PHONE' },
  },
  mapsApp: { type: 'enum', vname: 'LBL_MOBILE_MAPS_APP' },
  logging: {
    type: 'enum',
    vname: 'LBL_MOBILE_LOG_LEVEL',
    options: { dev: 'dev', prod: 'prod', error: 'error' },
  },
});
