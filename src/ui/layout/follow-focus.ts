import { findSuccessor } from '../keep-focus';

const CONTROL = 'a, button';
/** A row may be rendered again while the user is on another screen. */
const ROW = 'article';

const SCREEN = '.layout__def';
/** "Try again" in place of something that couldn't be loaded. */
const RETRY = '[role="alert"] button';

/**
 * Tracks the focus on a screen. The returned function restores it when the screen is shown again; on a new screen it
 * focuses the title. So keyboard and screen reader users continue where they were.
 */
export function followFocus(screen: HTMLElement): () => void {
  let places: (HTMLElement | null)[] = [];
  screen.addEventListener('focusin', ({ target }) => {
    const control = target instanceof Element ? target.closest<HTMLElement>(CONTROL) : null;
    // Ignore the buttons of the header: they lead away from the screen.
    if (control && !control.closest('.box__header')) places = [control, control.closest<HTMLElement>(ROW)];
  });
  const getTitles = () => screen.querySelectorAll('h1');
  // The button disappears while the screen loads, and would take the focus with it.
  const leaveRetry = ({ target }: Event) => {
    if (target instanceof Element && target.closest(RETRY)) focusFirst(getTitles());
  };
  screen.addEventListener('click', leaveRetry, { capture: true });
  const takeFocus = () => {
    // An element that has just been hidden still has the focus.
    const former = document.activeElement;
    if (former instanceof HTMLElement && !former.getClientRects().length) former.blur();
    const active = document.activeElement;
    const isBeside = active?.closest(SCREEN) && !screen.contains(active);
    // Don't take the focus from an input of this screen or from an open dialog.
    if (active !== document.body && !isBeside) return;
    // The value of a field may have changed on another screen.
    const present = places.map((element) => element && (findSuccessor(element) ?? element));
    const controls = present.flatMap((place) =>
      place?.matches(ROW) ? [...place.querySelectorAll<HTMLElement>(CONTROL)] : place,
    );
    focusFirst([...controls, ...getTitles()]);
  };
  // Wait for the next frame, which does a layout anyway. Focusing now would force an extra one.
  return () => requestAnimationFrame(takeFocus);
}

/** What has been hidden or removed since doesn't take the focus. */
function focusFirst(targets: Iterable<HTMLElement | null>): void {
  for (const target of targets) {
    target?.focus({ preventScroll: true });
    if (target && target === document.activeElement) return;
  }
}
