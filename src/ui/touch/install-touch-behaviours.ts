import { followTaps } from './after-tap';
import { clearInputsByButton } from './clear-inputs';
import { dropStrayTaps } from './drop-stray-taps';
import { sendGestures } from './gestures';
import { highlightTouchedRows } from './highlight-touched-rows';
import { keepTaps } from './keep-taps';
import { markTappedPage } from './mark-tapped-page';
import { trackInputFocus } from './track-input-focus';
import { typeOver } from './type-over';

/** Installs the touch and input behavior that applies to the whole page, in every view. */
export function installTouchBehaviours(): void {
  sendGestures();
  followTaps();
  dropStrayTaps();
  keepTaps();
  highlightTouchedRows();
  markTappedPage();
  clearInputsByButton();
  trackInputFocus();
  typeOver();
}
