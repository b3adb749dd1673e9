import { app } from '../../framework/app';

/** How much a picture is scaled down before it is sent. */
export interface ImageQuality {
  /** By how much both sides shrink. */
  scaleFactor: number;
  /** Of the JPEG encoder, from 0 to 1. */
  quality: number;
  label: string;
  /** The picture at this quality, once it was converted. */
  binary?: ArrayBuffer;
}

const QUALITIES: [scaleFactor: number, quality: number, label: string][] = [
  [1, 0.92, 'LBL_IMAGE_QUALITY_BEST'],
  [0.7, 0.85, 'LBL_IMAGE_QUALITY_GOOD'],
  [0.5, 0.75, 'LBL_IMAGE_QUALITY_POOR'],
];
const DEFAULT_SCALE_FACTOR = 0.7;
/** Spelled as in the caches that users already have. */
const CACHE_KEY = 'image:compession:quality';

/** The qualities that the user can choose from, the best first, with their texts. */
export function getCompressionQualityList(): ImageQuality[] {
  return QUALITIES.map(([scaleFactor, quality, label]) => ({
    scaleFactor,
    quality,
    label: app.lang.get(label),
  }));
}

/** The quality that the user has chosen last. */
export function getImageCompressionQuality(): ImageQuality | undefined {
  const qualities = getCompressionQualityList();
  const find = (factor: number) => qualities.find(({ scaleFactor }) => scaleFactor === factor);
  return find(Number(app.cache.get(CACHE_KEY))) ?? find(DEFAULT_SCALE_FACTOR);
}

export function setImageCompressionQuality(scaleFactor: number | string): void {
  app.cache.set(CACHE_KEY, String(scaleFactor));
}
