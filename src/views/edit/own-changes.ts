import { isPlainObject, omit, pick } from 'lodash-es';
import { copyAttributes } from '../../framework/records/bean-changes';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';

/**
 * Tells what the user has changed in a record from what the app has filled in, and keeps it there while answers of the
 * server are read into the record.
 */
export class OwnChanges {
  readonly #record: TarvoBean;
  readonly #parse: TarvoBean['parse'];
  /** The values before the user's first change; none as long as there was no touch or key. */
  #before?: Attributes;
  /** What the server has for the fields that kept the user's value. */
  #withheld: Attributes = {};

  /** `findKept` names further fields that an answer must leave alone. */
  constructor(record: TarvoBean, findKept: (method: unknown) => string[]) {
    this.#record = record;
    this.#parse = record.parse;
    record.parse = (answer, options) => {
      const values = this.#parse.call(record, answer, options);
      if (!isPlainObject(values)) return values;
      const { method } = membersOf(options);
      // What comes back from a save is what the user has entered, as the server writes it.
      const kept = [...findKept(method), ...(method === 'read' ? this.names : [])];
      const stored: Attributes = { ...this.#before, ...membersOf(values) };
      this.#withheld = Object.fromEntries(kept.map((name) => [name, stored[name]]));
      return omit(membersOf(values), kept);
    };
  }

  /** The user begins to do something. */
  begin(): void {
    this.#before ??= copyAttributes(this.#record.attributes);
  }

  /** Names of the fields that the user has changed, and of those that have followed. */
  get names(): string[] {
    return this.#before ? Object.keys(this.#record.getChangeDiff(this.#before)) : [];
  }

  get values(): Attributes {
    return pick(this.#record.attributes, this.names);
  }

  /** The record as the server has it after a read. */
  getServerValues(): Attributes {
    return copyAttributes({ ...this.#record.attributes, ...this.#withheld });
  }

  /** The app itself has filled in these fields. */
  leaveOut(names: string[]): void {
    const filledIn = copyAttributes(pick(this.#record.attributes, names));
    if (this.#before) this.#before = { ...this.#before, ...filledIn };
  }

  /** Changes count from these values on. */
  countFrom(values: Attributes): void {
    if (this.#before) this.#before = values;
  }

  /** Whatever the record holds now is no change any more. */
  forget(): void {
    this.#before = undefined;
    this.#withheld = {};
  }

  /** Lets answers into the record as they come. */
  end(): void {
    this.#record.parse = this.#parse;
  }
}
