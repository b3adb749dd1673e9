import { app } from '../framework/app';
import type { DocumentEntry } from '../framework/records/documents/document-entries';
import { _normalizeUrl, isServerAddress } from '../framework/utils/urls';

/** A document to be shown: a file of a record, or one that the app has made or fetched. */
export interface OpenedDocument extends Partial<DocumentEntry> {
  /** The file viewer's copy is of no use once the document was read. */
  deleteOnClose?: boolean;
  /** False: the address is complete, and a kept answer is as good as a new one. */
  noCache?: boolean;
}

const GUID = /\w{8}(-\w{4}){3}-\w{12}/;

/** Gives the only document, or has the user choose one; nothing when the user doesn't want any. */
export async function chooseDocument(
  documents: Record<string, OpenedDocument>[],
): Promise<OpenedDocument | undefined> {
  const entries = documents.flatMap((document) => Object.entries(document));
  if (entries.length < 2) return entries[0]?.[1];
  // A file without a name of its own is known by an id, which tells the user nothing.
  const labels = entries.map(([label], index) =>
    label.replace(GUID, `${app.lang.get('LBL_MOBILE_DOC')} ${index + 1}`),
  );
  const title = app.lang.get('LBL_MOBILE_CHOOSE_DOC');
  const index = await app.dialogs.showActionSheet(labels, { title });
  return index === undefined ? undefined : entries[index]?.[1];
}

/** Completes the address of a document, with the tokens that the server wants in it. */
export function prepareDocument(document: OpenedDocument): OpenedDocument {
  if (document.fsEntry || !document.url) return { ...document };
  const url = fillTokens(_normalizeUrl(document.url));
  if (document.noCache === false) return { ...document, url };
  return { ...document, url: bypassCache(url), noCache: false };
}

/** Colleagues can write addresses too: one that leads elsewhere would collect the tokens of whoever opens it. */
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

/** The token that goes along with the download of a document, where the server gets it. */
export function getTokenFor({ oauth, url = '' }: OpenedDocument): string | undefined {
  return (oauth && isServerAddress(url) && app.api.getOAuthToken()) || undefined;
}
