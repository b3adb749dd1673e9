import { intersection, omit, omitBy, union } from 'lodash-es';
import { takeDeletedLinks } from '../../app/errors/deleted-links';
import { tellOfLostRecord } from '../../app/errors/lost-record-alert';
import { awaitAnswer } from '../../framework/api/await-answer';
import { HttpError } from '../../framework/api/http-error';
import type { RequestCallbacks } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { BeanLink } from '../../framework/records/bean';
import { copyAttributes } from '../../framework/records/bean-changes';
import type { Attributes } from '../../framework/records/model';
import { isSameFieldValue } from '../../framework/records/record-versions';
import type { SaveOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import { type RecordForm, RecordSaver } from './record-saver';
import { UnsavedRecord } from './unsaved-record';

/** What a save of several requests needs from its form. */
interface SavingForm extends Pick<RecordForm, 'syncAlert'> {
  /** Discards everything that was entered on the screen, and shows what the server has. */
  startAgain?(): void;
  /** A request has succeeded. */
  noteProgress?(): void;
}

/**
 * Saves that take several requests. Any request can fail, or succeed without its response arriving. The user then saves
 * again, and the server must end up with what was entered, exactly once. So a form keeps one `SaveProgress` for as long
 * as it is open, and sends everything except its own record through it:
 *
 * - `once` skips what an earlier save has finished, such as a file upload, and returns its earlier result;
 * - `save` stores a record that belongs to the form's record. The record gets its id before the first request, so the
 *   server creates it only once, and only changes are sent;
 * - `delete` succeeds when the record is already gone.
 *
 * `repeated-saves.browser.test.ts` tests every screen that saves this way. Add a row there for a new one.
 *
 * Records that are sent inside the request for the form's own record are prepared with `sendAlong`.
 */
export class SaveProgress {
  readonly #form: SavingForm;
  readonly #answers = new Map<unknown, unknown>();
  readonly #parts = new WeakMap<TarvoBean, PartSaver>();

  constructor(form: SavingForm) {
    this.#form = form;
  }

  /**
   * Runs a write unless it has already succeeded. The key identifies what the write is for: a file, a record or a name.
   */
  async once<Answer>(key: unknown, write: () => Promise<Answer>): Promise<Answer> {
    // The result stored under a key is always that of its own write.
    if (this.#answers.has(key)) return this.#answers.get(key) as Answer;
    const answer = await write();
    this.#answers.set(key, answer);
    this.#form.noteProgress?.();
    return answer;
  }

  /** Creates a new record through its link, or sends the changes of an existing one. */
  async save(record: TarvoBean): Promise<void> {
    await this.#getPart(record).save();
  }

  /** Does the same, but returns false if somebody else has deleted the record. */
  async saveUnlessDeleted(record: TarvoBean): Promise<boolean> {
    const isKnown = !record.isNew();
    try {
      await this.save(record);
      return true;
    } catch (error) {
      if (!isKnown) throw error;
      await this.expectDeleted(record, error);
      return false;
    }
  }

  /**
   * Passes on the error of a request unless it failed because somebody else has deleted the record. The user is told
   * what is lost.
   */
  async expectDeleted(record: TarvoBean, error: unknown): Promise<void> {
    const tell = () => tellOfLostRecord({ ...record.attributes, _module: record.module });
    const isGone = error instanceof HttpError && error.isGone;
    if (!isGone || !(await takeDeletedLinks([record], tell)).length) throw error;
    // The rejected request has closed the alert.
    this.#form.syncAlert({ pause: true });
  }

  /** Whether somebody else has changed the record in a way that the user has to decide about. */
  hasConflicts(record: TarvoBean, server: Attributes): boolean {
    return this.#getPart(record).hasConflicts(server);
  }

  #getPart(record: TarvoBean): PartSaver {
    const part = this.#parts.get(record) ?? new PartSaver(record, this.#form);
    this.#parts.set(record, part);
    return part;
  }

  /** Deletes a record that the server has, or may have because it was sent. */
  async delete(record: TarvoBean): Promise<void> {
    const id = record.id ?? record.newId;
    if (id) await this.once(record, () => deleteRecord(record.module, id));
  }
}

/** Gives a new record its final id, so that sending it again doesn't create a second one. */
export function assignId(record: TarvoBean): string {
  record.newId ??= generateUUID();
  return record.newId;
}

/** Prepares a new record for the request of another one. If the answer is lost, the next save knows what was sent. */
export function sendAlong(record: TarvoBean): string {
  record.sentAlong = [...(record.sentAlong ?? []), copyAttributes(record.attributes)];
  return assignId(record);
}

/** Leaves out the values that the server has got already, unless somebody else has changed them since. */
export function omitSent(record: TarvoBean, values: Attributes, sent: Attributes[] = []): Attributes {
  const typeOf = (name: string) => record.getFieldDefinition(name)?.type;
  const isSent = (value: unknown, name: string) =>
    sent.length > 0 && sent.every((version) => isSameFieldValue(typeOf(name), value, version[name]));
  return omitBy(values, isSent);
}

/** Marks a new record as stored because the request for another record included it. */
export function noteStored(record: TarvoBean): void {
  record.set({ id: assignId(record) }, { method: 'create' });
  record.sentAlong = undefined;
  record.setSyncedAttributes(record.attributes);
  if (record.link) record.link.isNew = false;
}

/** The fields to send: all fields of a new record, otherwise those that differ from the server's version. */
export function getUnsavedFields(record: TarvoBean): string[] {
  const lists = record.fieldsOfType('collection').map(({ name }) => name);
  const changes = record.getChangeDiff(record.isNew() ? {} : record.getSynced(), lists);
  return record._filterOutCalculatedFields(Object.keys(changes));
}

/** A record that is saved together with the form's record. It tracks by itself what the server has. */
class UnsavedPart extends UnsavedRecord {
  override readonly newId: string;
  override readonly separateFields: string[];
  readonly #form: SavingForm;

  constructor(record: TarvoBean, form: SavingForm) {
    super(record);
    this.#form = form;
    this.newId = assignId(record);
    this.separateFields = record.fieldsOfType('collection').map(({ name }) => name);
  }

  override get stored(): Attributes | null {
    return this.record.isNew() ? null : this.record.getSynced();
  }

  override setStored(values: Attributes): void {
    this.record.setSyncedAttributes(values);
  }

  override get changedFields(): string[] {
    return union(getUnsavedFields(this.record), this.unansweredFields);
  }

  /** The request for the form's record may have created this one, too. */
  protected override getFieldsChangedSinceSent(): string[] {
    const { sentAlong, attributes } = this.record;
    const changed = sentAlong ? Object.keys(omitSent(this.record, attributes, sentAlong)) : [];
    return union(super.getFieldsChangedSinceSent(), intersection(changed, getUnsavedFields(this.record)));
  }

  override giveUp(server: Attributes): void {
    super.giveUp(server);
    this.#form.startAgain?.();
  }
}

/** Saves a single record of this kind. */
class PartSaver implements RecordForm {
  readonly #unsaved: UnsavedPart;
  readonly #form: SavingForm;
  readonly #saver: RecordSaver;

  constructor(record: TarvoBean, form: SavingForm) {
    this.#unsaved = new UnsavedPart(record, form);
    this.#form = form;
    this.#saver = new RecordSaver(this, this.#unsaved);
  }

  _getChangedFields(): string[] {
    return this.#unsaved.changedFields;
  }

  getModelSaveOptions(fields: string[]): SaveOptions<TarvoBean> {
    return { relate: Boolean(this.#unsaved.record.link?.isNew), fields };
  }

  syncAlert(request: { pause: true }): void {
    this.#form.syncAlert(request);
  }

  hasConflicts(server: Attributes): boolean {
    return this.#unsaved.findConflicts(server).length > 0;
  }

  async save(): Promise<void> {
    const { record, separateFields } = this.#unsaved;
    const { id, link } = record;
    if (id && link?.isNew) {
      await linkRecord(record, link);
      this.#form.noteProgress?.();
    }
    const fields = this._getChangedFields();
    if (!fields.length) return;
    // The response includes the records in its lists. Some of them still have unsaved changes.
    const endFilter = record.filterAnswers((values) => omit(values, separateFields));
    await this.#saver.save(fields).finally(endFilter);
    this.#form.noteProgress?.();
  }
}

function deleteRecord(module: string, id: string): Promise<unknown> {
  return sendRequest(
    (callbacks) => app.api.records('delete', module, { id }, undefined, callbacks),
    ({ isGone }) => isGone,
  );
}

/** Links an existing record to another parent. This request doesn't send the record's own changes. */
async function linkRecord(record: TarvoBean, { name, bean }: BeanLink): Promise<void> {
  const path = { id: bean.id ?? '', link: name, relatedId: record.id, related: {} };
  const answer = await sendRequest((callbacks) =>
    app.api.relationships('create', bean.module, path, undefined, callbacks),
  );
  // This change was ours, not another user's.
  const { date_modified } = membersOf(membersOf(answer).related_record);
  if (date_modified) {
    record.set({ date_modified }, { silent: true });
    record.setSyncedAttributes({ ...record.getSynced(), date_modified });
  }
  record.link = { name, bean };
}

/** Sends a request of a save. Errors are shown to the user, except expected ones. */
export function sendRequest(
  send: (callbacks: RequestCallbacks) => unknown,
  isFine: (error: HttpError) => boolean = () => false,
): Promise<unknown> {
  return awaitAnswer(send).catch((error: HttpError) => {
    if (isFine(error)) return;
    app.error.handleHttpError(error);
    throw error;
  });
}
