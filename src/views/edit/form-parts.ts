import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/**
 * Data that is entered on the same screen as the form's record and saved with it, such as line items. The form asks a
 * single question about all of it when the user leaves, and keeps it when the session expires.
 */
export interface FormParts<Draft = unknown> {
  /** Fields that contain the parts. They aren't sent like other fields, and keep the user's values when a save is answered. */
  separateFields: string[];
  /** The entered records, if there are any. */
  readonly records?: TarvoBean[];
  /** Called before the user's first change on the screen. */
  begin?(): void;
  hasChanges(): boolean;
  discardChanges(): void;
  /** Whether the user and somebody else have changed the same parts. Takes the server's version of the form's record. */
  hasConflicts?(server: Attributes): boolean;
  /** Continues from the parts in the server's version, with the user's changes on top. */
  adopt?(server: Attributes): void;
  /** Validates everything, so that each field shows its error. */
  isValid(): Promise<boolean>;
  /** Clears the new record's parent in the parts, because somebody else has deleted it. */
  leaveParent?(id: string): void;
  /**
   * Adds the parts to the request for the form's new record, which gets this id. Returns the fields that contain them.
   * `noteStored` follows when the server has stored everything.
   */
  sendAlong?(id: string): string[];
  noteStored?(): void;
  /** Runs after the record itself has been saved. */
  save(): Promise<void>;
  /** Plain data and files, which also survive the end of the app. */
  getDraft(): Draft;
  /** Restores the result of `getDraft` on another screen for the same record. */
  enterDraft(draft: Draft): void;
}
