import type { Node } from '../base/selections';

/** One movement of a finger, a mouse or a wheel. */
export interface PanStep {
  x: number;
  y: number;
  /** The original event, so that a handler can keep the page from scrolling. */
  event: Event;
}

/** Shorter movements count as a click. */
const STILL = 4;

/**
 * Reports drags of an element along an axis. Removes the listener if there is no handler. A finger that moves across
 * the axis scrolls the page instead. A drag doesn't end in a click.
 */
export function onPan(element: Node, axis: 'x' | 'y', handle: ((step: PanStep) => void) | null): void {
  if (!handle) {
    for (const name of ['pointerdown', 'touchmove', 'click', 'wheel']) element.on(`${name}.pan`, null);
    return;
  }
  let start = { clientX: 0, clientY: 0 };
  let hasMoved = false;
  const getWay = (to: { clientX: number; clientY: number }) => ({
    x: to.clientX - start.clientX,
    y: to.clientY - start.clientY,
  });
  element
    .on('pointerdown.pan', (down: PointerEvent) => {
      if (!down.isPrimary || down.button !== 0) return;
      start = down;
      hasMoved = false;
      let last = { x: 0, y: 0 };
      const end = new AbortController();
      const stop = () => end.abort();
      const move = (event: PointerEvent) => {
        if (event.pointerId !== down.pointerId) return;
        const way = getWay(event);
        hasMoved ||= Math.hypot(way.x, way.y) >= STILL;
        if (!hasMoved) return;
        handle({ x: way.x - last.x, y: way.y - last.y, event });
        last = way;
      };
      window.addEventListener('pointermove', move, { signal: end.signal });
      window.addEventListener('pointerup', stop, { signal: end.signal });
      window.addEventListener('pointercancel', stop, { signal: end.signal });
    })
    .on('touchmove.pan', (event: TouchEvent) => {
      const [touch] = event.touches;
      if (!touch || !event.cancelable) return;
      const { x, y } = getWay(touch);
      if (Math.abs(x) > Math.abs(y) === (axis === 'x')) event.preventDefault();
    })
    .on(
      'click.pan',
      (event: MouseEvent) => {
        if (hasMoved) event.stopPropagation();
        hasMoved = false;
      },
      true,
    )
    .on('wheel.pan', (event: WheelEvent) => handle({ x: -event.deltaX, y: -event.deltaY, event }));
}

/** Returns the larger of the two movements. */
export const alongLargerAxis = ({ x, y }: PanStep) => (Math.abs(x) > Math.abs(y) ? x : y);
