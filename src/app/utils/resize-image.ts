import { app } from '../../framework/app';
import type { Drawing } from '../../workers/draw-picture';
import type { PictureAnswer, PictureRequest } from '../../workers/picture-worker';
import { logError } from '../logger';

/** A picture file and how to scale it. */
export interface ImageToScale extends Partial<Omit<Drawing, 'longestSide'>> {
  inputBinary: ArrayBuffer | Blob;
  type?: string;
}

export interface ImageToResize extends ImageToScale {
  /** Receives the new picture, or a message if scaling fails. */
  callback: (result: { binary?: ArrayBuffer; message?: string }) => void;
}

/** Scales pictures in a worker. The worker starts with the first picture. */
class PictureScaler {
  #worker?: Worker;
  #lastId = 0;
  readonly #waiting = new Map<number, (answer: PictureAnswer) => void>();

  scale(request: Omit<PictureRequest, 'id'>): Promise<PictureAnswer> {
    this.#worker ??= this.#startWorker();
    const id = ++this.#lastId;
    this.#worker.postMessage({ ...request, id });
    return new Promise((resolve) => this.#waiting.set(id, resolve));
  }

  #startWorker(): Worker {
    const worker = new Worker(new URL('../../workers/picture-worker.ts', import.meta.url), {
      type: 'module',
    });
    worker.onmessage = ({ data }: MessageEvent<PictureAnswer>) => this.#settle(data);
    worker.onerror = (event) => {
      logError('Error converting heic inside web worker', event);
      worker.terminate();
      this.#worker = undefined;
      for (const id of [...this.#waiting.keys()])
        this.#settle({ id, error: 'LBL_ERROR_IMAGE_CANNOT_PROCESS' });
    };
    return worker;
  }

  #settle(answer: PictureAnswer): void {
    this.#waiting.get(answer.id)?.(answer);
    this.#waiting.delete(answer.id);
  }
}

const scaler = new PictureScaler();

/** Converts a picture to JPEG and scales it down. Throws an error with a message for the user. */
export async function scaleImage(image: ImageToScale): Promise<ArrayBuffer> {
  const { inputBinary, type, quality, ...drawing } = image;
  const { resizeImagesOnUpload: longestSide, jpegEncoderQuality, imageResizeTimeout } = app.config.files;
  const { binary, error = 'LBL_ERROR_IMAGE_CANVAS_FAILED' } = await scaler.scale({
    ...drawing,
    quality: quality ?? jpegEncoderQuality / 100,
    longestSide,
    timeout: imageResizeTimeout,
    file: inputBinary instanceof Blob ? inputBinary : new Blob([inputBinary], { type }),
  });
  if (binary?.byteLength) return binary;
  const message = app.lang.get(error);
  logError(message);
  throw new Error(message);
}

/** The same with a callback. */
export function resizeImage({ callback, ...image }: ImageToResize): void {
  scaleImage(image).then(
    (binary) => callback({ binary }),
    ({ message }: Error) => callback({ message }),
  );
}
