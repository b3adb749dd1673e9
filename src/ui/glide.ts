import { app } from '../framework/app';

/** Milliseconds that a menu takes to open or to close. */
const MENU_TIME = 200;

/**
 * Animates an element to the position that a change of classes gives it. Ends early when the element is moved again.
 */
export async function glide(element: Element, change: () => void, isImmediate = false): Promise<void> {
  const from = getComputedStyle(element).transform;
  for (const running of element.getAnimations()) running.cancel();
  change();
  if (isImmediate || !app.supportedFeatures.menuAnimation || prefersStillness()) return;
  const to = getComputedStyle(element).transform;
  const gliding = element.animate({ transform: [from, to] }, { duration: MENU_TIME, easing: 'ease-out' });
  await gliding.finished.catch(() => {});
}

function prefersStillness(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches;
}
