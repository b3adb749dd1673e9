import { isNil, pickBy } from 'lodash-es';
import { app } from '../../app';
import type { Attributes } from '../model';
import type { TarvoBean } from '../tarvo-bean';

/** The changes to a link that are sent when its parent record is saved. */
export type LinkDelta = {
  /** New records to create and link. */
  create: Attributes[];
  /** Existing records to link, with the values stored in the relationship. */
  add: Attributes[];
  /** Ids of the records to unlink. */
  delete: string[];
};

/** Keeps track of which records the user has linked and unlinked. Undoing a change removes it. */
export class LinkChanges {
  readonly #created = new Set<TarvoBean>();
  readonly #added = new Map<string, TarvoBean>();
  readonly #deleted = new Set<string>();

  recordAdded(record: TarvoBean): void {
    if (!record.id) this.#created.add(record);
    else if (!this.#deleted.delete(record.id)) this.#added.set(record.id, record);
  }

  recordRemoved(record: TarvoBean): void {
    if (this.#created.delete(record) || !record.id) return;
    if (!this.#added.delete(record.id)) this.#deleted.add(record.id);
  }

  isEmpty(): boolean {
    return !this.#created.size && !this.#added.size && !this.#deleted.size;
  }

  clear(): void {
    this.#created.clear();
    this.#added.clear();
    this.#deleted.clear();
  }

  /**
   * The changes in the server's format: new records with the values that the user may enter, and linked ones with those
   * of the given fields.
   */
  toDelta(relationFields: string[]): LinkDelta {
    return {
      create: Array.from(this.#created, (record) => ({
        ...app.data.getEditableFields(record, Object.keys(record.attributes)),
        ...(record.newId && { id: record.newId }),
      })),
      add: Array.from(this.#added, ([id, record]) => ({ id, ...getValues(record, relationFields) })),
      delete: [...this.#deleted],
    };
  }
}

function getValues(record: TarvoBean, names: string[]): Attributes {
  const values = Object.fromEntries(names.map((name) => [name, record.get(name)]));
  return pickBy(values, (value) => !isNil(value));
}
