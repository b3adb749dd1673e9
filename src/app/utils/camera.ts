import { app } from '../../framework/app';
import { hasNativeBridge } from '../../plugins/native-bridge';

/** Permission states that the phone reports. */
const Access = { GRANTED: 0, DENIED: 1, PENDING: 2, UNKNOWN: 3 } as const;

let isWarningShown = false;

/** Returns whether the app may use the camera. If the user has denied access, explains once how to allow it. */
async function checkCameraAccess(): Promise<boolean> {
  if (!hasNativeBridge()) return true;
  const access = await new Promise<number>((resolve, reject) => {
    app.deviceServices._getNativeParam('cameraAccess', (error, value) => {
      if (error) reject(error);
      else resolve(Number(value));
    });
  });
  if (access === Access.DENIED && !isWarningShown) {
    isWarningShown = true;
    offerSettings();
  }
  return access === Access.GRANTED;
}

async function offerSettings(): Promise<void> {
  const { brandName } = app.config;
  const isWanted = await app.dialogs.showConfirm(
    app.lang.get('ERR_NO_CAMERA_PERMISSION_MSG', undefined, { brandName }),
    { title: app.lang.get('ERR_NO_PERMISSION_TITLE'), action: app.lang.get('LBL_MOBILE_SYSTEM_SETTINGS') },
  );
  if (isWanted) app.deviceServices.openSystemSettings();
}

export const camera = { Access, checkCameraAccess };
