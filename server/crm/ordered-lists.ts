import { sortRecords } from './record-order.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';

const MOST_LISTS = 50;

/**
 * Caches the sorted records of modules until any record changes. Sorting is the slowest part of a list request, and
 * users load a list page by page.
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
