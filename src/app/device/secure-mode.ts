import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';

/** As the user has chosen, else as the app is set up. */
export function isSecureModeEnabled(): boolean {
  return app.loginManager.getSetting('isSecureModeEnabled') ?? app.config.nativeSecureModeDefaultState;
}

/** Has the phone hide the app's contents while it is in the background, if the user wants that. */
export async function setSecureModeState(): Promise<void> {
  if (!app.isNative) return;
  await callNative('DeviceInfo', 'setSecureModeState', isSecureModeEnabled() ? '1' : '0');
}
