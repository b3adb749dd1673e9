import { openDownload } from '../framework/api/downloads';
import { HttpError } from '../framework/api/http-error';
import { app } from '../framework/app';
import { isServerAddress } from '../framework/utils/urls';
import { callNative, hasNativeBridge } from './native-bridge';
import { reportViewerError } from './viewer-errors';

const NOTICE = 'download_doc';

/**
 * Saves a file to the device's downloads. Pass the address as a function if it contains a token. `report` shows errors
 * to the user.
 */
export async function downloadFile(
  address: string | (() => string),
  report: (error: unknown) => void = reportViewerError,
): Promise<void> {
  if (!(await prepareTokens())) return;
  const url = typeof address === 'string' ? address : address();
  const isOnServer = isServerAddress(url);
  try {
    if (hasNativeBridge()) {
      const oauthToken = (isOnServer && app.api.getOAuthToken()) || '';
      await callNative('FileViewerPlugin', 'xhrDownloadFile', { url, oauthToken });
    } else if (isOnServer) saveFile(await fetchFile(url));
    else openDownload(url);
  } catch (error) {
    report(error);
  }
}

/** Names a file while it is being downloaded. With `autoClose`, the message can end before the download. */
export async function showDownload(
  filename: string | undefined,
  download: () => Promise<void>,
  { autoClose = false } = {},
): Promise<void> {
  const messages = app.lang.get('LBL_MOBILE_DOWNLOAD_STARTED', undefined, [filename]);
  app.alert.show(NOTICE, { level: 'info', messages, autoClose, closeable: false });
  try {
    await download();
  } finally {
    app.alert.dismiss(NOTICE);
  }
}

/** Makes sure that valid tokens are available for a download. Returns false if not; the user was told the reason. */
export async function prepareTokens(): Promise<boolean> {
  try {
    await app.api.renewExpiredTokens();
    return true;
  } catch (error) {
    if (!(error instanceof HttpError)) throw error;
    app.error.handleHttpError(error, undefined, { forceAlert: true });
    return false;
  }
}

/**
 * Loads a file from the server in a browser. If the browser opened the address itself, an error response would replace
 * the app's page. Calls `onData` whenever a piece has arrived.
 */
export async function fetchFile(
  url: string,
  fallbackName = 'download',
  { signal, onData }: { signal?: AbortSignal; onData?: () => void } = {},
): Promise<File> {
  const token = isServerAddress(url) && app.api.getOAuthToken();
  const headers: HeadersInit = token ? { 'OAuth-Token': token } : {};
  const answer = await fetch(url, { headers, signal }).catch(() => undefined);
  if (!answer || isForeignPage(answer)) throw createFailure({ errorCode: 4 });
  if (!answer.ok) throw createFailure({ errorCode: 1, httpErrorCode: answer.status });
  const watch = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, file) {
      onData?.();
      file.enqueue(piece);
    },
  });
  const content = await new Response(answer.body?.pipeThrough(watch), answer).blob().catch(() => {
    throw createFailure({ errorCode: 4 });
  });
  const name = readFileName(answer.headers.get('Content-Disposition')) || fallbackName;
  return new File([content], name, { type: content.type });
}

/** Describes a failed download as the phone's file viewer does. */
const createFailure = (reason: { errorCode: number; httpErrorCode?: number }) =>
  Object.assign(new Error(`The download has failed: ${JSON.stringify(reason)}`), reason);

/** A proxy or the sign-in page of a Wi-Fi has answered. The server names its files, also those that are pages. */
export function isForeignPage({ ok, headers }: Response): boolean {
  const isPage = headers.get('Content-Type')?.startsWith('text/html');
  return ok && Boolean(isPage) && !headers.has('Content-Disposition');
}

/** Lets the browser save a file. */
export function saveFile(file: File): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = file.name;
  link.click();
  // Keep the content until the download has started.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

/** The file name that the server suggests for a download. */
export function readFileName(disposition: string | null): string {
  // The name itself can have quotes, with or without a backslash.
  const [, mark, value = ''] = disposition?.match(/filename(\*?)=(".*?"(?=\s*(?:;|$))|[^;]*)/i) ?? [];
  // With the asterisk the name is encoded, and follows its character set and language: UTF-8'en'
  return mark
    ? decodeURIComponent(value.replace(/^[^']*'[^']*'/, ''))
    : readBytes(value.replace(/\\?"/g, '').trim());
}

/** Browsers read each byte of a header as a character, but servers write names in UTF-8. */
function readBytes(text: string): string {
  try {
    const bytes = Uint8Array.from(text, (character) => character.charCodeAt(0));
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return text;
  }
}
