import { getImageCompressionQuality, type ImageQuality } from './image-quality';
import type { FileContent } from './read-file';
import { scaleImage } from './resize-image';

/** What can be scaled. Drawings and formats of cameras and printers are sent as they are. */
const SCALABLE = /^image\/(avif|bmp|gif|heic|jpeg|png|webp)$/;

/** Scales a picture down, as the user has chosen. At the best quality it stays as it is, if others can show it. */
export async function compressPicture(
  picture: FileContent,
  { scaleFactor = 1, quality, binary }: Partial<ImageQuality> = getImageCompressionQuality() ?? {},
): Promise<FileContent> {
  if (!SCALABLE.test(picture.type)) return picture;
  if (binary) return toJpeg(picture, binary);
  if (scaleFactor === 1 && picture.type !== 'image/heic') return picture;
  const { type, binary: inputBinary } = picture;
  return toJpeg(picture, await scaleImage({ type, inputBinary, scaleFactor, quality }));
}

/** Every picture that was converted is a JPEG now, and has to say so. */
function toJpeg(picture: FileContent, binary: ArrayBuffer): FileContent {
  if (binary === picture.binary) return picture;
  const isNamed = /\.jpe?g$/i.test(picture.name);
  const name = isNamed ? picture.name : `${picture.name.replace(/\.[^.]*$/, '')}.jpg`;
  return { name, type: 'image/jpeg', binary };
}
