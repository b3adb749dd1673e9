import { HttpError } from '../framework/api/http-error';
import { app } from '../framework/app';
import { isServerAddress } from '../framework/utils/urls';
import { callNative, hasNativeBridge } from './native-bridge';
import { reportViewerError } from './viewer-errors';

/**
 * Saves a file to the device's downloads. Pass the address as a function if it contains a token. `report` shows errors
 * to the user.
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

/** Makes sure that valid tokens are available for a download. Returns false if not; the user was told the reason. */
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
