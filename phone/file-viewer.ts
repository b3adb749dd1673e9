/*
 * Downloads documents into memory and shows or shares them in the phone's dialogs. Viewing and
 * sharing get their content from find, which prefers a downloaded copy and otherwise reads the
 * file system. The copies are lost when the page reloads.
 */
import { membersOf } from '../src/framework/utils/members.ts';
import type { ViewedFile, ViewerError } from '../src/plugins/native-calls.ts';
import { ask } from './dialogs.ts';
import { fileSystem } from './file-system.ts';
import type { Answers } from './stand-in-phone.ts';

/** The files that the viewer has downloaded, by name. */
const copies = new Map<string, Blob>();

/** Downloads and shows documents. For types that it can't show, it displays the type and size. */
export const fileViewer: Answers['FileViewerPlugin'] = {
  async downloadFile(file) {
    copies.set(file.filename ?? '', await download(file));
  },
  async xhrDownloadFile({ url, oauthToken }) {
    const content = await download({ url, oauthToken });
    await ask({ title: 'Downloads', message: `${content.size} bytes are kept`, buttonLabels: ['Close'] });
  },
  async view(file) {
    const content = await find(file);
    await ask({ title: file.filename ?? '', content: await draw(content), buttonLabels: ['Close'] });
    // ask only resolves when the dialog is closed, so the copy lasts as long as it is shown.
    if (file.deleteOnClose) copies.delete(file.filename ?? '');
  },
  async share(file) {
    const { size } = await find(file);
    const message = `${file.filename}, ${size} bytes`;
    await ask({ title: 'Share', message, buttonLabels: ['Cancel', 'Send'] });
  },
  deleteFile: ({ filename }) => void copies.delete(filename),
  deleteAll: () => copies.clear(),
  getImportedFileInfo: () => undefined,
};

async function download({ url = '', oauthToken, file_mime_type: type }: ViewedFile): Promise<Blob> {
  const headers = oauthToken ? { 'OAuth-Token': oauthToken } : undefined;
  // fetch doesn't reject for an HTTP error such as 404. That gives code 1 with the status, while
  // no answer at all gives code 4.
  const answer = await fetch(url, { headers }).catch(() => fail({ errorCode: 4 }));
  if (!answer.ok) return fail({ errorCode: 1, httpErrorCode: answer.status });
  const content = await answer.blob();
  // The slice covers the whole content and only replaces the type, by which draw later picks the
  // element.
  return type ? content.slice(0, content.size, type) : content;
}

/** The app passes its own files as a file entry. */
async function find({ filename = '', fsEntry, file_mime_type: type }: ViewedFile): Promise<Blob> {
  const copy = copies.get(filename);
  if (copy) return copy;
  const uri = decodeURI(String(membersOf(fsEntry).uri ?? ''));
  const file = await fileSystem?.read?.('', uri.replace('file:///data/', ''));
  return file ? new Blob([file.binary], { type }) : fail({ errorCode: 5 });
}

/** Browsers can show pictures and PDF files themselves. */
async function draw(content: Blob): Promise<HTMLElement> {
  const { type } = content;
  const isPicture = type.startsWith('image/');
  const element = document.createElement(isPicture ? 'img' : type === 'application/pdf' ? 'iframe' : 'pre');
  if (element instanceof HTMLPreElement) {
    // As textContent, markup in a document is shown as plain text and not rendered.
    element.textContent = type.startsWith('text/')
      ? await content.text()
      : `${type || 'A file'}, ${content.size} bytes`;
  } else {
    element.src = URL.createObjectURL(content);
  }
  element.style.cssText =
    'margin: 12px 20px 0; max-height: 60dvh; max-width: calc(100% - 40px); object-fit: contain; overflow: auto';
  return element;
}

function fail(error: ViewerError): never {
  // Throws the plain object itself, so the caller finds errorCode directly on what it catches.
  throw error;
}
