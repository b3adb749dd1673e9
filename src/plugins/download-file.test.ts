/*
 * Checks how a download gets its name and when it fails. The name rows call the header parser
 * directly; the other tests run the whole fetch against a stubbed `fetch`, after `startApp`, since
 * the fetch can ask `app.api` for a token.
 */
import { expect, test, vi } from 'vitest';
import { startApp } from '../test-app';
import { fetchFile, readFileName } from './download-file';

test.each([
  ['attachment; filename="Oven; line.pdf"', 'Oven; line.pdf'],
  ['attachment; filename=oven.pdf; size=1', 'oven.pdf'],
  ["attachment; filename*=UTF-8''%C3%96fen%20%28neu%29.pdf", 'Öfen (neu).pdf'],
  ["attachment; filename*=UTF-8'en'Baker's%20oven%20line.pdf", "Baker's oven line.pdf"],
  ['attachment; filename="Ã\u0096fen \\"neu\\".pdf"; size=1', 'Öfen neu.pdf'],
  ['attachment; filename="Öfen "neu".pdf"', 'Öfen neu.pdf'],
  ['attachment', ''],
  [null, ''],
])('%s names the file "%s"', (disposition, name) => {
  expect(readFileName(disposition)).toBe(name);
});

/** The reason that the user is told. */
const NO_CONNECTION = { errorCode: 4 };

test('takes a page for a file only if it has a name, because a proxy can answer instead of the server', async () => {
  startApp();
  const answer = (headers = {}) =>
    vi.fn(async () => new Response('<p>', { headers: { 'Content-Type': 'text/html', ...headers } }));
  vi.stubGlobal('fetch', answer());
  await expect(fetchFile('offer')).rejects.toMatchObject(NO_CONNECTION);
  vi.stubGlobal('fetch', answer({ 'Content-Disposition': 'attachment; filename=offer.html' }));
  expect((await fetchFile('offer')).name).toBe('offer.html');
  vi.unstubAllGlobals();
});

test('a download that stops in the middle fails with a reason', async () => {
  startApp();
  // `fetch` itself succeeds with status 200. The error comes only when `blob()` reads the body.
  const stop = new ReadableStream({ pull: (file) => file.error(new TypeError('network error')) });
  vi.stubGlobal('fetch', async () => new Response(stop));
  await expect(fetchFile('offer')).rejects.toMatchObject(NO_CONNECTION);
  vi.unstubAllGlobals();
});
