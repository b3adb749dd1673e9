/** The side of a tooltip on which the pointer is: "s" puts the tooltip above the pointer. */
export type Gravity = 's' | 'n' | 'e' | 'w';

interface Surroundings {
  /** Where the pointer is in the container. */
  pointer: { x: number; y: number };
  size: { width: number; height: number };
  /** What can be seen of the container. */
  view: { left: number; top: number; width: number; height: number };
}

interface Place {
  left: number;
  top: number;
  /** The side of the pointer on which the tooltip is. */
  side: 'top' | 'bottom' | 'left' | 'right';
  /** How far the arrow is from the middle of the tooltip, so that it points to the pointer. */
  arrowShift: number;
}

/** Finds the place of a tooltip beside the pointer. It stays inside the container: where there is no room, it takes the other side. */
export function placeTooltip(
  { pointer, size, view }: Surroundings,
  gravity: Gravity,
  distance: number,
): Place {
  const isBeside = gravity === 'e' || gravity === 'w';
  const left = keepInside(pointer.x - size.width / 2, size.width, view.left, view.width);
  const top = keepInside(pointer.y - size.height / 2, size.height, view.top, view.height);
  const before = isBeside ? pointer.x - size.width - distance : pointer.y - size.height - distance;
  const after = distance + (isBeside ? pointer.x : pointer.y);
  if (isBeside) {
    const isLeft = gravity === 'e' ? before >= view.left : after + size.width > view.left + view.width;
    const arrowShift = pointer.y - size.height / 2 - top;
    return { left: isLeft ? before : after, top, side: isLeft ? 'left' : 'right', arrowShift };
  }
  const isAbove = gravity === 's' ? before >= view.top : after + size.height > view.top + view.height;
  const arrowShift = pointer.x - size.width / 2 - left;
  return { left, top: isAbove ? before : after, side: isAbove ? 'top' : 'bottom', arrowShift };
}

function keepInside(start: number, length: number, viewStart: number, viewLength: number): number {
  return Math.max(viewStart, Math.min(start, viewStart + viewLength - length));
}
