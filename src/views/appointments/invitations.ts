import { HttpError } from '../../framework/api/http-error';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { FormParts } from '../edit/form-parts';

const FIELD = 'send_invites';

/**
 * The invitations to a new call or meeting. They need a separate request, because the server only sends them once it
 * has the record and its guests.
 */
export class Invitations implements FormParts<boolean> {
  readonly separateFields = [FIELD];
  readonly #record: TarvoBean;
  #areSent = false;
  /** The server may already have sent the invitations: the response was lost. */
  #isUnanswered = false;

  constructor(record: TarvoBean) {
    this.#record = record;
  }

  hasChanges(): boolean {
    return !this.#areSent && Boolean(this.#record.get(FIELD));
  }

  discardChanges(): void {
    this.#record.set(FIELD, false);
  }

  isValid(): Promise<boolean> {
    return Promise.resolve(true);
  }

  getDraft(): boolean {
    return this.hasChanges();
  }

  enterDraft(isWanted: boolean): void {
    this.#record.set(FIELD, isWanted);
  }

  async save(): Promise<void> {
    if (!this.hasChanges()) return;
    try {
      await this.#record.saveAsync(null, { fields: [FIELD], handlesConflicts: true });
    } catch (error) {
      if (!(error instanceof HttpError)) throw error;
      const { isConflict, isRefusal, newerRecord } = error;
      this.#isUnanswered ||= !isRefusal;
      if (!isConflict) throw error;
      // The phone repeats a request by itself if the connection breaks. Then the server already has the first one.
      this.#isUnanswered ||= Boolean(newerRecord?.[FIELD]);
      // The record is new, so a newer version on the server comes from the first request, not from another user.
      if (!this.#isUnanswered) {
        this.#record.set({ date_modified: newerRecord?.date_modified }, { silent: true });
        await this.save();
      }
    }
    this.#areSent = true;
  }
}
