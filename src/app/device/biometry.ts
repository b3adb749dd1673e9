import { app } from '../../framework/app';

/** How the phone recognizes its user, for texts about it. */
export type Biometry = {
  biometryType: string;
  biometryIcon: string;
  brandName: string;
};

export function getBiometry(): Biometry {
  const { brandName } = app.config;
  return app.clientInfo.device.faceIdSupported
    ? { biometryType: app.lang.get('LBL_FACEID'), biometryIcon: 'icon icon-face-id', brandName }
    : { biometryType: app.lang.get('LBL_TOUCHID'), biometryIcon: 'icon icon-touch-id', brandName };
}
