import { app } from '../framework/app';
import { getTokenFor, type OpenedDocument } from './documents';
import { callNative } from './native-bridge';
import type { ViewedFile } from './native-calls';
import { reportViewerError } from './viewer-errors';

/** Fetches a document and shows it with the phone's file viewer. */
export async function viewDocument(document: OpenedDocument): Promise<void> {
  const isLocal = Boolean(document.fsEntry);
  const isOnline = app.tarvo.utils.isOnline();
  if (!isLocal && !isOnline) {
    warnOffline();
    return;
  }
  const file: ViewedFile = { ...document, oauthToken: getTokenFor(document) };
  try {
    if (!isLocal) await callNative('FileViewerPlugin', 'downloadFile', file);
    // An iPhone's viewer has a button for sharing.
    const action = app.platform.android && isOnline ? await chooseAction() : 'view';
    if (action === 'view') {
      const deleteOnClose = document.deleteOnClose || !isLocal;
      await callNative('FileViewerPlugin', 'view', { ...file, deleteOnClose });
    } else if (action === 'share') {
      await callNative('FileViewerPlugin', 'share', file);
    } else if (!isLocal) {
      app.deviceServices.removeCachedDoc(document);
    }
  } catch (error) {
    if (reportViewerError(error) && document.url) app.deviceServices._browseWebPage(document.url);
  }
}

function chooseAction(): Promise<'view' | 'share' | undefined> {
  const labels = ['LBL_VIEW_BUTTON', 'LBL_RECORD_SHARE_BUTTON'].map((label) => app.lang.get(label));
  return new Promise((resolve) => {
    app.dialogs.showActionSheet(labels, {
      onSelectCb: (index) => resolve(index === 0 ? 'view' : 'share'),
      onCancelCb: () => resolve(undefined),
    });
  });
}

function warnOffline(): void {
  const messages = app.lang.get('LBL_OPERATION_NOT_AVAILABLE_OFFLINE');
  app.alert.show('multi_attach', { level: 'warning', messages, autoClose: true });
}
