import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';

/** Returns the user's choice, or the configured default. */
export function isSecureModeEnabled(): boolean {
  return app.loginManager.getSetting('isSecureModeEnabled') ?? app.config.nativeSecureModeDefaultState;
}

/** Tells the phone to hide the app's contents in the background, if the user wants that. */
export async function setSecureModeState(): Promise<void> {
  if (!app.isNative) return;
  await callNative('DeviceInfo', 'setSecureModeState', isSecureModeEnabled() ? '1' : '0');
}
