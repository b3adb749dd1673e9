export interface Size {
  width: number;
  height: number;
}

/** Labels along a horizontal axis, from left to right. */
interface Labels {
  sizes: readonly Size[];
  /** Returns the center of each label after the end of the axis moved inward by some pixels. */
  getPlaces(shrinkage: number): number[];
}

interface Room {
  start: number;
  end: number;
  /** The margin that the chart already leaves next to the axis. */
  left: number;
  right: number;
  /** Groups have fixed positions. Other scales shrink if labels need space next to them. */
  isBand: boolean;
  /** The first and last label are at the ends of the axis. Labels that are too close to them are removed later. */
  hasEnds: boolean;
}

interface Wishes {
  /** The sizes of the wrapped labels, if wrapping is allowed. */
  wrapped?: readonly Size[];
  canStagger: boolean;
  /** In degrees. */
  angle: number;
}

interface Fitting {
  way: 'flat' | 'wrapped' | 'staggered' | 'turned';
  places: number[];
  sizes: readonly Size[];
  /** How far labels extend past the ends of the axis. */
  left: number;
  right: number;
  /** Only every n-th label fits. */
  every: number;
}

const GAP = 6;

/** Finds a label layout without overlaps. */
export function fitLabels(labels: Labels, room: Room, wishes: Wishes): Fitting {
  const flat = settle('flat', labels.sizes, labels, room);
  if (!doOverlap(flat, 1, room.hasEnds)) return flat;
  if (wishes.wrapped) {
    const wrapped = settle('wrapped', wishes.wrapped, labels, room);
    if (!doOverlap(wrapped, 1, room.hasEnds)) return wrapped;
  }
  if (wishes.canStagger) {
    const staggered: Fitting = { ...flat, way: 'staggered' };
    if (!doOverlap(staggered, 2, room.hasEnds)) return staggered;
  }
  const sizes = labels.sizes.map((size) => turnBox(size, wishes.angle));
  const turned = settle('turned', sizes, labels, room, wishes.angle);
  // Between two ends there are only a few labels.
  const every = room.hasEnds ? 1 : countCovered(turned.places, labels.sizes, wishes.angle);
  return { ...settle('turned', leaveOut(sizes, every), labels, room, wishes.angle), every };
}

/** Returns the sizes for a layout with only every n-th label. The others need no space. */
export const leaveOut = (sizes: readonly Size[], every: number): Size[] =>
  sizes.map((size, index) => (index % every === 0 ? size : { width: 0, height: 0 }));

/** Returns the bounding box of a rotated text. */
function turnBox({ width, height }: Size, degrees: number): Size {
  const [sine, cosine] = [Math.sin, Math.cos].map((turn) => Math.abs(turn((degrees * Math.PI) / 180)));
  return {
    width: width * (cosine ?? 0) + height * (sine ?? 0),
    height: width * (sine ?? 0) + height * (cosine ?? 0),
  };
}

/** Whether rotated text extends to the left of its tick. */
export const isBackwards = (degrees: number) => normalize(degrees) > 90;

/** Returns the equivalent angle between 0 and 180 degrees. */
export const normalize = (degrees: number) => ((degrees % 180) + 180) % 180;

function settle(
  way: Fitting['way'],
  sizes: readonly Size[],
  { getPlaces }: Labels,
  room: Room,
  angle = 0,
): Fitting {
  const getOverhang = (places: number[]) => {
    const isTurned = normalize(angle) !== 0;
    const reach = sizes.map(({ width }) => (isTurned ? width - GAP : width / 2));
    const first = Math.min(...places.map((place, index) => place - (reach[index] ?? 0)));
    const last = Math.max(...places.map((place, index) => place + (reach[index] ?? 0)));
    const leans = isTurned && isBackwards(angle);
    return {
      left: isTurned && !leans ? 0 : Math.max(0, room.start - first),
      right: leans ? 0 : Math.max(0, last - room.end),
    };
  };
  const places = getPlaces(0);
  const { left, right } = getOverhang(places);
  const missing = room.isBand ? 0 : Math.max(0, left + right - room.left - room.right);
  return { way, sizes, left, right, every: 1, places: missing > 0 ? getPlaces(missing) : places };
}

/** Whether a label overlaps another one that is `distance` positions away. */
function doOverlap({ places, sizes }: Fitting, distance: number, hasEnds: boolean): boolean {
  const getHalf = (index: number) => (sizes[index]?.width ?? 0) / 2;
  const last = hasEnds ? places.length - 1 : places.length;
  return places.some((place, index) => {
    const next = index + distance;
    if (next >= last || (hasEnds && index === 0)) return false;
    return place + getHalf(index) + GAP > (places[next] ?? 0) - getHalf(next);
  });
}

/** Returns how many rotated labels share the space of one. Rotated lines need some distance too. */
function countCovered([first = 0, second = first]: number[], sizes: readonly Size[], angle: number): number {
  const needed =
    Math.max(...sizes.map(({ height }) => height)) / Math.sin((normalize(angle) * Math.PI) / 180);
  const step = Math.abs(second - first);
  return step > 0 ? Math.max(1, Math.ceil((0.8 * needed) / step)) : 1;
}
