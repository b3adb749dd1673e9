import type { ScaleBand, ScaleLinear, ScaleTime } from 'd3-scale';

/** The key of a group of bars. */
export type BandKey = string | number;

/** The scales that an axis can use: groups, numbers or times. */
export type ChartScale = ScaleBand<BandKey> | ScaleLinear<number, number> | ScaleTime<number, number>;

export type ScaleValue = BandKey | Date;

export const isBand = (scale: ChartScale): scale is ScaleBand<BandKey> => 'bandwidth' in scale;

/** Returns the position of a value on its scale. For a group, this is its center. */
export function findPlace(scale: ChartScale, value: ScaleValue): number {
  if (!isBand(scale)) return scale(Number(value));
  return (scale(value instanceof Date ? value.getTime() : value) ?? 0) + scale.bandwidth() / 2;
}

/** Returns the ticks of a scale: every group, or about `count` round values. */
export function findTicks(scale: ChartScale, count: number): ScaleValue[] {
  return isBand(scale) ? scale.domain() : scale.ticks(count);
}
