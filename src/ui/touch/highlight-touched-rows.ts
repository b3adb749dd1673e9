import { swipeHelper } from './gestures';

/** Milliseconds during which a touch can still turn into scrolling. */
const DELAY = 50;
/** Parts of a row that have a function of their own. */
const EXCLUDED = '.inert, .grip, [disabled]';

/** Makes rows of the class "fast-click-highlighted" look pressed while a finger rests on them. */
export function highlightTouchedRows(): void {
  const { body } = document;
  body.addEventListener('pointerdown', ({ target }) => {
    const row = target instanceof Element && target.closest('.fast-click-highlighted');
    if (!row || target.closest(EXCLUDED)) return;
    const appearing = setTimeout(() => row.classList.add('selected-item'), DELAY);
    const touch = new AbortController();
    const onMove = () => {
      if (!swipeHelper.swipeOrientation) return;
      clearTimeout(appearing);
      row.classList.remove('selected-item');
    };
    const onEnd = () => {
      touch.abort();
      setTimeout(() => row.classList.remove('selected-item'), DELAY);
    };
    body.addEventListener('pointermove', onMove, touch);
    body.addEventListener('pointerup', onEnd, touch);
    body.addEventListener('pointercancel', onEnd, touch);
  });
}
