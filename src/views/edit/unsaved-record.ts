import { difference, omit, pick, union, without } from 'lodash-es';
import { addInseparable } from '../../framework/components/panel-fields';
import { listReentered, mergeAmounts } from '../../framework/records/amounts';
import { copyAttributes } from '../../framework/records/bean-changes';
import { hasValueOf, isSetByServer } from '../../framework/records/known-values';
import { type Attributes, FROM_SERVER } from '../../framework/records/model';
import {
  findConflicts,
  isSameFieldValue,
  mergeLists,
  mergeTimes,
  withCompanions,
} from '../../framework/records/record-versions';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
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
  protected readonly sentParts: SentParts;
  protected unanswered: SentSave[] = [];

  constructor(record: TarvoBean) {
    this.record = record;
    this.sentParts = new SentParts(record);
  }

  /** The record as the server last sent it; null for a new one. What the user couldn't see of it is undefined. */
  abstract get stored(): Attributes | null;

  /** The version that the user has changed. */
  protected get seen(): Attributes | null | undefined {
    return this.stored;
  }

  /** Stores the server's version. Changes are measured against it. */
  abstract setStored(values: Attributes): void;

  /** Fields that are saved by their own requests. They keep the user's values when the record is saved. */
  abstract get separateFields(): string[];

  /** Fields that stay as they are when the record continues from another version. */
  protected get keptFields(): string[] {
    return this.separateFields;
  }

  /** Fields to send. They include those of a save without a response, because the server's values are unknown. */
  get changedFields(): string[] {
    return union(this.findChanges(this.stored ?? {}), this.unansweredFields);
  }

  /**
   * Names of the fields that differ from another version of the record. The time of the last change isn't one of them:
   * the app itself updates it after an upload.
   */
  protected findChanges(version: Attributes): string[] {
    const { attributes } = this.record;
    const changed = without(Object.keys(this.record.getChangeDiff(version)), 'date_modified');
    // The device keeps only the id of a related record, in a field of its own, and not what the server says about it.
    const isSameLink = (name: string) => {
      const { id } = membersOf(attributes[name]);
      return id && version[name] === undefined && !changed.some((field) => attributes[field] === id);
    };
    return changed.filter((name) => !isSameLink(name));
  }

  /** A save got no response, so the server's values are unknown. */
  get isUnanswered(): boolean {
    return this.unanswered.length > 0;
  }

  /** Whether the server may have got this value with a save that got no response. */
  mayHaveArrived(name: string, value: unknown): boolean {
    return this.unanswered.some(({ values }) => values[name] === value);
  }

  protected get unansweredFields(): string[] {
    return union(...this.unanswered.map(({ fields }) => fields));
  }

  /** Records what is being sent. `endSave` reports how the save ended. */
  startSave(fields: string[]): SentSave {
    this.sentParts.note(difference(fields, this.separateFields));
    const save = { fields, values: copyAttributes(this.record.attributes) };
    this.unanswered = [...this.unanswered, save];
    return save;
  }

  endSave(save: SentSave, isSaved: boolean): void {
    // This response settles all earlier saves.
    this.unanswered = isSaved ? [] : without(this.unanswered, save);
    if (isSaved) this.sentParts.forget();
  }

  /** The server can't find something that the save refers to. Returns whether the record can be sent without it. */
  dropDeletedLinks(): Promise<boolean> {
    return this.sentParts.dropDeleted();
  }

  /** Names of the fields in which the user's work or somebody else's would be lost. */
  findConflicts(server: Attributes): string[] {
    // If the server already has the new record, only the response was lost.
    if (!this.stored) return [];
    const own = this.getOwnValues();
    // The server's totals have changed with values that it has got from here, although the answer was lost.
    const totals = this.hasArrived(server) ? {} : this.getOwnTotals();
    return this.compare({ ...own, ...totals }, server);
  }

  /** Whether the server has all of the user's values, because only the answer to a save was lost. */
  hasArrived(server: Attributes): boolean {
    const own = this.getOwnValues();
    const names = Object.keys(own);
    return (
      names.length > 0 && names.every((name) => isSameFieldValue(this.typeOf(name), own[name], server[name]))
    );
  }

  /** Whether the user couldn't see the value of a field, because the device had the record only in part. */
  isUnseen(name: string): boolean {
    const { stored } = this;
    if (!stored) return false;
    return (name in stored && stored[name] === undefined) || !hasValueOf(stored, name);
  }

  /** Whether a change may replace something that the user couldn't see. */
  get hasUnseen(): boolean {
    return Object.keys(this.getOwnValues()).some((name) => this.isUnseen(name));
  }

  protected readonly typeOf = (name: string) => this.record.getFieldDefinition(name)?.type;

  protected compare(own: Attributes, server: Attributes): string[] {
    const seen = [this.seen, ...this.unanswered.map(({ values }) => values)];
    return findConflicts({ own, server, seen }, this.typeOf);
  }

  /** The user's lists with the changes of others, and their amounts in the user's currency. */
  protected merge(own: Attributes, server: Attributes): Attributes {
    const versions = { own, server, seen: [this.seen] };
    return {
      ...mergeLists(versions),
      ...mergeTimes(versions),
      ...mergeAmounts(this.record.fieldsOfType('currency'), versions),
    };
  }

  /** Adds the changes of others to the user's lists of related records. */
  protected mergeRecords(server: Attributes, fields: string[]): void {
    this.sentParts.merge(server, fields);
  }

  protected get amounts(): string[] {
    return this.record.getAmountFields().map(({ name }) => name);
  }

  /** The user's changes that the server doesn't have. Values that the server calculates don't count. */
  getOwnValues(): Attributes {
    return this.#pickChanged((name) => !this.#isCalculated(name));
  }

  /** Names of the fields in which the user would lose something. */
  get ownFields(): string[] {
    return Object.keys(this.getOwnValues());
  }

  /** The amounts that have changed together with the user's values. The user has seen them. */
  protected getOwnTotals(): Attributes {
    return this.#pickChanged(
      (name) => this.#isCalculated(name) && this.record.getFieldDefinition(name)?.type === 'currency',
    );
  }

  #pickChanged(isWanted: (name: string) => boolean): Attributes {
    const changed = this.stored ? this.changedFields : this.getFieldsChangedSinceSent();
    const { attributes } = this.record;
    const reentered = listReentered(this.amounts, this.seen ?? attributes, attributes);
    const names = difference(union(changed, reentered), this.separateFields).filter(isWanted);
    return pick(attributes, withCompanions(names, this.amounts));
  }

  #isCalculated(name: string): boolean {
    return isSetByServer(this.record, name);
  }

  /** The fields of a new record that may differ from what an earlier request has sent. */
  protected getFieldsChangedSinceSent(): string[] {
    return union(this.sentParts.lists, ...this.unanswered.map(({ values }) => this.findChanges(values)));
  }

  /** Continues from the server's record and puts the given user values on top. */
  adopt(server: Attributes, own: Attributes): void {
    const { record } = this;
    const kept = { ...own, ...this.merge(own, server) };
    this.mergeRecords(server, Object.keys(kept));
    record.inSync = true;
    record.set({ ...omit(server, this.keptFields), ...kept }, FROM_SERVER);
    record.inSync = null;
    record.setSyncedAttributes(server);
    if (record.link) record.link.isNew = false;
    this.unanswered = [];
    // Values that came from other screens and aren't in the server's response don't count as changes by the user.
    this.setStored({ ...this.stored, ...copyAttributes(server) });
  }

  /** Takes the server's values of these fields instead of the user's. */
  leave(server: Attributes, names: string[]): void {
    const { record } = this;
    const values = pick(server, addInseparable(names, Object.keys(this.getOwnValues()), record.module));
    record.set(values, FROM_SERVER);
    this.setStored({ ...this.stored, ...copyAttributes(values) });
  }

  /** Continues from the server's record without anything that the user has entered on the screen. */
  giveUp(server: Attributes): void {
    this.adopt(server, {});
  }
}
