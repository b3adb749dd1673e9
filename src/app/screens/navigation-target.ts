/** Why the app moves: a tap on a link, Up, Back ... Compared by identity. */
export interface Initiator {
  readonly name: string;
}

/** A record that was saved or deleted, and the one that it was made for. */
export interface ChangedRecord {
  module?: string;
  modelId?: string;
  parentModule?: string;
  parentModelId?: string;
  isCreate?: boolean;
  /** The whole series of a recurring event was edited. */
  isParentRecurrence?: boolean;
}

/** Where to go: to an address, or where the initiator leads. */
export interface NavigationTarget {
  url?: string;
  initiator?: Initiator;
  /** Values for the screen that opens. */
  data?: Record<string, unknown>;
  /** What was saved or deleted. */
  contextOptions?: ChangedRecord;
  /** Hears whether the navigation took place. */
  callback?: (answer: { cancel?: unknown }) => void;
  [member: string]: unknown;
}
