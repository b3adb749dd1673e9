import { app } from '../../framework/app';
import { type NativeError, onNativeError } from '../device/native-errors';
import { hubHandlers } from './hub-handlers';

/** Functions that the native side of the app, and extensions, call by name. */
export function publishGlobals(): void {
  Object.assign(window, {
    alert: (message: string, options?: object) => app.dialogs.showAlert(message, options),
    onNativeError: (error: NativeError, callback?: () => void) => onNativeError(error, callback),
    shouldRotateToOrientation,
    callStateChanged: (calls: string) => app.telephony.callStateChanged(JSON.parse(calls)),
    tarvoAppEventHandlerContext: hubHandlers,
  });
}

/** The app turns with the device, but not upside down. */
export function shouldRotateToOrientation(angle: number): boolean {
  return angle !== 180;
}
