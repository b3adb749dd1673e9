import { sendGestures } from './gestures';
import { swipeHelper } from './swipe-helper';

/** What every touch of the page and every input has, whichever view it is in. */
export function installTouchBehaviours(): void {
  swipeHelper.init();
  sendGestures(document.body);
}
