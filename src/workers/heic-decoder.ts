import loadLibheif from 'libheif-js/libheif-wasm/libheif-bundle.mjs';
import { fitsCanvas } from './canvas-limits';

/** What the decoder is sent, and answers under the same id. */
export interface HeicRequest {
  id: number;
  /** The whole file. */
  arrayBuffer?: ArrayBuffer;
}

export interface HeicAnswer {
  id: number;
  /** The first picture of the file in its full size; none when it can't be decoded. */
  imageData: ImageData | null;
  /** There is a picture, with more pixels than a canvas takes. */
  isTooBig?: boolean;
}

/*
 * Web views can't draw HEIC pictures, and decoding one takes seconds: this worker does it beside the page.
 */
const { HeifDecoder } = loadLibheif();
// It frees the file before when it gets the next one.
const decoder = new HeifDecoder();

self.onmessage = async ({ data: { id, arrayBuffer } }: MessageEvent<HeicRequest>) => {
  const answer: HeicAnswer = { id, ...(await decode(arrayBuffer).catch(() => ({ imageData: null }))) };
  self.postMessage(answer, { transfer: answer.imageData ? [answer.imageData.data.buffer] : [] });
};

/** The page hears of errors only. The decoder's own promises can fail where nobody waits for them. */
self.onunhandledrejection = ({ reason }) => {
  throw reason;
};

async function decode(file?: ArrayBuffer): Promise<Omit<HeicAnswer, 'id'>> {
  const [image] = file ? decoder.decode(file) : [];
  if (!image) return { imageData: null };
  const [width, height] = [image.get_width(), image.get_height()];
  if (!fitsCanvas({ width, height })) return { imageData: null, isTooBig: true };
  const imageData = await new Promise<ImageData | null>((resolve) => {
    image.display(new ImageData(width, height), resolve);
  });
  image.free();
  return { imageData };
}
