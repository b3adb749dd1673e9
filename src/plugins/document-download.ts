import { app } from '../framework/app';
import { isServerAddress } from '../framework/utils/urls';
import { getTokenFor, type OpenedDocument } from './documents';
import { reportViewerError } from './viewer-errors';

/**
 * File types that a browser shows without running any code. An attached web page would run with the rights of the app,
 * because it has the same origin.
 */
const SHOWN = /^(application\/pdf|image\/(avif|bmp|gif|jpeg|png|webp)|text\/plain)$/;

/** Shows a document in a new tab, or saves it. Documents on other servers are opened by the browser itself. */
export async function openInBrowser(opened: OpenedDocument): Promise<void> {
  const { fsEntry, url = '' } = opened;
  if (fsEntry instanceof Blob) hand(fsEntry, opened);
  else if (isServerAddress(url)) await download(url, opened);
  else app.deviceServices._browseUrl(url);
}

async function download(url: string, opened: OpenedDocument): Promise<void> {
  const token = getTokenFor(opened);
  const messages = app.lang.get('LBL_MOBILE_DOWNLOAD_STARTED', undefined, [opened.filename]);
  app.alert.show('download_doc', { level: 'info', messages, autoClose: true, closeable: false });
  try {
    const answer = await fetch(url, { headers: token ? { 'OAuth-Token': token } : {} });
    if (answer.ok) hand(await answer.blob(), opened);
    else reportViewerError({ errorCode: 1, httpErrorCode: answer.status });
  } catch {
    reportViewerError({ errorCode: 4 });
  } finally {
    app.alert.dismiss('download_doc');
  }
}

function hand(content: Blob, { filename = '', file_mime_type: type = content.type }: OpenedDocument): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([content], { type }));
  if (SHOWN.test(type)) Object.assign(link, { target: '_blank', rel: 'noopener' });
  else link.download = filename;
  link.click();
  // The new tab or the download needs the URL for a while.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
