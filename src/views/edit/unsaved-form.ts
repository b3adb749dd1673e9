import { difference, intersection, isFunction, omit, omitBy, pick, union } from 'lodash-es';
import { takeDeletedLinks } from '../../app/errors/deleted-links';
import { enterValues } from '../../fields/currency/choose-currency';
import type { FileUpload } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { convertAmount } from '../../framework/records/amounts';
import { copyAttributes } from '../../framework/records/bean-changes';
import type { Context } from '../../framework/records/context';
import { FILE_DETAILS, toFileVersion } from '../../framework/records/documents/file-version';
import { hasValueOf } from '../../framework/records/known-values';
import { type Attributes, FROM_SERVER, type SetOptions } from '../../framework/records/model';
import {
  ADOPTED,
  findConflicts,
  findNews,
  isSameFieldValue,
  isSameVersion,
  withCompanions,
} from '../../framework/records/record-versions';
import { listFieldsNaming } from '../../framework/records/relations/module-links';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { membersOf, recordsOf } from '../../framework/utils/members';
import { copyEntered, type Draft, enterAgain } from '../drafts/drafts';
import { describeItem, labelTexts } from '../drafts/lost-texts';
import { describeUnfinished, type FinishingForm, finish } from '../drafts/unfinished';
import type { FormParts } from './form-parts';
import { UnsavedRecord } from './unsaved-record';

/** What a save does with the file of a field. */
export type FileOperationKind = 'create' | 'delete';

/** A file that the user has chosen for a field, or removed from it. */
export interface FileOperation {
  kind: FileOperationKind;
  file?: FileUpload;
  /** The server has completed the operation. */
  isDone?: boolean;
  /** The operation got no answer, or one that it replaces. The server may have completed it. */
  isUnanswered?: boolean;
}

/** Stands for text that the record doesn't have yet. It equals no value, and can be compared as an amount, too. */
const TYPING = Number.NaN;

/** The DOM events with which the user starts to interact with a screen. */
export function onStart(begin: () => void): DomEvents {
  // A screen reader's tap only fires the second one.
  return { pointerdown: begin, mousedown: begin, keydown: begin, input: begin };
}

/** Values that a button enters in the form, instead of the user. */
export interface Proposal {
  values: Attributes;
  /** The record as the user saw it when they tapped the button. */
  seen?: Attributes;
}

/** The form that edits the record. */
interface EnteringForm extends FinishingForm {
  context: Context;
  parts?: FormParts;
  leavesAside(version: Attributes): boolean;
  /** Names of the fields being typed in. The record only gets their values when the input loses focus. */
  getTypingFields(): string[];
  /** Writes text that is still being typed to the record. */
  endTyping(): void;
}

/**
 * Everything in a form that the server doesn't have yet: entered values, chosen files, and saves without a response.
 * Protects these values in the record when responses of the server are read into it.
 */
export class UnsavedForm extends UnsavedRecord {
  override newId = generateUUID();
  /** File operations for the next save, by field. Only the last one per field counts. */
  readonly files = new Map<string, FileOperation>();
  /** Something was stored, but the save didn't finish. The next one does, even if there is nothing left to send. */
  isHalfSaved = false;
  /** Entered after each load, until the user has decided about it. */
  proposal?: Proposal;
  readonly #form: EnteringForm;
  /** Here, the fields find what the server has. A question about that can stay open longer than the form. */
  readonly #context: Context;
  /** Stops filtering answers before they reach the record. */
  readonly end: () => void;
  readonly #isForNewRecord: boolean;
  #stored: Attributes | null = null;
  /** The values before the user's first change. Not set until the first touch or key press. */
  #before?: Attributes;
  /** What the user saw before the app closed the form. It may have returned with a newer version. */
  #formerlySeen?: Attributes;
  /** The server's values of the fields that kept the user's value. */
  #withheld: Attributes = {};

  constructor(form: EnteringForm, record: TarvoBean) {
    super(record);
    this.#form = form;
    this.#context = form.context;
    this.#isForNewRecord = !record.id;
    this.end = record.filterAnswers((values, { method }) => this.#withhold(values, method));
  }

  /** Removes values from a response that must not overwrite the record. */
  #withhold(values: Attributes, method: unknown): Attributes {
    const isRead = method === 'read';
    if (isRead && this.#stored && this.#form.leavesAside(values)) {
      this.#withheld = this.#stored;
      return {};
    }
    const entered = isRead ? withCompanions(this.#getFieldsKeptByReads(), this.amounts) : this.separateFields;
    const seen = isRead ? this.#getSeenVersion(values, entered) : {};
    if (isRead) this.mergeRecords(values, difference(entered, this.separateFields));
    const merged = isRead
      ? omit(this.merge(pick(this.record.attributes, entered), values), Object.keys(seen))
      : {};
    const kept = union(entered, Object.keys(seen), Object.keys(merged));
    const stored: Attributes = { ...this.#before, ...values, ...seen };
    this.#withheld = Object.fromEntries(kept.map((name) => [name, stored[name]]));
    return { ...omit(values, kept), ...merged };
  }

  /**
   * The user can change values while the form is loading. If somebody else has changed the same ones, the form stays at
   * the version that this user has seen. The server then reports a conflict when the form is saved. The same goes for values
   * that the phone didn't have.
   */
  #getSeenVersion(answer: Attributes, entered: string[]): Attributes {
    const { seen } = this;
    const isOfThisVersion =
      seen && isSameVersion(seen, answer) && !entered.some((name) => this.isUnseen(name));
    if (!seen?.date_modified || isOfThisVersion) return {};
    const own = { ...pick(this.record.attributes, entered), ...this.#typedValues };
    const changed = this.compare(own, answer);
    return changed.length ? this.#pickSeen(seen, changed) : {};
  }

  /** What the form keeps of the version that the user has seen, when others have changed these fields. */
  #pickSeen(seen: Attributes, changed: string[]): Attributes {
    const amounts = changed.includes('currency_id') ? this.amounts : [];
    const details = changed.some((name) => this.files.has(name)) ? FILE_DETAILS : [];
    const names = ['date_modified', ...changed, ...amounts, ...details].filter((name) => name in seen);
    return Object.fromEntries(names.map((name) => [name, hasValueOf(seen, name) ? seen[name] : undefined]));
  }

  /** The name of a chosen file doesn't tell whether the server has it. */
  protected override compare(own: Attributes, server: Attributes): string[] {
    const files = [...this.files].map(([field, { file }]) => [
      field,
      file ? toFileVersion(file.fileData) : '',
    ]);
    return super.compare({ ...own, ...pick(Object.fromEntries(files), Object.keys(own)) }, server);
  }

  /** Enters the proposed values, except where the user has entered something else. */
  enterProposal(): void {
    const { values, seen } = this.proposal ?? {};
    if (values) this.enterGiven(omit(values, this.enteredFields), seen);
  }

  /**
   * Enters the values of a button. If somebody else has changed the same ones since the user tapped it, the form stays at
   * the version of that moment, and the save asks the user.
   */
  enterGiven(values: Attributes, seen: Attributes = {}): void {
    const { record } = this;
    enterValues(record, values);
    const server = this.#stored ?? {};
    if (!seen.date_modified || isSameVersion(seen, server)) return;
    const names = withCompanions(Object.keys(values), this.amounts).filter((name) => name in seen);
    const own = pick(record.attributes, names);
    const changed = findConflicts({ own, server, seen: [seen] }, this.typeOf);
    if (!changed.length) return;
    // The button may enter what the user has already seen there. It still counts as a change, and is sent.
    const same = changed.filter((name) => isSameFieldValue(this.typeOf(name), own[name], seen[name]));
    record.set(pick(seen, 'date_modified'), FROM_SERVER);
    this.setStored(omit({ ...server, ...this.#pickSeen(seen, changed) }, same));
  }

  /** The response to a save contains the user's values in the server's format. Other updates overwrite less. */
  #getFieldsKeptByReads(): string[] {
    const { parts } = this.#form;
    const entered = [...this.enteredFields, ...this.#form.getTypingFields(), ...this.files.keys()];
    return parts?.hasChanges() ? [...entered, ...parts.separateFields] : entered;
  }

  override get separateFields(): string[] {
    return [...(this.#form.parts?.separateFields ?? []), ...this.files.keys()];
  }

  // Changes by other users

  /** Files and parts are sent on their own, but the user decides about everything at once. */
  override findConflicts(server: Attributes): string[] {
    const { parts } = this.#form;
    const chosen = [...this.files].filter(([, { isDone, isUnanswered }]) => !isDone && !isUnanswered);
    const files = pick(
      this.record.attributes,
      chosen.map(([field]) => field),
    );
    return [
      ...super.findConflicts(server),
      ...(this.#stored ? this.compare({ ...files, ...this.#typedValues }, server) : []),
      ...(parts?.hasConflicts?.(server) ? parts.separateFields : []),
    ];
  }

  override get ownFields(): string[] {
    const { parts } = this.#form;
    const files = [...this.files].flatMap(([field, { isDone }]) => (isDone ? [] : field));
    return [...super.ownFields, ...files, ...(parts?.hasChanges() ? parts.separateFields : [])];
  }

  /** Parts that a save has stored before it failed have changed the server's totals. That was nobody else. */
  protected override getOwnTotals(): Attributes {
    return this.isHalfSaved ? {} : super.getOwnTotals();
  }

  /** The record doesn't have these values yet. Whatever they are, the user has changed them. */
  get #typedValues(): Attributes {
    return Object.fromEntries(this.#form.getTypingFields().map((name) => [name, TYPING]));
  }

  protected override get keptFields(): string[] {
    return [...this.separateFields, ...this.#form.getTypingFields()];
  }

  override adopt(server: Attributes, own: Attributes): void {
    const news = findNews(this.#formerlySeen ?? this.#stored ?? server, server, this.typeOf);
    this.#formerlySeen = undefined;
    this.#form.parts?.adopt?.(server);
    super.adopt(server, own);
    if (this.proposal) this.proposal.seen = server;
    this.record.trigger(ADOPTED, Object.keys(own), news);
  }

  override leave(server: Attributes, names: string[]): void {
    const { parts } = this.#form;
    if (intersection(names, parts?.separateFields ?? []).length) parts?.discardChanges();
    for (const name of names) this.files.delete(name);
    super.leave(server, names);
  }

  override giveUp(server: Attributes): void {
    const { isIncomplete } = this;
    this.#form.endTyping();
    this.forget();
    this.isHalfSaved = isIncomplete;
    super.adopt(server, {});
    this.#form.parts?.discardChanges();
    this.record.trigger(ADOPTED, [], []);
  }

  // What the server has

  override get stored(): Attributes | null {
    return this.#stored;
  }

  protected override get seen(): Attributes | undefined {
    return this.#stored ?? this.#before;
  }

  override setStored(values: Attributes = this.getServerValues()): void {
    this.#stored = values;
    this.#context.set('_modelBackup', values);
    if (this.#before) this.#before = values;
  }

  /** The record as the server has it after a response. */
  getServerValues(): Attributes {
    return copyAttributes({ ...this.record.attributes, ...this.#withheld });
  }

  /** The parent of a new record can be deleted, too. The record is then saved without it. */
  override async dropDeletedLinks(): Promise<boolean> {
    const { parentModel } = this.#context.attributes;
    const isDue = this.record.link?.isNew && parentModel;
    const [parent] = isDue ? await takeDeletedLinks([parentModel]) : [];
    if (parent) this.#leaveParent(parent);
    return (await super.dropDeletedLinks()) || Boolean(parent);
  }

  #leaveParent({ id = '' }: TarvoBean): void {
    const { record } = this;
    const names = listFieldsNaming(record.module, record.attributes, id);
    record.set(Object.fromEntries(names.map((name) => [name, ''])));
    this.#form.parts?.leaveParent?.(id);
    this.leaveLink();
  }

  /** The new record is created on its own, and no longer through the link of another one. */
  leaveLink(): void {
    delete this.record.link;
    // The form now shows the fields in which the user can choose another parent.
    this.#context.unset('link');
  }

  // What the user has entered

  /** The user starts to interact with the form. */
  begin(): void {
    if (this.#before) return;
    this.#before = copyAttributes(this.record.attributes);
    this.#form.parts?.begin?.();
  }

  /**
   * Lets the app fill in values, which can arrive after the user has started. What the user has entered stays, and only that
   * counts as entered. Amounts follow the new currency, unless the user has chosen one.
   *
   * Values that are given by name belong together: if the user may not edit one of them, this fills in none and returns false.
   * `hasRemoved` also knows those that the user had already replaced.
   */
  fillIn(change: Attributes | (() => void), options?: SetOptions): boolean {
    const { record } = this;
    if (!isFunction(change) && !Object.keys(change).every((name) => record.canEdit(name))) return false;
    const entered = this.enteredValues;
    const before = { ...record.attributes };
    if (isFunction(change)) change();
    else {
      record.set(change);
      this.leaveOut(Object.keys(change));
    }
    if (!entered.currency_id) {
      for (const name of this.amounts) {
        if (name in entered) entered[name] = convertAmount(name, before, record.attributes);
      }
    }
    record.set(entered, options);
    this.leaveOut(difference(this.enteredFields, Object.keys(entered)));
    return true;
  }

  /** The app itself has filled in these fields. */
  leaveOut(names: string[]): void {
    const filledIn = copyAttributes(pick(this.record.attributes, names));
    if (this.#before) this.#before = { ...this.#before, ...filledIn };
  }

  /** The app itself has added this record to a list, which the user may have changed before. */
  leaveOutEntry(list: string, id: string): void {
    const added = this.record.getRecords(list)?.get(id);
    if (!this.#before || !added) return;
    const before = this.#before[list];
    const others = recordsOf(before).filter((each) => each.id !== id);
    const records = [...others, copyAttributes(added.attributes)];
    this.#before = { ...this.#before, [list]: { ...membersOf(before), records } };
  }

  /** Names of the fields that the user has changed, and of fields that changed as a result. */
  get enteredFields(): string[] {
    const changed = this.#before ? this.findChanges(this.#before) : [];
    return union(changed, this.unansweredFields);
  }

  get enteredValues(): Attributes {
    return pick(this.record.attributes, this.enteredFields);
  }

  /** Whether the user has removed a record from the form. The first of the given fields that had it decides. */
  hasRemoved(id: string, fields: string[]): boolean {
    const { record } = this;
    const field = fields.find((name) => {
      const before = this.#before?.[name];
      return before === id || recordsOf(before).some((each) => each.id === id);
    });
    return field !== undefined && !(record.getRecords(field)?.has(id) ?? record.get(field) === id);
  }

  /** Even if the user discards all changes, the next save may have to link a new record to the one that it was made from. */
  get isIncomplete(): boolean {
    return this.isHalfSaved && this.#isForNewRecord;
  }

  get waitingFiles(): FileOperation[] {
    return [...this.files.values()].filter(({ isDone }) => !isDone);
  }

  hasChanges(): boolean {
    return this.hasEntries || this.isHalfSaved;
  }

  /** The user has entered something that the server doesn't have. */
  get hasEntries(): boolean {
    const { parts } = this.#form;
    // The parts know their own changes.
    const own = difference(this.enteredFields, parts?.separateFields ?? []);
    const isEntered = own.length || this.#form.getTypingFields().length;
    return Boolean(isEntered || this.waitingFiles.length || parts?.hasChanges());
  }

  /** The record's current values no longer count as changes. */
  forget(): void {
    this.#before = undefined;
    this.#formerlySeen = undefined;
    this.#withheld = {};
    this.proposal = undefined;
    this.unanswered = [];
    this.files.clear();
    this.isHalfSaved = false;
  }

  /** The server has deleted the new record that a save had created. The next save creates another one. */
  forgetCreation(): void {
    this.record.unset('id');
    this.newId = generateUUID();
    this.#stored = null;
    this.unanswered = [];
    for (const operation of this.files.values()) operation.isDone = false;
  }

  // For another screen

  /** Everything unsaved, for the form that replaces this one. Undefined if there is nothing to lose. */
  getDraft(): Draft | undefined {
    if (!this.hasChanges()) return undefined;
    const unfinished = describeUnfinished(this.record);
    const { parts } = this.#form;
    const isUnsent = this.#isForNewRecord && !this.stored;
    const before = this.#before ?? copyAttributes(this.record.attributes);
    // A new end of an appointment returns with the start that it belongs to, which others may have changed.
    const entered = withCompanions(
      union(this.enteredFields, Object.keys(unfinished?.replaced ?? {})),
      this.amounts,
    );
    const own = omit(
      { ...(isUnsent && this.#singleValues), ...pick(this.record.attributes, entered) },
      parts?.separateFields ?? [],
    );
    // The server uses this date to detect changes by other users.
    const values = copyEntered({ ...pick(this.stored, 'date_modified'), ...own });
    const items = (parts?.hasChanges() && parts.records) || [];
    return {
      values,
      unfinished,
      initial: isUnsent ? before : undefined,
      before: omitBy(pick(this.stored, Object.keys(values)), (_value, name) => this.isUnseen(name)),
      seen: this.#formerlySeen ?? this.stored ?? undefined,
      labels: labelTexts(this.record, values, before),
      items: items.flatMap((item) => {
        const text = describeItem(item, this.record);
        return text ? `${app.lang.getModuleName(item.module)}: ${text}` : [];
      }),
      editable: Object.keys(own).filter((name) => app.acl.hasAccessToModel('edit', this.record, name)),
      conversion: this.record.conversion,
      newId: this.newId,
      created: (this.#isForNewRecord && this.record.id && this.stored) || undefined,
      files: [...this.files],
      unanswered: this.unanswered,
      sentParts: this.sentParts.getDraft(),
      isHalfSaved: this.isHalfSaved,
      parts: (this.isHalfSaved || parts?.hasChanges()) && parts?.getDraft(),
    };
  }

  /** What was filled in before the user's first change can't always be filled in again, because it may depend on it. */
  get #singleValues(): Attributes {
    const { record } = this;
    return omit(record.attributes, Object.keys(record.getCollectionFields(record.attributes)));
  }

  enterDraft(draft: Draft): void {
    this.newId = draft.newId;
    if (draft.created) {
      this.adopt(draft.created, {});
      // What the form begins with, such as the line item of a converted record, is already part of the new record.
      this.#form.parts?.discardChanges();
    }
    const before = Object.fromEntries(Object.keys(draft.values).map((name) => [name, draft.before[name]]));
    if (this.stored) this.setStored({ ...this.stored, ...before });
    this.#formerlySeen = draft.seen;
    // What a button has entered in the form doesn't count as entered by the user.
    this.begin();
    this.#before = draft.initial ?? { ...this.#before, ...before };
    this.unanswered = draft.unanswered;
    this.isHalfSaved = draft.isHalfSaved;
    for (const [field, operation] of draft.files) this.files.set(field, operation);
    enterAgain(this.record, draft);
    this.sentParts.enterDraft(draft.sentParts);
    this.record.conversion = draft.conversion;
    if (draft.parts) this.#form.parts?.enterDraft(draft.parts);
    finish(this.#form, this.record, draft);
  }
}
