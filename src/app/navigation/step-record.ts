import type { Initiator, NavigationTarget } from '../screens/controller-contract';
import type { ScreenOptions } from '../screens/screen-options';
import type { Step } from './step';

/** A screen that the user has reached: an entry of the step history. */
export interface StepRecord extends Omit<NavigationTarget, 'callback'> {
  id: number;
  /** With its "#". */
  url: string;
  initiator: Initiator;
  /** Missing for an address that no step matches. */
  stepDef?: Step;
  screenOptions?: ScreenOptions;
  /** The step that Up leads to, as long as it is in the history. */
  upParentId?: number;
  /** The list that the user had left last when the screen was opened. */
  contextList?: number;
  /** The dashboard, or record with a dashboard, that the user had left last. */
  contextRec?: number;
  /** The address is shown, but its screen was refused. */
  updateUrlOnly?: boolean;
}
