import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';

/**
 * What was sent along in collection-type fields: new records, such as the recipients of a mail, and links to others. When
 * the answer was lost, the server has them already: they are not to be sent again.
 */
export class SentParts {
  readonly #record: TarvoBean;
  /** By field. */
  readonly #sent = new Map<string, Set<TarvoBean>>();

  constructor(record: TarvoBean) {
    this.#record = record;
  }

  /** Remembers what the next request brings along. New records get the ids under which the server will have them. */
  note(fields: string[]): void {
    for (const name of fields) {
      const list = this.#record.get(name);
      if (!(list instanceof MixedBeanCollection)) continue;
      const parts = this.#sent.get(name) ?? new Set();
      const linked = getLinkedIds(list);
      for (const part of list.models) {
        if (!part.id) part.newId ??= generateUUID();
        if (!part.id || linked.includes(part.id)) parts.add(part);
      }
      this.#sent.set(name, parts);
    }
  }

  /** Compares them with the server's record. What the user has taken out since then is deleted by the next save. */
  settle(server: Attributes): void {
    for (const [name, parts] of this.#sent) {
      const list = this.#record.get(name);
      const { records } = membersOf(server[name]);
      const ids = Array.isArray(records) ? records.map((each) => membersOf(each).id) : [];
      const isStored = [...parts].some(({ id, newId }) => ids.includes(id ?? newId));
      if (!isStored || !(list instanceof MixedBeanCollection)) continue;
      const removed = [...parts].filter((part) => !list.models.includes(part));
      list.remove([...parts]);
      for (const part of parts) part.set({ id: part.id ?? part.newId });
      // With a method they count as the server's.
      list.add([...parts], { method: 'read' });
      list.remove(removed);
    }
    this.#sent.clear();
  }
}

/** The stored records that are to be linked. */
function getLinkedIds(list: MixedBeanCollection): unknown[] {
  return Object.values(list.getDelta()).flatMap((change) => {
    const { add } = membersOf(change);
    return Array.isArray(add) ? add.map((each) => membersOf(each).id) : [];
  });
}
