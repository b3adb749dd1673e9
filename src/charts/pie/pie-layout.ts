const FULL_TURN = 2 * Math.PI;

/** Clockwise from the top, in radians. */
export interface Sweep {
  start: number;
  end: number;
}

/** How far a shape extends from its center, in multiples of the radius. Up is positive. */
interface Extent {
  left: number;
  right: number;
  bottom: number;
  top: number;
}

interface Label extends Sweep {
  width: number;
}

/** Returns the box that slices fill around their center. `innerRatio` is the radius of a donut's hole. */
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
  /** The radius that fits the width, and the one that fits the height. */
  across: number;
  upright: number;
  /** The space that a leader line needs next to the label's text, if labels are outside. */
  besideText?: number;
  /** The margin at the top and bottom. */
  inset: number;
  leader: number;
}

/** Returns the largest radius that keeps all labels inside. Labels that never fit are cut off later. */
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

/** Returns the side of the center that the middle of a slice is on. 1 is right. */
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

/** Returns the items whose boxes overlap an earlier one. */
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
