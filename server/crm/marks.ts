import { orderBy, sortBy } from 'lodash-es';
import type { RecordStore, StoredRecord } from './record-store.ts';
import type { Schema } from './schema.ts';

export type Mark = 'my_favorite' | 'following';

/** The number of records of each module that a new user has "seen". */
const FIRST_RECENTS = 2;
/** Nobody views two records at the same moment. Clients sort them by this time. In milliseconds. */
const BETWEEN_VIEWS = 60_000;

/** What users mark and view: favorites, followed records, recently viewed records. */
export class Marks {
  readonly #marked = new Map<string, Set<string>>();
  readonly #viewed = new Map<string, Map<StoredRecord, string>>();

  /**
   * Copies the marks from the initial data, which apply to all users. No user has viewed anything yet, so their latest
   * work takes its place; users without any get the latest work of the others.
   */
  constructor(schema: Schema, records: RecordStore, userIds: Iterable<string>) {
    const users = [...userIds];
    const menu = [...schema.modules.values()].filter(({ definition }) => definition.tab !== false);
    const work = menu.map(({ name }) => sortBy([...records.all(name)], 'date_modified').reverse());
    for (const user of users) {
      const own = work.map((all) => all.filter((record) => record.assigned_user_id === user));
      const seen = (own.some((all) => all.length) ? own : work).flatMap((all) => all.slice(0, FIRST_RECENTS));
      let time = Date.now();
      const views = orderBy(seen, 'date_modified', 'desc').map((record) => {
        time = Math.min(time - BETWEEN_VIEWS, Date.parse(record.date_modified));
        return { record, date: new Date(time).toISOString() };
      });
      for (const { record, date } of views.reverse()) this.view(user, record, date);
    }
    for (const module of schema.modules.keys()) {
      for (const record of records.all(module)) {
        for (const mark of ['my_favorite', 'following'] as const) {
          if (record[mark] === true) for (const user of users) this.marked(mark, user, module).add(record.id);
        }
      }
    }
  }

  /** The ids of the records in a module that a user has marked. */
  marked(mark: Mark, userId: string, module: string): Set<string> {
    const key = `${mark} ${userId} ${module}`;
    const ids = this.#marked.get(key) ?? new Set();
    this.#marked.set(key, ids);
    return ids;
  }

  view(userId: string, record: StoredRecord, date = new Date().toISOString()): void {
    const viewed = this.viewed(userId);
    viewed.delete(record);
    viewed.set(record, date);
  }

  /** The records that a user has viewed and when, the latest one last. */
  viewed(userId: string): Map<StoredRecord, string> {
    const viewed = this.#viewed.get(userId) ?? new Map();
    this.#viewed.set(userId, viewed);
    return viewed;
  }
}
