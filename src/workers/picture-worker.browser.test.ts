/*
 * Runs the real picture worker where `createImageBitmap` yields 5712 × 4284 pixels for any file,
 * as if the web view could read HEIC. That is more than a canvas takes, so the picture must be
 * scaled before it is drawn.
 */
import { expect, test } from 'vitest';
import photoUrl from '../../tests/files/photo.heic?url';
import type { PictureAnswer, PictureRequest } from './picture-worker';
import workerUrl from './picture-worker?worker&url';

test('on an iPhone, which reads its photos itself, scales one of 24 megapixels', async () => {
  // The import runs first, but the worker looks up `createImageBitmap` only on a request, and so
  // finds the replacement.
  const iPhone = `
    import ${JSON.stringify(new URL(workerUrl, location.href))};
    const read = self.createImageBitmap;
    self.createImageBitmap = (source) => read(source instanceof Blob ? new ImageData(5712, 4284) : source);
  `;
  const url = URL.createObjectURL(new Blob([iPhone], { type: 'text/javascript' }));
  const worker = new Worker(url, { type: 'module' });
  const content = await (await fetch(photoUrl)).blob();
  const file = new Blob([content], { type: 'image/heic' });
  const answer = new Promise<PictureAnswer>((resolve) => {
    // Skips the worker's first message, whose id is 0.
    worker.onmessage = ({ data }) => data.id && resolve(data);
  });
  const request: PictureRequest = {
    id: 1,
    file,
    timeout: 8000,
    scaleFactor: 0.1,
    longestSide: 0,
    quality: 0.8,
  };
  worker.postMessage(request);
  const { binary, error } = await answer;
  worker.terminate();
  expect(error).toBeUndefined();
  const { width, height } = await createImageBitmap(new Blob([binary ?? '']));
  // A tenth of each side is 571.2 and 428.4, which are rounded.
  expect([width, height]).toEqual([571, 428]);
});
