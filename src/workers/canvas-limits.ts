export interface Size {
  width: number;
  height: number;
}

/** What the canvas of every web view takes, in pixels. */
const LIMITS = { width: 2 ** 22 - 1, height: 2 ** 23 - 1, area: 2 ** 24 };

export function fitsCanvas({ width, height }: Size): boolean {
  return width < LIMITS.width && height < LIMITS.height && width * height < LIMITS.area;
}
