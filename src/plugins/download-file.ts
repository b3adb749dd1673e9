import { app } from '../framework/app';
import { isServerAddress } from '../framework/utils/urls';
import { callNative, hasNativeBridge } from './native-bridge';
import { reportViewerError } from './viewer-errors';

/** Saves what lies at an address among the device's downloads. */
export async function downloadFile(url: string): Promise<void> {
  if (!hasNativeBridge()) {
    app.api.fileDownload(url);
    return;
  }
  const oauthToken = (isServerAddress(url) && app.api.getOAuthToken()) || '';
  try {
    await callNative('FileViewerPlugin', 'xhrDownloadFile', { url, oauthToken });
  } catch (error) {
    reportViewerError(error);
  }
}
