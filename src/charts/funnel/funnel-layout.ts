/** How far each side moves inward per pixel of height. */
const SLOPE = 0.3;
const LEAST_BASE = 40;
const LEAST_HEIGHT = 4;
const GAP = 5;
/** The number of passes that fit the labels and the funnel to each other. */
const ROUNDS = 3;

interface Size {
  width: number;
  height: number;
}

export interface Shape {
  /** The width at the top, and the height. */
  base: number;
  length: number;
  /** The position of the left edge. */
  left: number;
}

/** A slice between two heights, measured from the top of the funnel. */
export interface Slice {
  top: number;
  bottom: number;
}

interface Label extends Size {
  lines: string[];
  top: number;
  /** The slice is too small for its label, so the label is next to the funnel. */
  isSide: boolean;
  isShown: boolean;
}

export interface FunnelLayout {
  shape: Shape;
  slices: Slice[];
  labels: Label[];
  /** The position where the labels next to the funnel start. */
  sideStart: number;
}

/** The space for a label. */
interface LabelRoom {
  /** The width of a line, for labels that can wrap. */
  line: number;
  /** The width for labels that are cut off. */
  whole: number;
}

/** Writes the label of a slice. */
type Write = (index: number, room: LabelRoom) => Size & { lines: string[] };

/**
 * Lays out the slices from the narrow bottom to the wide top. Their labels are on them or to their left, where each has
 * at least the given width.
 */
export function layOutFunnel(
  amounts: readonly number[],
  total: number,
  room: Size & { leastLabel: number },
  write: Write,
): FunnelLayout {
  let shape = getShape(room, 0);
  let slices = stackSlices(amounts, total, shape);
  let labels: Label[] = [];
  let sideStart = 0;
  for (let round = 0; round < ROUNDS; round += 1) {
    labels = slices.map((slice, index) =>
      placeInside(slice, shape, (width) => write(index, { line: width, whole: width })),
    );
    const margin = (room.width - shape.base) / 2;
    const sides = labels.flatMap((label, index) => {
      const slice = slices[index];
      if (!label.isSide || !slice) return [];
      const line = Math.max(margin, 0) + SLOPE * slice.top;
      Object.assign(label, write(index, { line, whole: getSideRoom(label, slice, room) }), {
        top: slice.top,
      });
      return [{ label, slice, amount: amounts[index] ?? 0 }];
    });
    const shown = chooseLabels(sides, shape.length);
    stackLabels(
      shown.map(({ label }) => label),
      shape.length,
    );
    const needed = shown.map(({ label, slice }) => {
      const end = label.top + label.height + GAP;
      return label.width + SLOPE * Math.abs(end + GAP - slice.bottom) + 3 * GAP - SLOPE * slice.bottom;
    });
    const need = Math.round(10 * Math.max(0, ...needed)) / 10;
    sideStart = need === 0 ? margin : Math.max(0, margin - need);
    shape = getShape(room, Math.max(margin, need));
    slices = stackSlices(amounts, total, shape);
  }
  return { shape, slices, labels, sideStart };
}

/** Returns the width between the edge and the funnel, less what the line to the slice needs. */
function getSideRoom({ top, height }: Label, { bottom }: Slice, room: Size & { leastLabel: number }): number {
  const margin = Math.max(room.width - room.height / 1.1, room.leastLabel);
  const leader = 3 * GAP + SLOPE * Math.abs(top + height + GAP - bottom);
  return Math.max(margin + SLOPE * bottom - leader, room.leastLabel);
}

export function getShape({ width, height }: Size, left: number): Shape {
  const base = Math.round(Math.max(Math.min(height / 1.1, width - left), LEAST_BASE));
  return { base, length: 1.1 * base, left };
}

/** Returns the width of the funnel at a given height. */
export const getWidth = ({ base }: Shape, height: number) => base - 2 * SLOPE * height;

/**
 * Gives each slice an area in proportion to its share. A slice that would be too thin takes height from the next one
 * that has enough.
 */
export function stackSlices(amounts: readonly number[], total: number, shape: Shape): Slice[] {
  const area = shape.length * (shape.base - SLOPE * shape.length);
  const least = Math.min(LEAST_HEIGHT, shape.length / amounts.length);
  let width = getWidth(shape, shape.length);
  let missing = 0;
  const heights = amounts.map((amount) => {
    const part = total > 0 ? (area * amount) / total : 0;
    const slant = width / (2 * SLOPE);
    let height = Math.sqrt(part / SLOPE + slant ** 2) - slant;
    if (height < least) {
      missing += least - height;
      height = least;
    } else if (missing > 0 && height - missing > least) {
      height -= missing;
      missing = 0;
    }
    width += 2 * SLOPE * height;
    return height;
  });
  let bottom = shape.length;
  return shrink(heights, least, shape.length).map((height) => {
    const slice = { top: bottom - height, bottom };
    bottom -= height;
    return slice;
  });
}

/** Takes the excess height from slices that are above the minimum. */
function shrink(heights: number[], least: number, length: number): number[] {
  const full = heights.reduce((sum, height) => sum + height, 0);
  const spare = full - least * heights.length;
  const share = spare > 0 ? Math.max(0, full - length) / spare : 0;
  return heights.map((height) => height - share * (height - least));
}

function placeInside(
  { top, bottom }: Slice,
  shape: Shape,
  write: (room: number) => ReturnType<Write>,
): Label {
  const middle = (top + bottom) / 2;
  const width = getWidth(shape, middle);
  const block = write(width);
  // If a label has several lines, the funnel is narrowest at the last one.
  const narrowest = block.lines.length > 1 ? getWidth(shape, middle + block.height / 2) : width;
  const isSide = block.width > narrowest || block.height > bottom - top - LEAST_HEIGHT;
  return { ...block, top: middle - block.height / 2, isSide, isShown: !isSide };
}

/** If there isn't enough space for all labels, the largest slices keep theirs. */
function chooseLabels<Side extends { label: Label; amount: number }>(
  sides: readonly Side[],
  length: number,
): Side[] {
  let left = length;
  for (const { label } of [...sides].sort((a, b) => b.amount - a.amount)) {
    label.isShown = left >= label.height;
    left -= label.height + GAP;
  }
  return sides.filter(({ label }) => label.isShown);
}

/** Moves overlapping labels apart: down from the top, or up from the bottom if they would end below it. */
function stackLabels(labels: readonly Label[], length: number): void {
  let next = Number.NEGATIVE_INFINITY;
  for (const label of [...labels].reverse()) {
    label.top = Math.max(label.top, next);
    next = label.top + label.height + GAP;
  }
  if (next - GAP <= length) return;
  let limit = length - 1;
  for (const label of labels) {
    label.top = Math.min(label.top, limit - label.height);
    limit = label.top - GAP;
  }
  const above = Math.min(0, labels.at(-1)?.top ?? 0);
  for (const label of labels) label.top -= above;
}

/**
 * Returns the lines that connect the labels next to the funnel with their slices. Coordinates are relative to the top
 * left corner of the label.
 */
export function getLeaders({ shape, slices, labels, sideStart }: FunnelLayout): Map<Label, string> {
  const leaders = new Map<Label, string>();
  const sides = labels.flatMap((label, index) => {
    const slice = slices[index];
    return label.isSide && label.isShown && slice ? [{ label, slice }] : [];
  });
  let above: { end: number; bottom: number } | undefined;
  for (const [index, { label, slice }] of [...sides.entries()].reverse()) {
    const underline = Math.round(label.height) + 0.5;
    const edge = Math.round(slice.bottom - label.top) - 0.5;
    const bottom = label.top + label.height + GAP;
    const besideAbove = above ? above.end - SLOPE * (bottom - above.bottom) : 0;
    const besideBelow = underline < edge ? (sides[index - 1]?.label.width ?? 0) : 0;
    const end = Math.round(Math.max(besideAbove, label.width, besideBelow)) + GAP;
    const target = Math.round(shape.left + SLOPE * slice.top) - sideStart - GAP;
    const bend = end + SLOPE * Math.abs(underline - edge);
    const points = [
      [0, underline],
      [end, underline],
      [bend, edge],
      [target, edge],
    ];
    leaders.set(label, points.map((point) => point.join(',')).join(' '));
    above = { end, bottom };
  }
  return leaders;
}
