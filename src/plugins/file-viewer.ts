import { app } from '../framework/app';
import { getTokenFor, type OpenedDocument } from './documents';
import { callNative } from './native-bridge';
import type { ViewedFile } from './native-calls';
import { reportViewerError } from './viewer-errors';

/** Downloads a document and shows it in the phone's file viewer. */
export async function viewDocument(document: OpenedDocument): Promise<void> {
  const isLocal = Boolean(document.fsEntry);
  const { isOnline, checkConnection } = app.tarvo.utils;
  if (!isLocal && !checkConnection('multi_attach')) return;
  // The viewer on iPhones has its own share button, so only ask on Android.
  const isAsked = app.platform.android && isOnline();
  const file: ViewedFile = { ...document, oauthToken: getTokenFor(document) };
  try {
    if (!isLocal) await callNative('FileViewerPlugin', 'downloadFile', file);
    const action = isAsked ? await chooseAction() : 'view';
    if (action === 'view') {
      const deleteOnClose = document.deleteOnClose || !isLocal;
      await callNative('FileViewerPlugin', 'view', { ...file, deleteOnClose });
    } else if (action === 'share') {
      await callNative('FileViewerPlugin', 'share', file);
    } else if (!isLocal) {
      app.deviceServices.removeCachedDoc(document);
    }
  } catch (error) {
    if (!reportViewerError(error) || !file.url) return;
    // The phone's own browser, which a button of the page would open, doesn't get the token.
    const options = { ...file, showBtnSafari: !file.oauthToken };
    callNative('InAppBrowser', 'showWebPage', file.url, options).catch(() => {});
  }
}

async function chooseAction(): Promise<'view' | 'share' | undefined> {
  const labels = ['LBL_VIEW_BUTTON', 'LBL_RECORD_SHARE_BUTTON'].map((label) => app.lang.get(label));
  const index = await app.dialogs.showActionSheet(labels);
  if (index === undefined) return undefined;
  return index === 0 ? 'view' : 'share';
}
