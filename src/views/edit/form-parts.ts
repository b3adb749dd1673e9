import type { TarvoBean } from '../../framework/records/tarvo-bean';

/**
 * What is entered on the same screen as the record of a form and saved with it, such as line items. The form asks one
 * question for all of it when it is left, and keeps it together when the sign-in runs out.
 */
export interface FormParts<Draft = unknown> {
  /** Collection-type fields that hold them. They keep what the user has entered when a save is answered. */
  separateFields: string[];
  /** The records that are entered, where there are some. */
  readonly records?: TarvoBean[];
  hasChanges(): boolean;
  discardChanges(): void;
  /** Checks everything, so that each field shows what is wrong with it. */
  isValid(): Promise<boolean>;
  /** Runs after the record itself has been saved. */
  save(): Promise<void>;
  getDraft(): Draft;
  /** Enters what `getDraft` has given, on another screen for the same record. */
  enterDraft(draft: Draft): void;
}
