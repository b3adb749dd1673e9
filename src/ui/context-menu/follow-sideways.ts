import { swipeHelper } from '../touch/gestures';

interface SidewaysHandlers {
  /** Both get the distance from the start of the touch, in pixels. */
  onMove: (distance: number) => void;
  onEnd: (distance: number) => void;
}

/**
 * Tracks a touch that has just started while it moves sideways. Ignores touches that scroll. The returned signal is aborted
 * when the touch ends.
 */
export function followSideways(start: PointerEvent, { onMove, onEnd }: SidewaysHandlers): AbortSignal {
  const touch = new AbortController();
  let distance: number | undefined;
  const move = ({ clientX }: PointerEvent) => {
    if (swipeHelper.swipeOrientation !== 'horizontal') return;
    distance = Math.floor(clientX - start.clientX);
    onMove(distance);
  };
  const end = () => {
    touch.abort();
    if (distance === undefined) return;
    ignoreClick();
    onEnd(distance);
  };
  document.body.addEventListener('pointermove', move, touch);
  document.body.addEventListener('pointerup', end, touch);
  document.body.addEventListener('pointercancel', end, touch);
  return touch.signal;
}

/** Releasing the mouse also triggers a click, even after a drag. */
function ignoreClick(): void {
  const click = new AbortController();
  const ignore = (event: Event) => event.stopPropagation();
  window.addEventListener('click', ignore, { capture: true, signal: click.signal });
  setTimeout(() => click.abort());
}
