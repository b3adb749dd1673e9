import { _fileIsTooBigMessage } from './files';
import { getImageCompressionQuality, type ImageQuality, staysUnchanged } from './image-quality';
import type { FileContent } from './read-file';
import { scaleImage } from './resize-image';

/** Image types that can be scaled. Vector images, raw photos and print formats are uploaded unchanged. */
const SCALABLE = /^image\/(avif|bmp|gif|heic|jpeg|png|webp)$/;

/** Whether a file can get smaller before it is sent. */
export function isScalable({ name, type }: Pick<File, 'name' | 'type'>): boolean {
  return SCALABLE.test(type) && name !== _fileIsTooBigMessage;
}

/** Scales a picture according to the user's setting. */
export async function compressPicture(
  picture: FileContent,
  { scaleFactor = 1, quality, binary }: Partial<ImageQuality> = getImageCompressionQuality() ?? {},
): Promise<FileContent> {
  if (!SCALABLE.test(picture.type)) return picture;
  if (binary) return toJpeg(picture, binary);
  if (staysUnchanged(scaleFactor, picture.type)) return picture;
  const { type, binary: inputBinary } = picture;
  return toJpeg(picture, await scaleImage({ type, inputBinary, scaleFactor, quality }));
}

/** Converted pictures are always JPEG files, so the name and type must match. */
function toJpeg(picture: FileContent, binary: ArrayBuffer): FileContent {
  if (binary === picture.binary) return picture;
  const isNamed = /\.jpe?g$/i.test(picture.name);
  const name = isNamed ? picture.name : `${picture.name.replace(/\.[^.]*$/, '')}.jpg`;
  return { name, type: 'image/jpeg', binary };
}
