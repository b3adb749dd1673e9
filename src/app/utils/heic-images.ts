import type { HeicAnswer, HeicRequest } from '../../workers/heic-decoder';
import { logError } from '../logger';

interface Conversion {
  resolve(pixels: ImageData): void;
  /** With the label of a text for the user. */
  reject(error: Error): void;
}

/** Decodes HEIC pictures in a worker, which starts with the first of them. */
class HeicConverter {
  #worker?: Worker;
  #lastId = 0;
  readonly #running = new Map<number, Conversion>();

  /** Gives the pixels of the picture in its full size. */
  convert(file: ArrayBuffer): Promise<ImageData> {
    this.#worker ??= this.#startWorker();
    const request: HeicRequest = { id: ++this.#lastId, arrayBuffer: file };
    return new Promise((resolve, reject) => {
      this.#running.set(request.id, { resolve, reject });
      this.#worker?.postMessage(request);
    });
  }

  #startWorker(): Worker {
    const worker = new Worker(new URL('../../workers/heic-decoder.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<HeicAnswer>) => this.#settle(data);
    worker.onerror = (event) => {
      logError('Error converting heic inside web worker', event);
      worker.terminate();
      this.#worker = undefined;
      for (const id of [...this.#running.keys()]) this.#settle({ id, imageData: null });
    };
    return worker;
  }

  #settle({ id, imageData, isTooBig }: HeicAnswer): void {
    const conversion = this.#running.get(id);
    this.#running.delete(id);
    if (imageData) conversion?.resolve(imageData);
    else
      conversion?.reject(new Error(isTooBig ? 'LBL_ERROR_IMAGE_TOO_BIG' : 'LBL_ERROR_IMAGE_CANNOT_PROCESS'));
  }
}

export const heicConverter = new HeicConverter();
