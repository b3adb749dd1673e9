/** So long a finger rests on a part of a chart before it is told what the part stands for. */
const HOLD_TIME = 500;
/** A finger that moves further drags or scrolls. */
const STILL = 10;
/** What answers to the pointer in a chart. */
const PARTS = '.fv-slice, .fv-bar, [class*="fv-path-"], .fv-point';

/**
 * Shows the tooltip of what a finger is held on, until the next touch, as there is no pointer that hovers. The tap that
 * the touch would be in the end is dropped: it would lead away.
 */
export function holdForTooltip(chart: HTMLElement): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let start = { clientX: 0, clientY: 0 };
  let isHeld = false;
  const stop = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  chart.addEventListener('touchstart', ({ target, touches: [touch] }) => {
    stop();
    isHeld = false;
    const part = target instanceof Element ? target.closest(PARTS) : null;
    if (!part || !touch) return;
    start = { clientX: touch.clientX, clientY: touch.clientY };
    timer = setTimeout(() => {
      isHeld = true;
      part.dispatchEvent(new MouseEvent('mouseover', { bubbles: true, ...start }));
      const leave = () => part.dispatchEvent(new MouseEvent('mouseout', { bubbles: true }));
      document.addEventListener('touchstart', leave, { capture: true, once: true });
    }, HOLD_TIME);
  });
  chart.addEventListener(
    'touchmove',
    ({ touches: [touch] }) => {
      const way = touch && Math.hypot(touch.clientX - start.clientX, touch.clientY - start.clientY);
      if (way === undefined || way > STILL) stop();
    },
    { passive: true },
  );
  chart.addEventListener('touchend', (event) => {
    stop();
    if (isHeld) event.preventDefault();
  });
  chart.addEventListener('touchcancel', stop);
}
