import { difference, mapValues, omit, pick, pickBy, union, without } from 'lodash-es';
import { copyAttributes } from '../../framework/records/bean-changes';
import { mergeLists } from '../../framework/records/merge-lists';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { findConflictingFields } from './conflicting-fields';
import { SentParts } from './sent-parts';

/** A save without a response: the server may have carried it out. */
export interface SentSave {
  fields: string[];
  /** The whole record at that time. */
  values: Attributes;
}

/**
 * What the server doesn't have yet of a single record. All code that shows, sends or keeps the user's changes asks this
 * class.
 */
export abstract class UnsavedRecord {
  readonly record: TarvoBean;
  /**
   * The id for a new record. It stays the same when the record is sent again, so the server doesn't create a second
   * one.
   */
  abstract newId: string;
  readonly #parts: SentParts;
  protected unanswered: SentSave[] = [];

  constructor(record: TarvoBean) {
    this.record = record;
    this.#parts = new SentParts(record);
  }

  /** The record as the server last sent it; null for a new one. */
  abstract get stored(): Attributes | null;

  /** Stores the server's version. Changes are measured against it. */
  abstract noteStored(values: Attributes): void;

  /** Fields that are saved by their own requests. They keep the user's values when the record is saved. */
  abstract get separateFields(): string[];

  /** Fields to send. They include those of a save without a response, because the server's values are unknown. */
  get changedFields(): string[] {
    return union(this.findChanges(this.stored ?? {}), this.unansweredFields);
  }

  /**
   * Names of the fields that differ from another version of the record. The time of the last change isn't one of them:
   * the app itself updates it after an upload.
   */
  protected findChanges(version: Attributes): string[] {
    return without(Object.keys(this.record.getChangeDiff(version)), 'date_modified');
  }

  /** A save got no response, so the server's values are unknown. */
  get isUnanswered(): boolean {
    return this.unanswered.length > 0;
  }

  protected get unansweredFields(): string[] {
    return union(...this.unanswered.map(({ fields }) => fields));
  }

  /** Records what is being sent. `endSave` reports how the save ended. */
  startSave(fields: string[]): SentSave {
    this.#parts.note(difference(fields, this.separateFields));
    const save = { fields, values: copyAttributes(this.record.attributes) };
    this.unanswered = [...this.unanswered, save];
    return save;
  }

  endSave(save: SentSave, isSaved: boolean): void {
    // This response settles all earlier saves.
    this.unanswered = isSaved ? [] : without(this.unanswered, save);
  }

  /** The server can't find something that the save refers to. Returns whether the record can be sent without it. */
  dropDeletedLinks(): Promise<boolean> {
    return this.#parts.dropDeleted();
  }

  /** Fields that the user and another user have changed to different values. */
  findConflicts(server: Attributes): string[] {
    // If the server already has the new record, only the response was lost.
    if (!this.stored) return [];
    const known = [this.stored, ...this.unanswered.map(({ values }) => values)];
    return findConflictingFields(this.getOwnValues(), server, known);
  }

  /** The user's changes that the server doesn't have. Values that the server calculates don't count. */
  getOwnValues(): Attributes {
    const changed = this.stored ? this.changedFields : this.#getFieldsChangedSinceSent();
    const names = difference(changed, this.separateFields).filter((name) => {
      const { calculated, enforced } = this.record.getFieldDefinition(name) ?? {};
      return !(calculated && enforced);
    });
    return pick(this.record.attributes, names);
  }

  #getFieldsChangedSinceSent(): string[] {
    return union(...this.unanswered.map(({ values }) => this.findChanges(values)));
  }

  /** The lists among the user's values, merged with the changes of other users. */
  #mergeLists(server: Attributes, own: Attributes): Attributes {
    const lists = pickBy(own, Array.isArray);
    return mapValues(lists, (value, name) =>
      mergeLists({ before: this.stored?.[name], own: value, theirs: server[name] }),
    );
  }

  /** Continues from the server's record and puts the given user values on top. */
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
    // Values that came from other screens and aren't in the server's response don't count as changes by the user.
    this.noteStored({ ...this.stored, ...copyAttributes(server) });
  }
}
