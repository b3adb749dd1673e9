import { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';

/**
 * The new records that were sent along in collection-type fields, such as the recipients of a mail. When the answer was
 * lost, the server has them already: they are not to be made again.
 */
export class SentParts {
  readonly #record: TarvoBean;
  /** By field. */
  readonly #sent = new Map<string, Set<TarvoBean>>();

  constructor(record: TarvoBean) {
    this.#record = record;
  }

  /** Gives the new records of these fields the ids under which the server will have them. */
  note(fields: string[]): void {
    for (const name of fields) {
      const list = this.#record.get(name);
      if (!(list instanceof MixedBeanCollection)) continue;
      const parts = this.#sent.get(name) ?? new Set();
      for (const part of list.filter((each) => each.isNew())) {
        part.newId ??= generateUUID();
        parts.add(part);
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
      if (!(list instanceof MixedBeanCollection) || ![...parts].some(({ newId }) => ids.includes(newId)))
        continue;
      const removed = [...parts].filter((part) => !list.models.includes(part));
      list.remove([...parts]);
      for (const part of parts) part.set({ id: part.newId });
      // With a method they count as the server's.
      list.add([...parts], { method: 'read' });
      list.remove(removed);
    }
    this.#sent.clear();
  }
}
