/*
 * Runs pictures through scaleImage and its worker in a browser, then decodes the JPEG and compares
 * its size and corner colors. The inputs are an iPhone photo, drawn pictures and broken data. The
 * last cases call fitSize directly, without a worker, to check the arithmetic alone.
 */
import { beforeEach, expect, test } from 'vitest';
import photoUrl from '../../../tests/files/photo.heic?url';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { fitSize } from '../../workers/draw-picture';
import { type ImageToScale, scaleImage } from './resize-image';

// Vitest would treat a function returned here as cleanup, so the result is dropped.
beforeEach(() => void startApp());

/** Draws a picture with a red left half and a transparent right half. */
async function drawPicture(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  if (context) context.fillStyle = '#f00';
  // A new canvas is transparent, so the right half needs no drawing. PNG keeps the transparency,
  // which JPEG can't.
  context?.fillRect(0, 0, width / 2, height);
  return canvas.convertToBlob({ type: 'image/png' });
}

/** Returns the size of the picture and the approximate colors of its corners: top left, top right, bottom left. */
async function look(picture: ArrayBuffer) {
  const bitmap = await createImageBitmap(new Blob([picture], { type: 'image/jpeg' }));
  const { width, height } = bitmap;
  const context = new OffscreenCanvas(width, height).getContext('2d');
  context?.drawImage(bitmap, 0, 0);
  // Two pixels in from the edges, so that blurring at the border matters less.
  const corners = [[2, 2] as const, [width - 3, 2] as const, [2, height - 3] as const];
  const colours = corners.map(([x, y]) => {
    const { data = [] } = context?.getImageData(x, y, 1, 1) ?? {};
    // Reduces each channel to a digit from 0 to 3, which absorbs JPEG losses: 255 / 85 = 3, and
    // 213 still rounds to 3. Red is thus 300 and white 333.
    return [...data.slice(0, 3)].map((value) => Math.round(value / 85)).join('');
  });
  return { width, height, colours };
}

test('converts an iPhone photo with unreadable metadata to a JPEG of the whole picture', async () => {
  const inputBinary = await (await fetch(photoUrl)).arrayBuffer();
  const photo = await scaleImage({ type: 'image/heic', inputBinary, scaleFactor: 0.1, quality: 0.9 });
  expect(await look(photo)).toEqual({ width: 80, height: 60, colours: ['210', '321', '012'] });
});

// Orientation 6 means a quarter turn clockwise: the red left half moves to the top, and 40 × 20
// becomes 20 × 40.
test.each<[name: string, options: Partial<ImageToScale>, expected: object]>([
  ['white in place of transparent parts', {}, { width: 40, height: 20, colours: ['300', '333', '300'] }],
  ['a rotated picture', { orientation: 6 }, { width: 20, height: 40, colours: ['300', '300', '333'] }],
])('draws %s', async (_name, options, expected) => {
  const inputBinary = await drawPicture(40, 20);
  const picture = await scaleImage({ type: 'image/png', inputBinary, scaleFactor: 1, ...options });
  expect(await look(picture)).toEqual(expected);
});

test.each([
  ['image/heic', 'LBL_ERROR_IMAGE_CANNOT_PROCESS'],
  ['image/jpeg', 'LBL_ERROR_IMAGE_LOAD_FAILED'],
])('rejects a broken picture of the type %s at once', async (type, label) => {
  const broken = scaleImage({ type, inputBinary: new ArrayBuffer(8) });
  await expect(broken).rejects.toThrow(app.lang.get(label));
});

// A given factor wins over the longest side: 4000 × 0.7 = 2800, although that exceeds 600. Without
// a factor, 600 / 1200 halves the picture, and 500 × 300 isn't enlarged.
test.each([
  [{ width: 8000, height: 6000 }, 1, { width: 4032, height: 3024 }],
  [{ width: 12_000, height: 9000 }, 1, { width: 3629, height: 2722 }],
  [{ width: 4000, height: 3000 }, 0.7, { width: 2800, height: 2100 }],
  [{ width: 1200, height: 800 }, undefined, { width: 600, height: 400 }],
  [{ width: 500, height: 300 }, undefined, { width: 500, height: 300 }],
])('shrinks %o by %s to a size that a canvas supports', (natural, factor, size) => {
  expect(fitSize(natural, { scaleFactor: factor, longestSide: 600 })).toEqual(size);
});
