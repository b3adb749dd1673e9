/** Maximum time in milliseconds between the end of a touch and its click. */
const CLICK_DELAY = 350;

let isTapping = false;
let waiting: (() => void)[] = [];

/** Follows the taps for `afterTap`. */
export function followTaps(): void {
  let timer = 0;
  const end = () => {
    isTapping = false;
    const callbacks = waiting;
    waiting = [];
    for (const callback of callbacks) callback();
  };
  const endAfter = (delay: number) => {
    clearTimeout(timer);
    timer = window.setTimeout(end, delay);
  };
  const listen = (type: string, listener: () => void) =>
    window.addEventListener(type, listener, { capture: true });
  listen('pointerdown', () => {
    clearTimeout(timer);
    isTapping = true;
  });
  // There is no click after a long tap.
  listen('pointerup', () => endAfter(CLICK_DELAY));
  listen('pointercancel', () => endAfter(0));
  // Its listeners come first.
  listen('click', () => endAfter(0));
}

/**
 * Calls back once the current tap has reached what the user tapped, or at once without a tap. Use it if a touch makes parts
 * of the page move: the click goes to what is under the finger when the finger leaves.
 */
export function afterTap(callback: () => void): void {
  if (isTapping) waiting.push(callback);
  else callback();
}
