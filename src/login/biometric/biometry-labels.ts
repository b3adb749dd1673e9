import { app } from '../../framework/app';

/** Names for texts about signing in with a finger or a face. */
export function getBiometryLabels(): { biometryType: string; brandName: string } {
  const label = app.clientInfo.device.faceIdSupported ? 'LBL_FACEID' : 'LBL_TOUCHID';
  return { biometryType: app.lang.get(label), brandName: app.config.brandName };
}
