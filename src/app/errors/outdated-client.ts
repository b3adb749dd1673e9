import { app } from '../../framework/app';
import { exclusive } from '../../framework/utils/exclusive';
import { callNative, hasNativeBridge } from '../../plugins/native-bridge';
import { logError } from '../logger';
import { describeFailure, showErrorAlert } from './error-alerts';
import { returnToLogin } from './return-to-login';

/**
 * Tells the user that the app is too old for the server, and offers the download if the phone knows its address. Every
 * request fails then, also those in the background, but the user is only asked once.
 */
export const offerUpdate = exclusive(async () => {
  const address = await findDownloadAddress();
  if (!address) {
    showErrorAlert('incompatible_client', 'ERR_MOBILE_INCOMPATIBLE_CLIENT_VERSION', undefined, {
      autoClose: false,
    });
    return;
  }
  const isWanted = await app.dialogs.showConfirm(
    describeFailure('ERR_MOBILE_INCOMPATIBLE_CLIENT_VERSION_UPDATE'),
  );
  app.alert.dismissAlerts();
  if (isWanted) app.deviceServices.openUrl(address);
  returnToLogin();
});

async function findDownloadAddress(): Promise<string> {
  if (!hasNativeBridge()) return '';
  try {
    // An app that isn't from a store has no address.
    return String((await callNative('DeviceInfo', 'getNativeParam', 'appDownloadUrl')) ?? '');
  } catch (error) {
    logError(error);
    return '';
  }
}
