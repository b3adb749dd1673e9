import { awaitAnswer } from '../../framework/api/await-answer';
import { getRestPath } from '../../framework/api/urls';
import { app } from '../../framework/app';
import type { FileEntry } from '../../framework/records/documents/document-entries';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';

/** Where the page loads a picture from. */
export interface PictureSource {
  url: string;
  /** The picture exists but isn't on this device. A later attempt can find it. */
  isMissing: boolean;
}

/** Finds a record's picture on the server, or on the device while the app works with its local data. */
export async function findStoredPicture(
  record: TarvoBean,
  field: string,
  screen: string,
): Promise<PictureSource> {
  const path = { module: record.module, id: record.id ?? '' };
  const options = { field, isContentRequired: app.platform.ios, iframe: false };
  const answer = await awaitAnswer((callbacks) => app.api.file('read', path, undefined, callbacks, options));
  const entry: FileEntry = membersOf(membersOf(answer)[field]);
  const url = getStoredFileUrl(entry) ?? getServerUrl(entry, String(record.get(field)));
  return { url: url ?? `img/offline-${screen}.svg`, isMissing: url === undefined };
}

/** The URL of a file on the device. An iPhone only returns the content together with the file. */
function getStoredFileUrl({ fsEntry, type, uri }: FileEntry): string | undefined {
  const stored = membersOf(fsEntry);
  if (stored.binary instanceof ArrayBuffer || stored.binary instanceof Blob) {
    return URL.createObjectURL(new Blob([stored.binary], { type }));
  }
  return [uri, stored.uri].map((each) => String(each ?? '')).find((each) => each.startsWith('file:'));
}

function getServerUrl({ uri = '', oauth }: FileEntry, value: string): string | undefined {
  const path = getRestPath(uri);
  if (!path) return undefined;
  // A new picture has a new value, so its URL isn't cached yet.
  const address = `${app.api.serverUrl}/${path}?platform=${app.config.platform}&_id=${encodeURIComponent(value)}`;
  const downloadToken = app.api.getDownloadToken();
  if (!downloadToken) return `${address}&oauth_token=${app.api.getOAuthToken()}`;
  return oauth ? address : `${address}&download_token=${downloadToken}`;
}
