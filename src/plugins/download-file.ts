import { HttpError } from '../framework/api/http-error';
import { app } from '../framework/app';
import { isServerAddress } from '../framework/utils/urls';
import { callNative, hasNativeBridge } from './native-bridge';
import { reportViewerError } from './viewer-errors';

/**
 * Saves what lies at an address among the device's downloads. An address with a token in it is given as a function.
 * `report` tells the user of a failure.
 */
export async function downloadFile(
  address: string | (() => string),
  report: (error: unknown) => void = reportViewerError,
): Promise<void> {
  if (!hasNativeBridge()) {
    app.api.fileDownload(address);
    return;
  }
  if (!(await prepareTokens())) return;
  const url = typeof address === 'string' ? address : address();
  const oauthToken = (isServerAddress(url) && app.api.getOAuthToken()) || '';
  try {
    await callNative('FileViewerPlugin', 'xhrDownloadFile', { url, oauthToken });
  } catch (error) {
    report(error);
  }
}

/** Makes sure that a download can take valid tokens along. False: there are none, and the user has heard why. */
export async function prepareTokens(): Promise<boolean> {
  try {
    await app.api.renewExpiredTokens();
    return true;
  } catch (error) {
    if (!(error instanceof HttpError)) throw error;
    app.error.handleHttpError(error);
    return false;
  }
}
