import { clearInputsByButton } from './clear-inputs';
import { dropStrayTaps } from './drop-stray-taps';
import { sendGestures } from './gestures';
import { highlightTouchedRows } from './highlight-touched-rows';
import { trackInputFocus } from './track-input-focus';

/** What every touch and every input of the page has, whichever view it is in. */
export function installTouchBehaviours(): void {
  sendGestures();
  dropStrayTaps();
  highlightTouchedRows();
  clearInputsByButton();
  trackInputFocus();
}
