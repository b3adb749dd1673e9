import { app } from '../../framework/app';
import { explainMissingFile } from '../../framework/utils/app-files';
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

/** Scales pictures in a worker. */
class PictureScaler {
  #worker?: Promise<Worker>;
  #lastId = 0;
  readonly #waiting = new Map<number, (answer: PictureAnswer) => void>();

  async scale(request: Omit<PictureRequest, 'id'>): Promise<PictureAnswer> {
    const worker = await this.start();
    const id = ++this.#lastId;
    worker.postMessage({ ...request, id });
    return new Promise((resolve) => this.#waiting.set(id, resolve));
  }

  /** Fails when the worker's file is missing. The next call tries again. */
  start(): Promise<Worker> {
    this.#worker ??= this.#startWorker().catch(async (event) => {
      throw await explainMissingFile(event);
    });
    return this.#worker;
  }

  #startWorker(): Promise<Worker> {
    const worker = new Worker(new URL('../../workers/picture-worker.ts', import.meta.url), {
      type: 'module',
    });
    return new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<PictureAnswer>) => {
        // The first message says that the worker is there.
        resolve(worker);
        this.#settle(data);
      };
      worker.onerror = (event) => {
        logError('Error converting heic inside web worker', event);
        worker.terminate();
        this.#worker = undefined;
        reject(event);
        for (const id of [...this.#waiting.keys()])
          this.#settle({ id, error: 'LBL_ERROR_IMAGE_CANNOT_PROCESS' });
      };
    });
  }

  #settle(answer: PictureAnswer): void {
    this.#waiting.get(answer.id)?.(answer);
    this.#waiting.delete(answer.id);
  }
}

const scaler = new PictureScaler();

/** Starts the worker ahead of the first picture, because its file can be out of reach later. */
export async function prepareScaling(): Promise<void> {
  await scaler.start();
}

/** Converts a picture to JPEG and scales it down. Throws an error with a message for the user. */
export async function scaleImage(image: ImageToScale): Promise<ArrayBuffer> {
  const { inputBinary, type, quality, ...drawing } = image;
  const { resizeImagesOnUpload: longestSide, jpegEncoderQuality, imageResizeTimeout } = app.config.files;
  const request = {
    ...drawing,
    quality: quality ?? jpegEncoderQuality / 100,
    longestSide,
    timeout: imageResizeTimeout,
    file: inputBinary instanceof Blob ? inputBinary : new Blob([inputBinary], { type }),
  };
  const { binary, error = 'LBL_ERROR_IMAGE_CANVAS_FAILED' } = await scaler
    .scale(request)
    .catch(({ message }: Error) => ({ binary: undefined, error: message }));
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
