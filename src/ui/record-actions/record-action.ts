import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** A place that offers record actions: "context-menu", "toolbar", "right-menu-list" ... */
export type ActionPlace = string;

type StateName = 'isVisible' | 'isEnabled' | 'isMultipleChoice' | 'isLoading' | 'isFavorite';

/** Something that the user can do with a record, described once for every place that offers it. */
export interface RecordAction {
  name: string;
  /** A label key, or the text itself. */
  label?: string;
  iconKey?: string;
  /** The second icon of an action with two states. */
  extraIconKey?: string;
  types?: ActionPlace[];
  /** The modules whose records have the action; without it all have. */
  modules?: string[];
  /** The lowest comes first; without a rank the action comes last. */
  rank?: number;
  handler?(...args: unknown[]): unknown;
  /** Decide the states of the same name for a view and record. */
  stateHandlers?: Partial<Record<StateName, (view: unknown, record: TarvoBean) => unknown>>;
  isVisible?: boolean;
  isEnabled?: boolean;
  /** Asks which of several values is meant; the menu stays open meanwhile. */
  isMultipleChoice?: boolean;
  isLoading?: boolean;
  isOnlineOnly?: boolean;
  /** Alone in the right menu, it runs from the header's button. */
  isQuickAction?: boolean;
  isFavorite?: boolean;
  /** Closes the menu that it was chosen from. */
  autoClose?: boolean;
  /** Added by an extension. */
  custom?: boolean;
  [member: string]: unknown;
}
