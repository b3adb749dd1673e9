import type { Initiator, NavigationTarget } from '../screens/navigation-target';
import type { ScreenAddress } from './screen-address';
import type { ContextRefs } from './up-parent';

/** A screen that the user has reached: an entry of the step history. */
export interface StepRecord extends ScreenAddress, ContextRefs {
  id: number;
  initiator: Initiator;
  /** Values for the screen. */
  data?: NavigationTarget['data'];
  /** The step that Up leads to, as long as it is in the history. */
  upParentId?: number;
  /** The address is shown, but its screen was refused. */
  updateUrlOnly?: boolean;
}
