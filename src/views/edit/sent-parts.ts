import { isString } from 'lodash-es';
import { takeDeletedLinks } from '../../app/errors/deleted-links';
import { hasAllRecords } from '../../framework/api/whole-collections';
import { app } from '../../framework/app';
import type { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import { type Attributes, FROM_SERVER } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { membersOf, recordsOf } from '../../framework/utils/members';

/** Identifies a sent record in a draft. */
interface SentPart {
  _module: string;
  _link?: unknown;
  id?: string;
  newId?: string;
}

/** Sent records by field. */
export type SentLists = Record<string, SentPart[]>;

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
      const arrived = [...(parts ?? [])].filter((part) => has(entries, getPartId(part)));
      for (const part of arrived) parts?.delete(part);
      noteStored(list, arrived);
      follow(list, server[name]);
    }
  }

  /** The server has everything. */
  forget(): void {
    this.#sent.clear();
  }

  getDraft(): SentLists {
    const describe = ({ module, id, newId, attributes }: TarvoBean) => ({
      _module: module,
      _link: attributes._link,
      id,
      newId,
    });
    return Object.fromEntries([...this.#sent].map(([name, parts]) => [name, [...parts].map(describe)]));
  }

  /**
   * Continues with the lists of a draft, which have been entered already. The user may have removed some of the sent records,
   * and the server's answer may have brought others.
   */
  enterDraft(lists: SentLists): void {
    for (const [name, parts] of Object.entries(lists)) {
      const list = this.#record.getRecords(name);
      if (!list) continue;
      const linked = getChangedIds(list, 'add');
      const sent = parts.map(
        ({ newId, ...part }) =>
          list.find((each) => getPartId(each) === (part.id ?? newId)) ??
          Object.assign(app.data.createBean(part._module, part), { newId }),
      );
      const isOpen = (part: TarvoBean) => !part.id || linked.includes(part.id) || !list.models.includes(part);
      this.#sent.set(name, new Set(sent.filter(isOpen)));
    }
  }
}

export const getPartId = ({ id, newId }: Pick<SentPart, 'id' | 'newId'>): string | undefined => id ?? newId;

const has = (entries: Attributes[], id: unknown) => entries.some((entry) => entry.id === id);

/** These records are no longer new. The next save deletes those that the user has removed since they were sent. */
function noteStored(list: MixedBeanCollection, arrived: TarvoBean[]): void {
  const removed = arrived.filter((part) => !list.models.includes(part));
  list.remove(arrived);
  for (const part of arrived) part.set({ id: getPartId(part) });
  list.add(arrived, FROM_SERVER);
  list.remove(removed);
}

/** Adds and removes what others have added to the server's list and removed from it. */
function follow(list: MixedBeanCollection, page: unknown): void {
  const entries = recordsOf(page);
  const [linked, unlinked] = [getChangedIds(list, 'add'), getChangedIds(list, 'delete')];
  const gone = list.filter(({ id }) => id !== undefined && !linked.includes(id) && !has(entries, id));
  if (hasAllRecords(page)) list.remove(gone, FROM_SERVER);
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
