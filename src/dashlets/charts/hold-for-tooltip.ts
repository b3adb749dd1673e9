/** How long a finger has to rest on a part of a chart before the tooltip appears, in milliseconds. */
const HOLD_TIME = 500;
/** If the finger moves further than this, the user is dragging or scrolling. */
const STILL = 10;
/** The parts of a chart that react to the pointer. */
const PARTS = '.fv-slice, .fv-bar, [class*="fv-path-"], .fv-point';

/**
 * Shows a tooltip when the user holds a finger on a part of the chart, because touch screens have no hover. It stays
 * until the next touch. Ignores the tap that follows the hold, which would open another screen.
 */
export function holdForTooltip(chart: HTMLElement): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let start = { clientX: 0, clientY: 0 };
  let isHeld = false;
  let isTapped = false;
  const stop = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  const endTouch = () => {
    stop();
    isTapped = false;
  };
  chart.addEventListener('touchstart', ({ target, touches: [touch] }) => {
    stop();
    isHeld = false;
    isTapped = true;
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
      if (way === undefined || way > STILL) endTouch();
    },
    { passive: true },
  );
  chart.addEventListener('touchend', (event) => {
    stop();
    if (!isHeld) return;
    event.preventDefault();
    isTapped = false;
  });
  chart.addEventListener('touchcancel', endTouch);
  chart.addEventListener('click', endTouch, { capture: true });
  // When a chart appears where the user tapped last, browsers report a hover there. Only a tap on the chart itself counts.
  chart.addEventListener(
    'mouseover',
    (event) => {
      if (!isTapped && matchMedia('(hover: none)').matches) event.stopPropagation();
    },
    { capture: true },
  );
}
