import { difference, mapValues, omit, pick, pickBy, union, without } from 'lodash-es';
import { copyAttributes } from '../../framework/records/bean-changes';
import { mergeLists } from '../../framework/records/merge-lists';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { findConflictingFields } from './conflicting-fields';
import { SentParts } from './sent-parts';

/** A save that has not been answered: the server may have carried it out. */
export interface SentSave {
  fields: string[];
  /** The whole record as it was then. */
  values: Attributes;
}

/**
 * What the server doesn't have yet of one record. Whoever shows, sends or keeps the user's changes asks here.
 */
export abstract class UnsavedRecord {
  readonly record: TarvoBean;
  /** The id that a new record gets: the server makes no second one when the record is sent again. */
  abstract newId: string;
  readonly #parts: SentParts;
  protected unanswered: SentSave[] = [];

  constructor(record: TarvoBean) {
    this.record = record;
    this.#parts = new SentParts(record);
  }

  /** The record as the server last told of it; none for a new one. */
  abstract get stored(): Attributes | null;

  /** The server has the record like this. Changes count from here on. */
  abstract noteStored(values: Attributes): void;

  /** Fields with requests of their own. They keep what the user has entered when the record is saved. */
  abstract get separateFields(): string[];

  /** Fields that a save sends. Those of an unanswered save are among them: nobody knows what the server has there. */
  get changedFields(): string[] {
    return union(Object.keys(this.record.getChangeDiff(this.stored ?? {})), this.unansweredFields);
  }

  /** A save has got no answer: nobody here knows what the server has. */
  get isUnanswered(): boolean {
    return this.unanswered.length > 0;
  }

  protected get unansweredFields(): string[] {
    return union(...this.unanswered.map(({ fields }) => fields));
  }

  /** Takes down what goes to the server now. `endSave` says how that ended. */
  startSave(fields: string[]): SentSave {
    this.#parts.note(difference(fields, this.separateFields));
    const save = { fields, values: copyAttributes(this.record.attributes) };
    this.unanswered = [...this.unanswered, save];
    return save;
  }

  endSave(save: SentSave, isSaved: boolean): void {
    // With this answer nothing of the earlier saves is open any more.
    this.unanswered = isSaved ? [] : without(this.unanswered, save);
  }

  /** Fields that the user and somebody else have changed to different values. */
  findConflicts(server: Attributes): string[] {
    // A new record that the server has already is this one: only its answer was lost.
    if (!this.stored) return [];
    const known = [this.stored, ...this.unanswered.map(({ values }) => values)];
    return findConflictingFields(this.getOwnValues(), server, known);
  }

  /** What the server doesn't have from the user. What it works out itself is nobody's change. */
  getOwnValues(): Attributes {
    const changed = this.stored ? this.changedFields : this.#getFieldsChangedSinceSent();
    const names = difference(changed, this.separateFields).filter((name) => {
      const { calculated, enforced } = this.record.getFieldDefinition(name) ?? {};
      return !(calculated && enforced);
    });
    return pick(this.record.attributes, names);
  }

  #getFieldsChangedSinceSent(): string[] {
    return union(...this.unanswered.map(({ values }) => Object.keys(this.record.getChangeDiff(values))));
  }

  /** The lists among the user's values, with what others have done to them. */
  #mergeLists(server: Attributes, own: Attributes): Attributes {
    const lists = pickBy(own, Array.isArray);
    return mapValues(lists, (value, name) =>
      mergeLists({ before: this.stored?.[name], own: value, theirs: server[name] }),
    );
  }

  /** Goes on from the server's record, with the given values of the user over it. */
  adopt(server: Attributes, own: Attributes): void {
    const { record } = this;
    this.#parts.settle(server);
    record.inSync = true;
    const kept = [...Object.keys(own), ...this.separateFields];
    record.set({ ...omit(server, kept), ...this.#mergeLists(server, own) }, { method: 'read' });
    record.inSync = null;
    record.setSyncedAttributes(server);
    if (record.link) record.link.isNew = false;
    this.unanswered = [];
    // What other screens have told of the record, and the server doesn't, is no change of the user.
    this.noteStored({ ...this.stored, ...copyAttributes(server) });
  }
}
