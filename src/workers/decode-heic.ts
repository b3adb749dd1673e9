import loadLibheif from 'libheif-js/libheif-wasm/libheif-bundle.mjs';
import { fitsCanvas } from './draw-picture';

const { HeifDecoder } = loadLibheif();
// It frees the file before when it gets the next one.
const decoder = new HeifDecoder();

/** The first picture of a HEIC file, which no web view but Apple's can read. */
export async function decodeHeic(file: ArrayBuffer): Promise<ImageBitmap> {
  const [image] = decoder.decode(file);
  if (!image) throw new Error('LBL_ERROR_IMAGE_CANNOT_PROCESS');
  const [width, height] = [image.get_width(), image.get_height()];
  if (!fitsCanvas({ width, height })) throw new Error('LBL_ERROR_IMAGE_TOO_BIG');
  const pixels = await new Promise<ImageData | null>((resolve) => {
    image.display(new ImageData(width, height), resolve);
  });
  image.free();
  if (!pixels) throw new Error('LBL_ERROR_IMAGE_CANNOT_PROCESS');
  return createImageBitmap(pixels);
}
