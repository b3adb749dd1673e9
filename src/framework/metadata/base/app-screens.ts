import type { ModuleMetadata } from '../metadata-types';
import { defineFields } from './record-fields';
import { defineView } from './views';

/** What the login screen asks for. */
export const login: ModuleMetadata = {
  _hash: 'LoginHash',
  fields: defineFields({
    username: { type: 'base', vname: 'LBL_LOGIN_USERNAME', required: true },
    password: { type: 'password', vname: 'LBL_LOGIN_PASSWORD', required: true },
  }),
  views: { login: defineView('username', 'password') },
  layouts: {},
};

/** What the about screen says of the app and the server. */
export const about: ModuleMetadata = {
  _hash: 'AboutHash',
  fields: defineFields({
    app_version: { type: 'base', vname: 'LBL_MOBILE_APP_VERSION' },
    sdk_version: { type: 'base', vname: 'LBL_MOBILE_SDK_VERSION' },
    server_version: { type: 'base', vname: 'LBL_MOBILE_SERVER_VERSION' },
    server_url: { type: 'url', vname: 'LBL_MOBILE_SERVER_URL' },
    support_email: { type: 'url', vname: 'LBL_MOBILE_FEEDBACK' },
    support_website: { type: 'url', vname: 'LBL_MOBILE_SUPPORT' },
    release_note: { type: 'url', vname: 'LBL_MOBILE_RELEASE_NOTE_ALL' },
    user_guide: { type: 'url', vname: 'LBL_MOBILE_USER_GUIDE_ALL' },
  }),
  views: {
    about: defineView(
      'app_version',
      'sdk_version',
      'server_version',
      'server_url',
      'support_email',
      'support_website',
      'release_note',
      'user_guide',
    ),
  },
  layouts: {},
};
