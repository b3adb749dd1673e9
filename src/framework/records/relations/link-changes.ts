import { isNil, pickBy } from 'lodash-es';
import type { Attributes } from '../model';
import type { TarvoBean } from '../tarvo-bean';

/** What is to happen to a link when the record that owns it is saved. */
export type LinkDelta = {
  /** New records to store and link. */
  create: Attributes[];
  /** Stored records to link, with the values that the relationship itself holds. */
  add: Attributes[];
  /** Ids of the records to unlink. */
  delete: string[];
};

/** Remembers which records a user linked and unlinked; doing and undoing the same leaves nothing. */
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

  /** The changes as the server takes them, with the named values of each record that is only linked. */
  toDelta(relationFields: string[]): LinkDelta {
    return {
      create: Array.from(this.#created, (record) => ({
        ...record.toJSON(),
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
