/** The side of a tooltip that faces the pointer. "s" puts the tooltip above the pointer. */
export type Gravity = 's' | 'n' | 'e' | 'w';

interface Surroundings {
  /** The position of the pointer in the container. */
  pointer: { x: number; y: number };
  size: { width: number; height: number };
  /** The visible part of the container. */
  view: { left: number; top: number; width: number; height: number };
}

interface Place {
  left: number;
  top: number;
  /** The side of the pointer that the tooltip is on. */
  side: 'top' | 'bottom' | 'left' | 'right';
  /** The distance of the arrow from the center of the tooltip, so that it points to the pointer. */
  arrowShift: number;
}

/**
 * Returns the position of a tooltip next to the pointer. It stays inside the container and switches sides if there
 * isn't enough space.
 */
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
