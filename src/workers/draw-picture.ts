export interface Size {
  width: number;
  height: number;
}

/** What is to become of a picture. */
export interface Drawing {
  /** By how much both sides shrink; without it the picture gets as small as `longestSide` wants. */
  scaleFactor?: number;
  /** Pixels; 0 leaves the picture as large as it is. */
  longestSide: number;
  /** Of the JPEG encoder, from 0 to 1. */
  quality: number;
  /** How the picture is to be turned, as EXIF counts it from 1 to 8. By itself it is drawn upright. */
  orientation?: number;
}

/** What the canvas of every web view takes, in pixels. */
const LIMITS = { width: 2 ** 22 - 1, height: 2 ** 23 - 1, area: 2 ** 24 };

export function fitsCanvas({ width, height }: Size): boolean {
  return width < LIMITS.width && height < LIMITS.height && width * height < LIMITS.area;
}

/** The size that a picture gets: as wanted, and never more than a canvas takes. */
export function fitSize(natural: Size, { scaleFactor, longestSide }: Omit<Drawing, 'quality'>): Size {
  const longest = Math.max(natural.width, natural.height);
  let factor = scaleFactor ?? Math.min(1, (longestSide || longest) / longest);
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

/** Makes a JPEG of a picture. */
export async function drawPicture(picture: ImageBitmap, drawing: Drawing): Promise<Blob> {
  const { orientation = 1, quality } = drawing;
  const { width, height } = fitSize(picture, drawing);
  const isOnItsSide = orientation > 4;
  const canvas = new OffscreenCanvas(isOnItsSide ? height : width, isOnItsSide ? width : height);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('LBL_ERROR_IMAGE_CANVAS_FAILED');
  // A JPEG has no transparent parts: they would turn black.
  context.fillStyle = '#fff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.setTransform(...getTurn(orientation, width, height));
  context.drawImage(picture, 0, 0, width, height);
  return canvas.convertToBlob({ type: 'image/jpeg', quality });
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
