const FULL_TURN = 2 * Math.PI;

/** Clockwise from the top, in radians. */
export interface Sweep {
  start: number;
  end: number;
}

/** How far a shape reaches from its centre, in radii. Up is positive. */
interface Extent {
  left: number;
  right: number;
  bottom: number;
  top: number;
}

interface Label extends Sweep {
  width: number;
}

/** The box that slices fill around their centre; `innerRatio` is the radius of the hole of a ring. */
export function getExtent(slices: readonly Sweep[], innerRatio = 0): Extent {
  const xs: number[] = [];
  const ys: number[] = [];
  for (const { start, end } of slices) {
    const [from, to] = [turn(start), turn(end)];
    const length = from === to ? FULL_TURN : turn(to - from);
    const quarters = [0, 1, 2, 3].map((quarter) => (quarter * Math.PI) / 2);
    const edges =
      from === to ? quarters : [from, to, ...quarters.filter((angle) => turn(angle - from) <= length)];
    for (const angle of edges) {
      const [x, y] = [roundTo4(Math.sin(angle)), roundTo4(Math.cos(angle))];
      xs.push(x, x * innerRatio);
      ys.push(y, y * innerRatio);
    }
  }
  return { left: Math.min(...xs), right: Math.max(...xs), bottom: Math.min(...ys), top: Math.max(...ys) };
}

interface Room {
  /** The radius that fits across, and the one that fits in height. */
  across: number;
  upright: number;
  /** The room that a leader with its label needs beside the label's text, when labels stand outside. */
  besideText?: number;
  /** What is kept free above and below. */
  inset: number;
  leader: number;
}

/** The largest radius at which the labels of the slices stay inside. A label that never fits is cut later. */
export function fitRadius(
  labels: readonly Label[],
  { across, upright, besideText, inset, leader }: Room,
): number {
  const limits = [across, upright + leader];
  for (const { start, end, width } of labels) {
    const middle = (start + end) / 2;
    if (besideText !== undefined) {
      limits.push(Math.max(0, across - besideText - width) / (Math.abs(Math.sin(middle)) || 1));
    }
    limits.push((upright - inset) / (Math.abs(Math.cos(middle)) || 1));
  }
  return Math.min(...limits);
}

/** The side of the centre on which the middle of a slice is: 1 is right. */
export function getSide({ start, end }: Sweep): 1 | -1 {
  const middle = turn((start + end) / 2);
  return middle > 0 && middle < Math.PI ? 1 : -1;
}

const turn = (angle: number) => (angle === 0 ? 0 : (angle + FULL_TURN) % FULL_TURN);

const roundTo4 = (value: number) => Math.round(value * 1e4) / 1e4;

interface Box {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** Finds the boxes that lie over one that comes before them. */
export function findCovering<Item extends { box: Box }>(items: readonly Item[]): Item[] {
  const free: Item[] = [];
  return items.filter((item) => {
    const covers = free.some(
      ({ box }) =>
        box.left < item.box.right &&
        box.right > item.box.left &&
        box.top < item.box.bottom &&
        box.bottom > item.box.top,
    );
    if (!covers) free.push(item);
    return covers;
  });
}
