import { extent } from 'd3-array';

export type Domain = [least: number, most: number];

/** The number that a value is drawn at; NaN when there is none, which leaves a gap. */
export function toPlace(value: unknown): number {
  if (value === null || value === undefined || value === '') return Number.NaN;
  const place = Number(value);
  return Number.isFinite(place) ? place : Number.NaN;
}

/** The least and the largest of the values that can be drawn. */
export function findDomain(values: readonly unknown[]): Domain {
  const [least = 0, most = 0] = extent(values.map(toPlace));
  return [least, most];
}

/** Room around a single value. */
export function widenDomain([least, most]: Domain): Domain {
  if (least !== most) return [least, most];
  const room = Math.abs(least) * 0.1 || 1;
  return [least - room, most + room];
}

/** Room above and below the points of series that have one each, so that none touches the edge of the plot. */
export function padSinglePoints([least, most]: Domain, series: number): Domain {
  const spread = most - least;
  if (spread === 0) {
    // The labels of large amounts would all read the same with less.
    const level = Math.max(2, Math.abs(least) / 50);
    return [least - level, most + level];
  }
  // An axis of amounts that are all positive doesn't begin below zero.
  const wanted = spread / series;
  const room = Math.max(least > 0 ? Math.min(wanted, least) : wanted, spread / 50);
  return [least - room, most + room];
}

/** How far points keep away from the edges of the plot. */
interface Inset {
  isPadded: boolean;
  /** -1 for the radius of the largest point, less than 1 for a part of the width, else pixels. */
  outer: number;
  largestRadius: number;
  count: number;
}

/** Where the scales begin and end in a plot of this size. */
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
