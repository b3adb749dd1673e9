import { omit, union } from 'lodash-es';
import type { HttpError } from '../../framework/api/http-error';
import type { RequestCallbacks } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { BeanLink } from '../../framework/records/bean';
import type { Attributes } from '../../framework/records/model';
import type { SaveOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import { type RecordForm, RecordSaver } from './record-saver';
import { UnsavedRecord } from './unsaved-record';

/** What is told of the save as a whole. */
type SavingForm = Pick<RecordForm, 'syncAlert'>;

/**
 * Saving in several requests. Any of them can fail, or be carried out without its answer arriving; then the user saves
 * again, and the server has to end with what was entered, once. So a form keeps one of these for as long as it is open,
 * and sends through it whatever goes beside its own record:
 *
 * - `once` leaves out what an earlier save has finished, such as the upload of a file, and gives its answer again;
 * - `save` stores a record that belongs to the form's: it has its id before the first request, so the server makes it
 *   once, and only what the server doesn't have yet is sent;
 * - `delete` is content when the record is gone already.
 *
 * `repeated-saves.browser.test.ts` has every such screen go through it: a new one takes a row there.
 *
 * Records that are sent inside the request for the form's own record get their ids by `assignId`.
 */
export class SaveProgress {
  readonly #form: SavingForm;
  readonly #answers = new Map<unknown, unknown>();
  readonly #parts = new WeakMap<TarvoBean, PartSaver>();

  constructor(form: SavingForm) {
    this.#form = form;
  }

  /** Does something unless it has been done. The key is what it is done for: a file, a record or a name. */
  async once<Answer>(key: unknown, write: () => Promise<Answer>): Promise<Answer> {
    // What is kept under a key is what the write for it has given.
    if (this.#answers.has(key)) return this.#answers.get(key) as Answer;
    const answer = await write();
    this.#answers.set(key, answer);
    return answer;
  }

  /** Stores a new record through its link, or what has changed in a stored one. */
  async save(record: TarvoBean): Promise<void> {
    const part = this.#parts.get(record) ?? new PartSaver(record, this.#form);
    this.#parts.set(record, part);
    await part.save();
  }

  /** Deletes a record that the server has, or may have because it was sent. */
  async delete(record: TarvoBean): Promise<void> {
    const id = record.id ?? record.newId;
    if (id) await this.once(record, () => deleteRecord(record.module, id));
  }
}

/** Gives a new record the id under which the server will have it, however often it is sent. */
export function assignId(record: TarvoBean): string {
  record.newId ??= generateUUID();
  return record.newId;
}

/** Notes that the server has a new record since the request for another one, which brought it along. */
export function noteStored(record: TarvoBean): void {
  record.set({ id: assignId(record) }, { method: 'create' });
  record.setSyncedAttributes(record.attributes);
  if (record.link) record.link.isNew = false;
}

/** The fields of a record that are to be sent: all of a new one, else what differs from the server's version. */
export function getUnsavedFields(record: TarvoBean): string[] {
  const lists = record.fieldsOfType('collection').map(({ name }) => name);
  const changes = record.getChangeDiff(record.isNew() ? {} : record.getSynced(), lists);
  return record._filterOutCalculatedFields(Object.keys(changes));
}

/** A record that is saved together with the one of a form. It knows itself what the server has of it. */
class UnsavedPart extends UnsavedRecord {
  override readonly newId: string;
  override readonly separateFields: string[];

  constructor(record: TarvoBean) {
    super(record);
    this.newId = assignId(record);
    this.separateFields = record.fieldsOfType('collection').map(({ name }) => name);
  }

  override get stored(): Attributes | null {
    return this.record.isNew() ? null : this.record.getSynced();
  }

  override noteStored(values: Attributes): void {
    this.record.setSyncedAttributes(values);
  }

  override get changedFields(): string[] {
    return union(getUnsavedFields(this.record), this.unansweredFields);
  }
}

/** Saves such a record. */
class PartSaver implements RecordForm {
  readonly #unsaved: UnsavedPart;
  readonly #form: SavingForm;
  readonly #saver: RecordSaver;

  constructor(record: TarvoBean, form: SavingForm) {
    this.#unsaved = new UnsavedPart(record);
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

  async save(): Promise<void> {
    const { record, separateFields } = this.#unsaved;
    const { id, link } = record;
    if (id && link?.isNew) await linkRecord(record, link);
    const fields = this._getChangedFields();
    if (!fields.length) return;
    const { parse } = record;
    // An answer brings the records of its lists along, of which some are still to be saved.
    record.parse = (...answer) => omit(membersOf(parse.apply(record, answer)), separateFields);
    await this.#saver.save(fields).finally(() => {
      record.parse = parse;
    });
  }
}

function deleteRecord(module: string, id: string): Promise<unknown> {
  return sendRequest(
    (callbacks) => app.api.records('delete', module, { id }, undefined, callbacks),
    ({ isGone }) => isGone,
  );
}

/** Hands a stored record to another owner. Its own changes are not for this request. */
async function linkRecord(record: TarvoBean, { name, bean }: BeanLink): Promise<void> {
  const path = { id: bean.id ?? '', link: name, relatedId: record.id, related: {} };
  const answer = await sendRequest((callbacks) =>
    app.api.relationships('create', bean.module, path, undefined, callbacks),
  );
  // That was no change of somebody else.
  const { date_modified } = membersOf(membersOf(answer).related_record);
  if (date_modified) {
    record.set({ date_modified }, { silent: true });
    record.setSyncedAttributes({ ...record.getSynced(), date_modified });
  }
  record.link = { name, bean };
}

/** Sends a request of a save. The user hears what goes wrong, unless that is fine. */
export function sendRequest(
  send: (callbacks: RequestCallbacks) => unknown,
  isFine: (error: HttpError) => boolean = () => false,
): Promise<unknown> {
  return new Promise((resolve, reject) => {
    send({
      success: resolve,
      error(error) {
        if (isFine(error)) {
          resolve(undefined);
          return;
        }
        app.error.handleHttpError(error);
        reject(error);
      },
    });
  });
}
