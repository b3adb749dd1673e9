/** Why the app navigates: a tap on a link, Up, Back and so on. Compared by identity. */
export interface Initiator {
  readonly name: string;
}

/** A saved or deleted record, and the parent record that it was created for. */
export interface ChangedRecord {
  module?: string;
  modelId?: string;
  parentModule?: string;
  parentModelId?: string;
  /** The record was only removed from this list of its parent. */
  link?: string;
  isCreate?: boolean;
  /** The new record doesn't belong to the related list in which it was created. */
  isApart?: boolean;
  /** The user edited the whole series of a recurring event. */
  isParentRecurrence?: boolean;
}

/** Where to navigate: to an address, or where the initiator leads. */
export interface NavigationTarget {
  url?: string;
  initiator?: Initiator;
  /** Values for the next screen. */
  data?: Record<string, unknown>;
  /** The saved or deleted record. */
  contextOptions?: ChangedRecord;
  /** Called with the result. `cancel` is set if the navigation didn't take place. */
  callback?: (answer: { cancel?: unknown }) => void;
  [member: string]: unknown;
}
