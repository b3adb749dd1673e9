import { getRestPath } from '../framework/api/urls';
import { app } from '../framework/app';
import type { DocumentEntry } from '../framework/records/documents/document-entries';
import { _normalizeUrl, isServerAddress } from '../framework/utils/urls';

/** A document to show: a file of a record, or one that the app has created or downloaded. */
export interface OpenedDocument extends Partial<DocumentEntry> {
  /** Deletes the file viewer's copy when the document is closed. */
  deleteOnClose?: boolean;
  /** If false, the address is used unchanged, and a cached response is fine. */
  noCache?: boolean;
}

const GUID = /\w{8}(-\w{4}){3}-\w{12}/;

/** Returns the only document, or lets the user choose one. Undefined if the user cancels. */
export async function chooseDocument(
  documents: Record<string, OpenedDocument>[],
): Promise<OpenedDocument | undefined> {
  const entries = documents.flatMap((document) => Object.entries(document));
  if (entries.length < 2) return entries[0]?.[1];
  // A file without a name is labeled with an id, which means nothing to the user.
  const labels = entries.map(([label], index) =>
    label.replace(GUID, `${app.lang.get('LBL_MOBILE_DOC')} ${index + 1}`),
  );
  const title = app.lang.get('LBL_MOBILE_CHOOSE_DOC');
  const index = await app.dialogs.showActionSheet(labels, { title });
  return index === undefined ? undefined : entries[index]?.[1];
}

/** Completes the address of a document, including the tokens that the server expects in it. */
export function prepareDocument(document: OpenedDocument): OpenedDocument {
  if (document.fsEntry || !document.url) return { ...document };
  const url = fillTokens(_normalizeUrl(document.url));
  if (document.noCache === false) return { ...document, url };
  return { ...document, url: bypassCache(url), noCache: false };
}

/**
 * The address of a file on the server that is too large for the page. It has no tokens, because they would end up in histories
 * and logs. Undefined for links, which the browser opens.
 */
export function findLargeFile({ openExternally, fsEntry, url = '' }: OpenedDocument): string | undefined {
  if (!openExternally || fsEntry || !isServerAddress(url) || !getRestPath(url)) return undefined;
  return url.replace(/(?<=[?&])(download|oauth)_token=[^&#]*&?/g, '').replace(/[?&]$/, '');
}

/**
 * Other users can enter addresses too. An address on another server would receive the tokens of every user who opens
 * it.
 */
function fillTokens(url: string): string {
  if (!isServerAddress(url)) return url;
  return url
    .replace('{download_token}', () => app.api.getDownloadToken() ?? '')
    .replace('{oauth_token}', () => app.api.getOAuthToken() ?? '');
}

function bypassCache(url: string): string {
  const [address = ''] = url.split('#');
  return `${address}${address.includes('?') ? '&' : '?'}__ts=${Date.now()}`;
}

/** The token to send with the download, if the document is on the server. */
export function getTokenFor({ oauth, url = '' }: OpenedDocument): string | undefined {
  return (oauth && isServerAddress(url) && app.api.getOAuthToken()) || undefined;
}
