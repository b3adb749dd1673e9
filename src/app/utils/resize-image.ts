import { app } from '../../framework/app';
import { fitsCanvas, type Size } from '../../workers/canvas-limits';
import { logError } from '../logger';
import { convertBlobToBuffer, convertBufferToBlob } from './files';
import { heicConverter } from './heic-images';

/** A picture as it was read, and what is to become of it. */
export interface ImageToScale {
  inputBinary: ArrayBuffer | Blob;
  type?: string;
  /** How the picture is to be turned, as EXIF counts it from 1 to 8. By itself it is drawn upright. */
  orientation?: number;
  /** Without it the picture shrinks to the configured size. */
  scaleFactor?: number;
  /** Of the JPEG encoder, from 0 to 1. */
  quality?: number;
}

export interface ImageToResize extends ImageToScale {
  /** Gets the new picture, or says why there is none. */
  callback: (result: { binary?: ArrayBuffer; message?: string }) => void;
}

/** Makes a JPEG of a picture and scales it down. Fails with a text for the user. */
export async function scaleImage(image: ImageToScale): Promise<ArrayBuffer> {
  try {
    return await (image.type === 'image/heic' ? scaleHeic(image) : scaleByElement(image));
  } catch (error) {
    const message = app.lang.get(error instanceof Error ? error.message : 'LBL_ERROR_IMAGE_CANNOT_PROCESS');
    logError(message);
    throw new Error(message);
  }
}

/** The same for whoever waits with a callback. */
export function resizeImage({ callback, ...image }: ImageToResize): void {
  scaleImage(image).then(
    (binary) => callback({ binary }),
    ({ message }: Error) => callback({ message }),
  );
}

async function scaleHeic(image: ImageToScale): Promise<ArrayBuffer> {
  const pixels = await heicConverter.convert(await convertBlobToBuffer(image.inputBinary));
  const bitmap = await createImageBitmap(pixels);
  try {
    return await draw(bitmap, bitmap, image);
  } finally {
    bitmap.close();
  }
}

async function scaleByElement(image: ImageToScale): Promise<ArrayBuffer> {
  const element = new Image();
  element.src = URL.createObjectURL(convertBufferToBlob(image.inputBinary, image.type));
  try {
    await loadInTime(element);
    return await draw(element, { width: element.naturalWidth, height: element.naturalHeight }, image);
  } finally {
    URL.revokeObjectURL(element.src);
  }
}

async function loadInTime(element: HTMLImageElement): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise((_resolve, reject) => {
    timer = setTimeout(reject, app.config.files.imageResizeTimeout);
  });
  try {
    await Promise.race([element.decode(), timeout]);
  } catch {
    throw new Error('LBL_ERROR_IMAGE_LOAD_FAILED');
  } finally {
    clearTimeout(timer);
  }
}

async function draw(source: CanvasImageSource, natural: Size, image: ImageToScale): Promise<ArrayBuffer> {
  const { files } = app.config;
  const { orientation = 1, quality = files.jpegEncoderQuality / 100 } = image;
  const { width, height } = fitSize(natural, image.scaleFactor);
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = orientation > 4 ? [height, width] : [width, height];
  const context = canvas.getContext('2d');
  if (!context) throw new Error('LBL_ERROR_IMAGE_CANVAS_FAILED');
  // A JPEG has no transparent parts: they would turn black.
  context.fillStyle = '#fff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.setTransform(...getTurn(orientation, width, height));
  context.drawImage(source, 0, 0, width, height);
  const blob = await new Promise<Blob | null>((resolve) => {
    canvas.toBlob(resolve, 'image/jpeg', quality);
  });
  if (!blob?.size) throw new Error('LBL_ERROR_IMAGE_CANVAS_FAILED');
  return blob.arrayBuffer();
}

/** The size that a picture gets: as wanted, and never more than a canvas takes. */
export function fitSize(natural: Size, scaleFactor?: number): Size {
  const longest = Math.max(natural.width, natural.height);
  const limit = app.config.files.resizeImagesOnUpload || longest;
  let factor = scaleFactor ?? Math.min(1, limit / longest);
  let size = scale(natural, factor);
  while (!fitsCanvas(size)) {
    factor -= 0.1;
    size = scale(size, factor);
  }
  return size;
}

function scale({ width, height }: Size, factor: number): Size {
  return { width: Math.round(width * factor), height: Math.round(height * factor) };
}

type Turn = [a: number, b: number, c: number, d: number, e: number, f: number];

/** The canvas transform of an EXIF orientation. From 5 on the sides change places. */
function getTurn(orientation: number, width: number, height: number): Turn {
  const turns: Record<number, Turn> = {
    2: [-1, 0, 0, 1, width, 0],
    3: [-1, 0, 0, -1, width, height],
    4: [1, 0, 0, -1, 0, height],
    5: [0, 1, 1, 0, 0, 0],
    6: [0, 1, -1, 0, height, 0],
    7: [0, -1, -1, 0, height, width],
    8: [0, -1, 1, 0, 0, width],
  };
  return turns[orientation] ?? [1, 0, 0, 1, 0, 0];
}
