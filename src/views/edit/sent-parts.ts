import { takeDeletedLinks } from '../../app/errors/deleted-links';
import type { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import { type Attributes, FROM_SERVER } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';

/**
 * Records that were sent inside collection-type fields: new ones, such as the recipients of an e-mail, and links to
 * existing ones. If the response was lost, the server already has them, and they must not be sent again.
 */
export class SentParts {
  readonly #record: TarvoBean;
  /** Sent records by field. */
  readonly #sent = new Map<string, Set<TarvoBean>>();

  constructor(record: TarvoBean) {
    this.#record = record;
  }

  /** Remembers the records that the next request includes. New records get their final ids. */
  note(fields: string[]): void {
    for (const name of fields) {
      const list = this.#record.getRecords(name);
      if (!list) continue;
      const parts = this.#sent.get(name) ?? new Set();
      const linked = getLinkedIds(list);
      for (const part of list.models) {
        if (!part.id) part.newId ??= generateUUID();
        if (!part.id || linked.includes(part.id)) parts.add(part);
      }
      this.#sent.set(name, parts);
    }
  }

  /** Removes linked records that somebody else has deleted. Returns whether there were any. */
  async dropDeleted(): Promise<boolean> {
    const lists = [...this.#sent.keys()].flatMap((name) => this.#record.getRecords(name) ?? []);
    const linked = lists.flatMap((list) => list.filter(({ id }) => getLinkedIds(list).includes(id)));
    const deleted = await takeDeletedLinks(linked);
    for (const list of lists) list.remove(deleted);
    for (const parts of this.#sent.values()) for (const part of deleted) parts.delete(part);
    return deleted.length > 0;
  }

  /**
   * Compares the sent records with the server's record. The next save deletes those that the user has removed since.
   */
  settle(server: Attributes): void {
    for (const [name, parts] of this.#sent) {
      const list = this.#record.getRecords(name);
      const { records } = membersOf(server[name]);
      const ids = Array.isArray(records) ? records.map((each) => membersOf(each).id) : [];
      const isStored = [...parts].some(({ id, newId }) => ids.includes(id ?? newId));
      if (!isStored || !list) continue;
      const removed = [...parts].filter((part) => !list.models.includes(part));
      list.remove([...parts]);
      for (const part of parts) part.set({ id: part.id ?? part.newId });
      list.add([...parts], FROM_SERVER);
      list.remove(removed);
    }
    this.#sent.clear();
  }
}

/** Ids of the existing records to link. */
function getLinkedIds(list: MixedBeanCollection): unknown[] {
  return Object.values(list.getDelta()).flatMap((change) => {
    const { add } = membersOf(change);
    return Array.isArray(add) ? add.map((each) => membersOf(each).id) : [];
  });
}
