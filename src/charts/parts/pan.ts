import type { Node } from '../base/selections';

/** How far a finger, a mouse or a wheel moved something. */
export interface PanStep {
  x: number;
  y: number;
  /** For a handler that wants to keep the page from scrolling as well. */
  event: Event;
}

/** Less than this is a click with an unsteady hand. */
const STILL = 4;

/**
 * Tells how an element is dragged along an axis. Without a handler it isn't any more. A finger that moves the other
 * way scrolls the page, and a drag doesn't end in a click.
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

/** The way along the axis on which more of it was made. */
export const alongLargerAxis = ({ x, y }: PanStep) => (Math.abs(x) > Math.abs(y) ? x : y);
