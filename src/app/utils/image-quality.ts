import { app } from '../../framework/app';

/** How much to compress a picture before it is uploaded. */
export interface ImageQuality {
  /** Factor for both width and height. */
  scaleFactor: number;
  /** Quality of the JPEG encoder, from 0 to 1. */
  quality: number;
  label: string;
  /** The picture at this quality, if it has already been converted. */
  binary?: ArrayBuffer;
}

/** The picture to scale. If its bytes are missing, the user isn't told the resulting size. */
export interface SourceImage {
  type?: string;
  orientation?: number;
  binary?: ArrayBuffer;
}

const QUALITIES: [scaleFactor: number, quality: number, label: string][] = [
  [1, 0.92, 'LBL_IMAGE_QUALITY_BEST'],
  [0.7, 0.85, 'LBL_IMAGE_QUALITY_GOOD'],
  [0.5, 0.75, 'LBL_IMAGE_QUALITY_POOR'],
];
const DEFAULT_SCALE_FACTOR = 0.7;
/** The typo is intentional: existing caches use this key. */
const CACHE_KEY = 'image:compession:quality';

/** Returns the qualities that the user can choose from, best first, with their labels. */
export function getCompressionQualityList(): ImageQuality[] {
  return QUALITIES.map(([scaleFactor, quality, label]) => ({
    scaleFactor,
    quality,
    label: app.lang.get(label),
  }));
}

/** At the best quality a picture stays unchanged, unless other devices can't show its format. */
export function staysUnchanged(scaleFactor: number, type?: string): boolean {
  return scaleFactor === 1 && type !== 'image/heic';
}

/** Returns the user's latest choice. */
export function getImageCompressionQuality(): ImageQuality | undefined {
  const qualities = getCompressionQualityList();
  const find = (factor: number) => qualities.find(({ scaleFactor }) => scaleFactor === factor);
  return find(Number(app.cache.get(CACHE_KEY))) ?? find(DEFAULT_SCALE_FACTOR);
}

export function setImageCompressionQuality(scaleFactor: number | string): void {
  app.cache.set(CACHE_KEY, String(scaleFactor));
}
