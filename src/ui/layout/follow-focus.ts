const CONTROL = 'a, button';
/** A row can be drawn anew while the user is on another screen. */
const ROW = 'article';

const SCREEN = '.layout__def';

/**
 * Follows the focus on a screen. The result gives it back when the screen is shown again, and on a new screen to the
 * title: so keyboards and screen readers go on where the user was.
 */
export function followFocus(screen: HTMLElement): () => void {
  let places: (HTMLElement | null)[] = [];
  screen.addEventListener('focusin', ({ target }) => {
    const control = target instanceof Element ? target.closest<HTMLElement>(CONTROL) : null;
    // The header's buttons lead away from the screen.
    if (control && !control.closest('.box__header')) places = [control, control.closest<HTMLElement>(ROW)];
  });
  const takeFocus = () => {
    const active = document.activeElement;
    const isBeside = active?.closest(SCREEN) && !screen.contains(active);
    // An input of this screen waits for text, or a question for its answer.
    if (active !== document.body && !isBeside) return;
    const place = places.find((element) => element?.isConnected);
    const control = place?.matches(ROW) ? place.querySelector<HTMLElement>(CONTROL) : place;
    const target = control ?? screen.querySelector('h1');
    target?.focus({ preventScroll: true });
  };
  // With the next frame, which lays out the page anyway: the focus can't wait for that.
  return () => requestAnimationFrame(takeFocus);
}
