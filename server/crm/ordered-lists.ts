import { sortRecords } from './record-order.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';

const MOST_LISTS = 50;

/**
 * The records of modules in the orders that somebody asked for, kept until any record changes. Sorting takes
 * longer than everything else about a list, and people leaf through it page by page.
 */
export class OrderedLists {
  readonly #lists = new Map<string, StoredRecord[]>();
  #changes = 0;

  get(scope: Scope, orderBy: string): StoredRecord[] {
    const { crm, user, module } = scope;
    if (this.#changes !== crm.records.changes || this.#lists.size > MOST_LISTS) this.#lists.clear();
    this.#changes = crm.records.changes;
    const key = JSON.stringify([module, user.id, orderBy]);
    const list = this.#lists.get(key) ?? sortRecords(scope, [...crm.records.all(module)], orderBy);
    this.#lists.set(key, list);
    return list;
  }
}
