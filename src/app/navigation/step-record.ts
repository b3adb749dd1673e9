import type { Initiator, NavigationTarget } from '../screens/navigation-target';
import type { OpenAgain } from '../screens/screen-options';
import type { ScreenAddress } from './screen-address';
import type { ContextRefs } from './up-parent';

/** An entry of the navigation history: a screen that the user has opened. */
export interface StepRecord extends ScreenAddress, ContextRefs {
  id: number;
  initiator: Initiator;
  /** Values passed to the screen. */
  data?: NavigationTarget['data'];
  /** The step that Up leads to, if it is still in the history. */
  upParentId?: number;
  /** How to open the screens on top of it again when the user comes back. */
  openings?: OpenAgain[];
  /** The address is shown, but its screen couldn't open. */
  updateUrlOnly?: boolean;
}
