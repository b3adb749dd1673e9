import { app } from '../../framework/app';
import { lookUp } from '../../framework/metadata/look-up';
import { logError } from '../logger';

/** An error that a plugin of the phone reports. */
export interface NativeError {
  pluginName: string;
  code: string | number;
  description: string;
}

type LabelByCode = Record<string, string>;

const IGNORE = '__IGNORE__';

/** Messages for the user by error code. Codes of the platform's plugin take precedence over common ones. */
export const errorCodeMap: {
  default: LabelByCode;
  plugins: Record<string, Record<string, LabelByCode>>;
} = {
  default: {
    400: 'ERR_MOBILE_BROWSER_NOT_AUTHORIZED',
    401: 'ERR_MOBILE_BROWSER_NOT_AUTHORIZED',
    403: 'ERR_MOBILE_BROWSER_FORBIDDEN',
    404: 'ERR_MOBILE_BROWSER_PAGE_NOT_FOUND',
    500: 'ERR_MOBILE_BROWSER_INTERNAL_SERVER_ERROR',
    503: 'ERR_MOBILE_BROWSER_SERVICE_UNAVAILABLE',
  },
  plugins: {
    ios: {
      ChildBrowser: {
        102: 'ERR_MOBILE_FILE_NOT_SUPPORTED',
        204: IGNORE,
        '-1004': 'ERR_MOBILE_BROWSER_SERVICE_UNAVAILABLE',
      },
    },
    android: {
      ChildBrowser: { storage_unavailable: 'ERR_MOBILE_STORAGE_UNAVAILABLE' },
    },
  },
};

/** Shows the user an error of the phone, and calls back when they have closed the message. */
export function onNativeError(error: NativeError, callback?: () => void): void {
  const { pluginName, code, description } = error;
  const label = getErrorLabel(error, app.clientInfo.device.platform ?? '');
  if (label === IGNORE) return;
  logError(`Native error - ${pluginName}:${code}:${description}`);
  app.dialogs.showAlert(app.lang.get(label), { callback });
}

export function getErrorLabel({ pluginName, code }: NativeError, platform: string): string {
  const ofPlugin = lookUp(lookUp(errorCodeMap.plugins, platform), pluginName);
  return (
    lookUp(ofPlugin, String(code)) ??
    lookUp(errorCodeMap.default, String(code)) ??
    'ERR_MOBILE_GENERIC_NATIVE_ERROR'
  );
}
