import type { ScaleBand, ScaleLinear, ScaleTime } from 'd3-scale';

/** What a group of bars goes by. */
export type BandKey = string | number;

/** The scales that an axis can have: groups, numbers, times. */
export type ChartScale = ScaleBand<BandKey> | ScaleLinear<number, number> | ScaleTime<number, number>;

export type ScaleValue = BandKey | Date;

export const isBand = (scale: ChartScale): scale is ScaleBand<BandKey> => 'bandwidth' in scale;

/** Where a value is on its scale; a group is where its middle is. */
export function findPlace(scale: ChartScale, value: ScaleValue): number {
  if (!isBand(scale)) return scale(Number(value));
  return (scale(value instanceof Date ? value.getTime() : value) ?? 0) + scale.bandwidth() / 2;
}

/** The values that are marked on a scale: each group, or about as many round values as wanted. */
export function findTicks(scale: ChartScale, count: number): ScaleValue[] {
  return isBand(scale) ? scale.domain() : scale.ticks(count);
}
