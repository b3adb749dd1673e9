import { expect, test, vi } from 'vitest';
import { startApp } from '../test-app';
import { fetchFile, readFileName } from './download-file';

test.each([
  ['attachment; filename="Oven; line.pdf"', 'Oven; line.pdf'],
  ['attachment; filename=oven.pdf; size=1', 'oven.pdf'],
  ["attachment; filename*=UTF-8''%C3%96fen%20%28neu%29.pdf", 'Öfen (neu).pdf'],
  ['attachment', ''],
  [null, ''],
])('%s names the file "%s"', (disposition, name) => {
  expect(readFileName(disposition)).toBe(name);
});

test('takes a page for a file only if it has a name, because a proxy can answer instead of the server', async () => {
  startApp();
  const answer = (headers = {}) =>
    vi.fn(async () => new Response('<p>', { headers: { 'Content-Type': 'text/html', ...headers } }));
  vi.stubGlobal('fetch', answer());
  await expect(fetchFile('offer')).rejects.toThrow('The download has failed');
  vi.stubGlobal('fetch', answer({ 'Content-Disposition': 'attachment; filename=offer.html' }));
  expect((await fetchFile('offer')).name).toBe('offer.html');
  vi.unstubAllGlobals();
});
