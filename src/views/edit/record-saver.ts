import { askAboutConflict, askAboutUnseenValues } from '../../app/utils/ask-about-versions';
import type { Choice } from '../../app/utils/describe-choice';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { SaveOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { UnsavedRecord } from './unsaved-record';

/** What saving a record needs from the form. */
export interface RecordForm {
  _getChangedFields(): string[];
  getModelSaveOptions(fields: string[]): SaveOptions<TarvoBean>;
  /** Shows the progress alert again. */
  syncAlert(request: { pause: true }): void;
  /** Writes text that is still being typed to the record, and lets the user go on there. */
  noteTyping?(): void;
  /**
   * Called instead of `takeOver`, which puts the user's changes on top of another version. Returns false if the user has to
   * see the result before it is sent.
   */
  meetNews?(takeOver: () => void): Promise<boolean>;
  /** If the user may not change this version of the record, the form shows it and gives back what they have written. */
  handOutIfClosed?(server: Attributes): boolean;
}

/**
 * Sends the user's changes to a record. A lost response doesn't lead to a second record, and changes by other users
 * stay unless the user decides otherwise.
 */
export class RecordSaver {
  readonly #form: RecordForm;
  readonly #unsaved: UnsavedRecord;

  constructor(form: RecordForm, unsaved: UnsavedRecord) {
    this.#form = form;
    this.#unsaved = unsaved;
  }

  /**
   * Continues from another version of the record. Returns false if that needed a decision: the user sees the result
   * before it is saved.
   */
  async meet(server: Attributes): Promise<boolean> {
    if (this.#form.handOutIfClosed?.(server)) return false;
    const hasConflicts = () => this.#unsaved.findConflicts(server).length > 0;
    // The question also shows what is being typed, unless that turns out to be the same.
    if (hasConflicts()) this.#form.noteTyping?.();
    return (!hasConflicts() || (await this.#letUserDecide(server))) && this.#merge(server);
  }

  async save(fields: string[]): Promise<void> {
    const unsaved = this.#unsaved;
    const conflict = await this.#send(fields, (record) => unsaved.findConflicts(record).length > 0);
    const server = conflict?.newerRecord;
    if (!server) return;
    if (!(await this.#merge(server))) throw conflict;
    const rest = this.#form._getChangedFields();
    if (rest.length) {
      // The rejected request has closed the alert.
      this.#form.syncAlert({ pause: true });
      if (await this.#send(rest, () => true)) throw conflict;
    } else {
      unsaved.record.trigger('sync', unsaved.record, server, { method: 'update' });
    }
  }

  async #merge(server: Attributes): Promise<boolean> {
    const takeOver = () => this.#unsaved.adopt(server, this.#unsaved.getOwnValues());
    if (this.#form.meetNews) return this.#form.meetNews(takeOver);
    takeOver();
    return true;
  }

  /** Returns the refusal if another user has changed the record without touching the user's changes. */
  async #send(fields: string[], isForUser: (server: Attributes) => boolean): Promise<HttpError | undefined> {
    const { record, newId } = this.#unsaved;
    const save = this.#unsaved.startSave(fields);
    // If the app is closed before the answer arrives, the next save knows that the server may have the record.
    await app.drafts?.write();
    try {
      const options = this.#form.getModelSaveOptions(fields);
      await record.saveAsync(null, { ...options, newId, handlesConflicts: true });
      this.#unsaved.endSave(save, true);
      return undefined;
    } catch (error) {
      const isRefused = !(error instanceof HttpError) || error.isRefusal;
      if (isRefused) this.#unsaved.endSave(save, false);
      const isConflict = error instanceof HttpError && error.isConflict;
      if (!isConflict) {
        const isGone = error instanceof HttpError && error.isGone;
        if (!isGone || !(await this.#unsaved.dropDeletedLinks())) throw error;
        this.#form.syncAlert({ pause: true });
        return this.#send(fields, isForUser);
      }
      const server = error.newerRecord;
      if (server && this.#form.handOutIfClosed?.(server)) throw error;
      if ((server && !isForUser(server)) || (await this.#letUserDecide(server))) return error;
      throw error;
    }
  }

  /**
   * Returns whether the save can go on. If somebody else has changed the same values, the user sees the result first. Closing
   * the question keeps the changes: the next save asks again.
   */
  async #letUserDecide(server?: Attributes): Promise<boolean> {
    const unsaved = this.#unsaved;
    const conflicts = server ? unsaved.findConflicts(server) : [];
    const choice = server && this.#getChoice(server);
    if (choice && conflicts.some((name) => unsaved.isUnseen(name))) {
      const isOwn = await askAboutUnseenValues(conflicts, choice);
      if (isOwn === false) unsaved.leave(server, conflicts);
      return isOwn !== undefined;
    }
    const isMerged = await askAboutConflict(choice);
    if (!server || isMerged === undefined) return false;
    if (!isMerged) {
      unsaved.giveUp(server);
      return false;
    }
    unsaved.adopt(server, unsaved.getOwnValues());
    app.alert.show('changes_merged', {
      level: 'warning',
      messages: app.lang.get('LBL_MOBILE_CHANGES_MERGED'),
    });
    return false;
  }

  #getChoice(server: Attributes): Choice {
    const { record, ownFields } = this.#unsaved;
    return { fields: ownFields, own: record, server: app.data.createBean(record.module, server) };
  }
}
