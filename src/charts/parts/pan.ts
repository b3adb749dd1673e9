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

/** Tells how an element is dragged. Without a handler it isn't any more. A drag doesn't end in a click. */
export function onPan(element: Node, handle: ((step: PanStep) => void) | null): void {
  if (!handle) {
    element.on('pointerdown.pan', null).on('wheel.pan', null).on('click.pan', null);
    return;
  }
  let hasMoved = false;
  element
    .on('pointerdown.pan', (start: PointerEvent) => {
      if (!start.isPrimary || start.button !== 0) return;
      hasMoved = false;
      let last = start;
      const move = (event: PointerEvent) => {
        if (event.pointerId !== start.pointerId) return;
        hasMoved ||= Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) >= STILL;
        if (!hasMoved) return;
        handle({ x: event.clientX - last.clientX, y: event.clientY - last.clientY, event });
        last = event;
      };
      const end = new AbortController();
      const stop = () => end.abort();
      window.addEventListener('pointermove', move, { signal: end.signal });
      window.addEventListener('pointerup', stop, { signal: end.signal });
      window.addEventListener('pointercancel', stop, { signal: end.signal });
    })
    .on(
      'click.pan',
      (event: MouseEvent) => {
        if (hasMoved) event.stopPropagation();
        hasMoved = false;
      },
      true,
    )
    .on('wheel.pan', (event: WheelEvent) => {
      handle({ x: -event.deltaX, y: -event.deltaY, event });
    });
}

/** The way along the axis on which more of it was made. */
export const alongLargerAxis = ({ x, y }: PanStep) => (Math.abs(x) > Math.abs(y) ? x : y);
