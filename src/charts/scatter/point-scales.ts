import { extent } from 'd3-array';

export type Domain = [least: number, most: number];

/** Returns the number at which a value is drawn. Without one it returns NaN, which leaves a gap. */
export function toPlace(value: unknown): number {
  if (value === null || value === undefined || value === '') return Number.NaN;
  const place = Number(value);
  return Number.isFinite(place) ? place : Number.NaN;
}

/** Returns the smallest and largest value that can be drawn. */
export function findDomain(values: readonly unknown[]): Domain {
  const [least = 0, most = 0] = extent(values.map(toPlace));
  return [least, most];
}

/** Adds space around a single value. */
export function widenDomain([least, most]: Domain): Domain {
  if (least !== most) return [least, most];
  const room = Math.abs(least) * 0.1 || 1;
  return [least - room, most + room];
}

/** Adds space above and below the points of series with a single point, so that none touches the edge of the plot. */
export function padSinglePoints([least, most]: Domain, series: number): Domain {
  const spread = most - least;
  if (spread === 0) {
    // With less space, the labels of large amounts would all read the same.
    const level = Math.max(2, Math.abs(least) / 50);
    return [least - level, most + level];
  }
  // If all amounts are positive, the axis doesn't start below zero.
  const wanted = spread / series;
  const room = Math.max(least > 0 ? Math.min(wanted, least) : wanted, spread / 50);
  return [least - room, most + room];
}

/** The distance between the points and the edges of the plot. */
interface Inset {
  isPadded: boolean;
  /** -1 for the radius of the largest point, a value below 1 for a fraction of the width, otherwise pixels. */
  outer: number;
  largestRadius: number;
  count: number;
}

/** Returns the start and end of both scales in a plot of this size. */
export function getRanges(
  { width, height }: { width: number; height: number },
  { isPadded, outer, largestRadius, count }: Inset,
): { x: Domain; y: Domain } {
  if (!isPadded || count === 0) return { x: [0, width], y: [height, 0] };
  const isOfWidth = outer !== -1 && outer < 1;
  const inset = outer === -1 ? largestRadius : outer;
  if (!isOfWidth) return { x: [inset, width - inset], y: [height - inset, inset] };
  const side = (width * (1 + outer)) / (2 * count);
  return { x: [side, width - side], y: [height, 0] };
}
