import { importFile } from '../framework/utils/app-files';
import { type Drawing, drawPicture } from './draw-picture';

/** What the worker is sent, and answers under the same id. */
export interface PictureRequest extends Drawing {
  id: number;
  file: Blob;
  /** Milliseconds that a file may take to be read. */
  timeout: number;
}

export interface PictureAnswer {
  id: number;
  binary?: ArrayBuffer;
  /** Key of the text that tells the user why there is no picture. */
  error?: string;
}

/* Scales pictures beside the page, which would stand still meanwhile: a large photo takes seconds on a phone. */
self.onmessage = async ({ data: { id, file, timeout, ...drawing } }: MessageEvent<PictureRequest>) => {
  const answer: PictureAnswer = { id };
  try {
    // An iPhone reads its own photos, of any size. Other phones need the decoder for them.
    const picture = await readPicture(file, timeout).catch((error) => {
      if (file.type !== 'image/heic') throw error;
      return readHeic(file);
    });
    answer.binary = await (await drawPicture(picture, drawing)).arrayBuffer();
    picture.close();
  } catch (error) {
    const { message } = error instanceof Error ? error : new Error();
    answer.error = message.startsWith('LBL_') ? message : 'LBL_ERROR_IMAGE_CANNOT_PROCESS';
  }
  self.postMessage(answer, { transfer: answer.binary ? [answer.binary] : [] });
};

/** The page hears of errors only. The decoder's own promises can fail where nobody waits for them. */
self.onunhandledrejection = ({ reason }) => {
  throw reason;
};

// Tells the page that the worker is there.
self.postMessage({ id: 0 } satisfies PictureAnswer);

/** The decoder is large: it comes with the first picture that needs it. */
async function readHeic(file: Blob): Promise<ImageBitmap> {
  const { decodeHeic } = await importFile(() => import('./decode-heic'));
  return decodeHeic(await file.arrayBuffer());
}

async function readPicture(file: Blob, timeout: number): Promise<ImageBitmap> {
  const limit = new Promise<never>((_resolve, reject) => setTimeout(reject, timeout));
  return Promise.race([createImageBitmap(file), limit]).catch(() => {
    throw new Error('LBL_ERROR_IMAGE_LOAD_FAILED');
  });
}
