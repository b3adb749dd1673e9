import { difference, omit, pick } from 'lodash-es';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { copyAttributes } from '../../framework/records/bean-changes';
import type { Attributes } from '../../framework/records/model';
import type { SaveOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { findConflictingFields } from './conflicting-fields';
import { SentParts } from './sent-parts';

const CONFLICT = 409;

/** What the saving of a record needs from the form in which it was changed. */
export interface RecordForm {
  /** The record as the server has it; none for a new one. */
  _modelBackup: Attributes | null;
  /** The id that a new record gets. */
  newId: string;
  /** Collection-type fields whose records are saved by themselves: they keep what the user has entered. */
  separateFields?: string[];
  backupModel(attributes: Attributes): void;
  _getChangedFields(): string[];
  getModelSaveOptions(fields: string[]): SaveOptions<TarvoBean>;
  /** Says again that the record is being saved. */
  syncAlert(request: { pause: true }): void;
}

/**
 * Sends what the user has changed in a record. A lost answer makes no second record, and what somebody else has changed
 * meanwhile stays, unless the user decides otherwise.
 */
export class RecordSaver {
  readonly #form: RecordForm;
  readonly #record: TarvoBean;
  /** The record as it was sent without getting an answer: the server may have it. */
  #unanswered: Attributes = {};

  readonly #parts: SentParts;

  constructor(form: RecordForm, record: TarvoBean) {
    this.#form = form;
    this.#record = record;
    this.#parts = new SentParts(record);
  }

  async save(fields: string[]): Promise<void> {
    const server = await this.#send(fields, (record) => this.#findConflicts(record).length > 0);
    if (!server) return;
    this.#adopt(server, this.#getOwnValues());
    const rest = this.#form._getChangedFields();
    if (rest.length) {
      // The refused request has taken the alert down.
      this.#form.syncAlert({ pause: true });
      await this.#send(rest, () => true);
    } else {
      this.#record.trigger('sync', this.#record, server, { method: 'update' });
    }
  }

  /** Gives the server's record when somebody has changed it in a way that leaves the user's changes alone. */
  async #send(fields: string[], isForUser: (server: Attributes) => boolean): Promise<Attributes | undefined> {
    this.#parts.note(difference(fields, this.#form.separateFields ?? []));
    try {
      await this.#record.saveAsync(null, {
        ...this.#form.getModelSaveOptions(fields),
        newId: this.#form.newId,
      });
      return undefined;
    } catch (error) {
      if (!(error instanceof HttpError)) throw error;
      const isAnswered = error.status > 0 && error.status < 500;
      if (!isAnswered) this.#unanswered = copyAttributes(this.#record.attributes);
      if (!isAnswered || error.status === CONFLICT) this.#refreshScreens();
      if (error.status !== CONFLICT) throw error;
      const server = error.newerRecord;
      if (server && !isForUser(server)) return server;
      await this.#letUserDecide(server);
      throw error;
    }
  }

  /** The server has, or may have, another version now than the screens below. They read it when they are shown. */
  #refreshScreens(): void {
    const { module, id } = this.#record;
    const changes = id ? { detail: [{ module, modelId: id }] } : { list: { modules: [module] } };
    app.controller.layoutManager.invalidateLayouts(changes);
  }

  async #letUserDecide(server?: Attributes): Promise<void> {
    const own = this.#getOwnValues();
    let isClosed = false;
    const isMerged = await app.dialogs.showConfirm(app.lang.get('ERR_MOBILE_CONFLICT'), {
      buttonLabels: [app.lang.get('LBL_MOBILE_DISCARD'), app.lang.get('LBL_MOBILE_MERGE')],
      callback: (button) => {
        isClosed = !button;
      },
    });
    // Closed without an answer the question drops nothing: the next save asks again.
    if (!server || isClosed) return;
    this.#adopt(server, isMerged ? own : {});
    if (!isMerged) return;
    app.alert.show('changes_merged', {
      level: 'warning',
      messages: app.lang.get('LBL_MOBILE_CHANGES_MERGED'),
    });
  }

  /** A new record that the server has already is this one: only its answer was lost. */
  #findConflicts(server: Attributes): string[] {
    const { _modelBackup } = this.#form;
    if (!_modelBackup) return [];
    return findConflictingFields(this.#getOwnValues(), server, [_modelBackup, this.#unanswered]);
  }

  /** What the server doesn't have from the user. What it works out itself is nobody's change. */
  #getOwnValues(): Attributes {
    const reference = this.#form._modelBackup ?? this.#unanswered;
    const changes = this.#record.getChangeDiff(reference, this.#form.separateFields);
    const names = Object.keys(changes).filter((name) => {
      const { calculated, enforced } = this.#record.getFieldDefinition(name) ?? {};
      return !(calculated && enforced);
    });
    return pick(this.#record.attributes, names);
  }

  /** Goes on from the server's record, with the user's values over it. */
  #adopt(server: Attributes, own: Attributes): void {
    const record = this.#record;
    this.#parts.settle(server);
    record.inSync = true;
    record.set(omit(server, Object.keys(own), this.#form.separateFields ?? []), { method: 'read' });
    record.inSync = null;
    record.setSyncedAttributes(server);
    if (record.link) record.link.isNew = false;
    // What other screens have told of the record, and the server doesn't, is no change of the user.
    this.#form.backupModel({ ...this.#form._modelBackup, ...copyAttributes(server) });
  }
}
