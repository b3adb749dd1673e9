import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';

/** Has the phone hide the app's contents while it is in the background, if the user wants that. */
export function setSecureModeState(): Promise<void> {
  const isSecure = app.loginManager.getSetting('isSecureModeEnabled');
  return callNative('DeviceInfo', 'setSecureModeState', isSecure ? '1' : '0');
}
