import { isString } from 'lodash-es';
import { takeDeletedLinks } from '../../app/errors/deleted-links';
import { isWhole } from '../../framework/api/whole-collections';
import type { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import { type Attributes, FROM_SERVER } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { membersOf, recordsOf } from '../../framework/utils/members';

/**
 * Records that are sent inside collection-type fields: new ones, such as the recipients of an e-mail, and links to existing
 * ones. If a response was lost, the server may already have them, and then they must not be sent again.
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
      const linked = getChangedIds(list, 'add');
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
    const linked = lists.flatMap((list) => list.filter(({ id }) => getChangedIds(list, 'add').includes(id)));
    const deleted = await takeDeletedLinks(linked);
    for (const list of lists) list.remove(deleted);
    for (const parts of this.#sent.values()) for (const part of deleted) parts.delete(part);
    return deleted.length > 0;
  }

  /** The lists that have been sent without a response. */
  get lists(): string[] {
    return [...this.#sent.keys()];
  }

  /**
   * Adds to the user's lists what others have added on the server, and removes what they have removed. The user's own changes
   * stay, except those that have arrived with a request whose response was lost.
   */
  merge(server: Attributes, fields: string[]): void {
    for (const name of fields) {
      const list = name in server && this.#record.getRecords(name);
      if (!list) continue;
      const parts = this.#sent.get(name);
      const entries = recordsOf(server[name]);
      const arrived = [...(parts ?? [])].filter(({ id, newId }) => has(entries, id ?? newId));
      for (const part of arrived) parts?.delete(part);
      noteStored(list, arrived);
      follow(list, server[name]);
    }
  }

  /** The server has everything. */
  forget(): void {
    this.#sent.clear();
  }
}

const has = (entries: Attributes[], id: unknown) => entries.some((entry) => entry.id === id);

/** These records are no longer new. The next save deletes those that the user has removed since they were sent. */
function noteStored(list: MixedBeanCollection, arrived: TarvoBean[]): void {
  const removed = arrived.filter((part) => !list.models.includes(part));
  list.remove(arrived);
  for (const part of arrived) part.set({ id: part.id ?? part.newId });
  list.add(arrived, FROM_SERVER);
  list.remove(removed);
}

/** Adds and removes what others have added to the server's list and removed from it. */
function follow(list: MixedBeanCollection, page: unknown): void {
  const entries = recordsOf(page);
  const [linked, unlinked] = [getChangedIds(list, 'add'), getChangedIds(list, 'delete')];
  const gone = list.filter(({ id }) => id !== undefined && !linked.includes(id) && !has(entries, id));
  if (isWhole(page)) list.remove(gone, FROM_SERVER);
  const present = entries.filter(({ id }) => !unlinked.includes(id));
  list.add(present, { ...FROM_SERVER, merge: true });
}

/** Ids of the existing records that the next save links or unlinks. */
function getChangedIds(list: MixedBeanCollection, change: 'add' | 'delete'): unknown[] {
  return Object.values(list.getDelta()).flatMap((delta) => {
    const changed = membersOf(delta)[change];
    return Array.isArray(changed) ? changed.map((each) => (isString(each) ? each : membersOf(each).id)) : [];
  });
}
