import { isPlainObject, omit, pick, union } from 'lodash-es';
import type { FileUpload } from '../../framework/api/record-requests';
import { copyAttributes } from '../../framework/records/bean-changes';
import type { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import { copyEntered, type Draft, enterAgain } from './drafts';
import type { FormParts } from './form-parts';
import { UnsavedRecord } from './unsaved-record';

/** What a save does with the file of a field. */
export type FileOperationKind = 'create' | 'delete';

/** A file that the user has chosen for a field, or removed from it. */
export interface FileOperation {
  kind: FileOperationKind;
  file?: FileUpload;
  /** The server has done it. */
  isDone?: boolean;
}

/** The form in which a record is changed. */
interface EnteringForm {
  context: Context;
  parts?: FormParts;
  /** The record learns what is typed only when the user leaves the input. */
  getTypingFields(): string[];
}

/**
 * What the server doesn't have yet of a form: the values that the user has entered, the files that were chosen, and the
 * saves without an answer. It keeps all of that in the record while answers of the server are read into it.
 */
export class UnsavedForm extends UnsavedRecord {
  override newId = generateUUID();
  /** What the next save does with files, by field. The last thing that the user has done with a field counts. */
  readonly files = new Map<string, FileOperation>();
  readonly #form: EnteringForm;
  readonly #parse: TarvoBean['parse'];
  #stored: Attributes | null = null;
  /** The values before the user's first change; none as long as there was no touch or key. */
  #before?: Attributes;
  /** What the server has for the fields that kept the user's value. */
  #withheld: Attributes = {};

  constructor(form: EnteringForm, record: TarvoBean) {
    super(record);
    this.#form = form;
    this.#parse = record.parse;
    record.parse = (answer, options) => {
      const values = this.#parse.call(record, answer, options);
      return isPlainObject(values) ? this.#withhold(membersOf(values), membersOf(options).method) : values;
    };
  }

  /** Takes what must not get into the record out of an answer. */
  #withhold(values: Attributes, method: unknown): Attributes {
    const kept = method === 'read' ? this.#getFieldsKeptByReads() : this.separateFields;
    const stored: Attributes = { ...this.#before, ...values };
    this.#withheld = Object.fromEntries(kept.map((name) => [name, stored[name]]));
    return omit(values, kept);
  }

  /** What comes back from a save is what the user has entered, as the server writes it. News leave more alone. */
  #getFieldsKeptByReads(): string[] {
    const { parts } = this.#form;
    const entered = [...this.enteredFields, ...this.#form.getTypingFields(), ...this.files.keys()];
    return parts?.hasChanges() ? [...entered, ...parts.separateFields] : entered;
  }

  override get separateFields(): string[] {
    return [...(this.#form.parts?.separateFields ?? []), ...this.files.keys()];
  }

  // What the server has

  override get stored(): Attributes | null {
    return this.#stored;
  }

  override noteStored(values: Attributes = this.#getServerValues()): void {
    this.#stored = values;
    this.#form.context.set('_modelBackup', values);
    if (this.#before) this.#before = values;
  }

  /** The record as the server has it after an answer. */
  #getServerValues(): Attributes {
    return copyAttributes({ ...this.record.attributes, ...this.#withheld });
  }

  // What the user has entered

  /** The user begins to do something. */
  begin(): void {
    this.#before ??= copyAttributes(this.record.attributes);
  }

  /** The app itself has filled in these fields. */
  leaveOut(names: string[]): void {
    const filledIn = copyAttributes(pick(this.record.attributes, names));
    if (this.#before) this.#before = { ...this.#before, ...filledIn };
  }

  /** Names of the fields that the user has changed, and of those that have followed. */
  get enteredFields(): string[] {
    const changed = this.#before ? Object.keys(this.record.getChangeDiff(this.#before)) : [];
    return union(changed, this.unansweredFields);
  }

  get enteredValues(): Attributes {
    return pick(this.record.attributes, this.enteredFields);
  }

  get waitingFiles(): FileOperation[] {
    return [...this.files.values()].filter(({ isDone }) => !isDone);
  }

  hasChanges(): boolean {
    const { parts } = this.#form;
    const isEntered = this.enteredFields.length || this.#form.getTypingFields().length;
    return Boolean(isEntered || this.waitingFiles.length || parts?.hasChanges());
  }

  /** Whatever the record holds now is no change any more. */
  forget(): void {
    this.#before = undefined;
    this.#withheld = {};
    this.unanswered = [];
    this.files.clear();
  }

  /** The server has deleted the new record that a save had made. The next one makes another. */
  startAgain(): void {
    this.record.unset('id');
    this.newId = generateUUID();
    this.#stored = null;
    this.unanswered = [];
    for (const operation of this.files.values()) operation.isDone = false;
  }

  // For another screen

  /** All of it, for the form that comes in the place of this one; nothing when there is nothing to lose. */
  getDraft(): Draft | undefined {
    const { parts } = this.#form;
    const hasParts = parts?.hasChanges();
    if (!this.enteredFields.length && !this.waitingFiles.length && !hasParts) return undefined;
    // By its date the server finds out what somebody else has changed since.
    const own = omit(this.enteredValues, parts?.separateFields ?? []);
    const values = copyEntered({ ...pick(this.stored, 'date_modified'), ...own });
    return {
      values,
      before: pick(this.stored, Object.keys(values)),
      newId: this.newId,
      files: [...this.files],
      unanswered: this.unanswered,
      parts: hasParts && parts?.getDraft(),
    };
  }

  enterDraft(draft: Draft): void {
    this.newId = draft.newId;
    this.begin();
    if (this.stored) this.noteStored({ ...this.stored, ...draft.before });
    this.unanswered = draft.unanswered;
    for (const [field, operation] of draft.files) this.files.set(field, operation);
    enterAgain(this.record, draft.values);
    if (draft.parts) this.#form.parts?.enterDraft(draft.parts);
  }

  /** Lets answers into the record as they come. */
  end(): void {
    this.record.parse = this.#parse;
  }
}
