import { app } from '../framework/app';
import { isServerAddress } from '../framework/utils/urls';
import { getTokenFor, type OpenedDocument } from './documents';
import { isForeignPage, showDownload } from './download-file';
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
  else if (isServerAddress(url))
    await showDownload(opened.filename, () => download(url, opened), { autoClose: true });
  else app.deviceServices._browseUrl(url);
}

async function download(url: string, opened: OpenedDocument): Promise<void> {
  const token = getTokenFor(opened);
  try {
    const answer = await fetch(url, { headers: token ? { 'OAuth-Token': token } : {} });
    if (isForeignPage(answer)) reportViewerError({ errorCode: 4 });
    else if (answer.ok) hand(await answer.blob(), opened);
    else reportViewerError({ errorCode: 1, httpErrorCode: answer.status });
  } catch {
    reportViewerError({ errorCode: 4 });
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
