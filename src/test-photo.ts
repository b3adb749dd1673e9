/** A photo of 11 MB, which is small when it was scaled. */
export async function makeLargePhoto(): Promise<File> {
  const canvas = new OffscreenCanvas(40, 20);
  canvas.getContext('2d');
  const picture = await canvas.convertToBlob({ type: 'image/jpeg' });
  return new File([picture, new Uint8Array(11 * 2 ** 20)], 'shop.jpg', { type: 'image/jpeg' });
}
