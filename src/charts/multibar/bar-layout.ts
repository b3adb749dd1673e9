/** The position of a bar's label: inside at the start, middle or end of the bar, or outside after its end. */
export type LabelPosition = 'start' | 'middle' | 'end' | 'top' | 'total';

interface StackedPoint {
  y: number;
  /** The value at the corner from which the bar is drawn, and the length of the bar as a value. */
  y0?: number;
  size?: number;
}

export interface Totals {
  negative: number;
  positive: number;
}

export type PointReader<Point> = (point: Point, index: number) => number;

const amounts = new WeakMap<object, { given: number; read: number; reader: unknown }>();

/** Reads the amount of a bar once, although a bar is drawn several times. */
export function readAmount<Point extends { y: number }>(
  point: Point,
  index: number,
  reader: PointReader<Point>,
): number {
  const known = amounts.get(point);
  const isRead = known?.read === point.y;
  if (isRead && known.reader === reader) return point.y;
  const given = isRead ? known.given : point.y;
  const read = reader({ ...point, y: given }, index);
  amounts.set(point, { given, read, reader });
  return read;
}

/** Stacks the points of each group, with negative ones below zero. Returns the sums of each group. */
export function stackPoints(series: readonly { values: StackedPoint[] }[], isVertical: boolean): Totals[] {
  const totals: Totals[] = [];
  for (const { values } of series) {
    for (const [group, point] of values.entries()) {
      const sums = totals[group] ?? { negative: 0, positive: 0 };
      totals[group] = sums;
      const size = Math.abs(point.y);
      const isNegative = point.y < 0;
      const base = isNegative ? sums.negative : sums.positive;
      // A bar is drawn from its top or left.
      if (isNegative) point.y0 = isVertical ? base : base - size;
      else point.y0 = isVertical ? base + size : base;
      point.size = size;
      if (isNegative) sums.negative -= size;
      else sums.positive += size;
    }
  }
  return totals;
}

/** Returns the value at the end of a stacked bar. */
export function getFarEnd({ y, y0 = 0, size = 0 }: StackedPoint, isVertical: boolean): number {
  if (y < 0) return isVertical ? y0 - size : y0;
  return isVertical ? y0 : y0 + size;
}

interface GroupRoom {
  length: number;
  groups: number;
  /** The number of bars side by side in a group. */
  barsBeside: number;
  baseDimension: number;
  isStacked: boolean;
}

/** The minimum length of all groups, including the space at both ends of the axis. */
export function getContentLength({
  groups,
  barsBeside,
  baseDimension,
  isStacked,
}: Omit<GroupRoom, 'length'>): number {
  const base = isStacked ? baseDimension : baseDimension * (barsBeside + 1);
  return groups * base + (isStacked ? baseDimension * 0.25 : baseDimension);
}

/**
 * Returns the space before the first group, in steps. This keeps a few groups on a long axis together in the middle.
 */
export function getOuterPadding(room: GroupRoom): number {
  const base = room.isStacked ? room.baseDimension : room.baseDimension * (room.barsBeside + 1);
  return Math.max(0.25, (room.length - getContentLength(room)) / (2 * base));
}

interface LabelledBar {
  position: LabelPosition;
  isVertical: boolean;
  isNegative: boolean;
  /** Whether the text runs along the bar. */
  isAlong: boolean;
  length: number;
  thickness: number;
  width: number;
  height: number;
}

interface LabelBox {
  x: number;
  y: number;
  width: number;
  height: number;
  /** Whether the label fits on its bar. */
  fits: boolean;
}

/** Returns the position of a label relative to the box of its bar. */
export function placeBarLabel(bar: LabelledBar): LabelBox {
  const { position, isVertical, isNegative, isAlong, length, thickness } = bar;
  const [along, across] = isAlong ? [bar.width, bar.height] : [bar.height, bar.width];
  const isOutside = position === 'top' || position === 'total';
  // Measured from the start of the bar on the zero line.
  const start = isOutside
    ? length
    : { start: 4, middle: (length - along) / 2, end: length - along - 4 }[position];
  // The box of a bar starts at its top or left.
  const isReversed = isVertical !== isNegative;
  const place = isReversed ? length - start - along : start;
  const side = (thickness - across) / 2;
  return {
    x: isVertical ? side : place,
    y: isVertical ? place : side,
    width: isVertical ? across : along,
    height: isVertical ? along : across,
    fits: isOutside || (length >= along + 8 && thickness >= across + 4),
  };
}

interface LabelEnd {
  value: number;
  /** How far the label extends past the end of its bar. */
  extent: number;
}

/** Shortens the value axis if labels would extend past its ends. */
export function makeRoomForLabels(
  labels: readonly LabelEnd[],
  length: number,
  scale: (value: number) => number,
  { isVertical, isAlong }: { isVertical: boolean; isAlong: boolean },
): { near: number; far: number } {
  const pad = isAlong ? 2 : -2;
  let near = 0;
  let far = 0;
  let [first, last] = [0, length];
  for (const { value, extent } of labels) {
    const place = scale(value);
    const growsToStart = isVertical ? value > 0 : value < 0;
    if (growsToStart && place - extent < first) {
      first = place - extent;
      near = extent + pad;
    } else if (!growsToStart && place + extent > last) {
      last = place + extent;
      far = extent + pad;
    }
  }
  return { near, far };
}
