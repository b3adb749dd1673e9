import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';

/** Has the phone hide the app's contents while it is in the background, if the user wants that. */
export async function setSecureModeState(): Promise<void> {
  if (!app.isNative) return;
  const isSecure = app.loginManager.getSetting('isSecureModeEnabled');
  await callNative('DeviceInfo', 'setSecureModeState', isSecure ? '1' : '0');
}
