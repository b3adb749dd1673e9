import { isPlainObject, mapValues, pick } from 'lodash-es';
import { membersOf } from '../../utils/members';
import type { Attributes } from '../model';

/** Changes to records while a read is in progress. */
interface News {
  /** The server's answers to saves, by record id. */
  saved: Map<unknown, Attributes>;
  deleted: Set<unknown>;
}

/**
 * Makes sure that a late answer doesn't restore the old values of a saved record, or put a deleted record back in its
 * lists. If a read started before the change, the answer to the change takes precedence.
 */
export class RunningReads {
  readonly #reads = new Set<News>();

  start(): RunningRead {
    const news: News = { saved: new Map(), deleted: new Set() };
    this.#reads.add(news);
    return {
      renew: (record) => dropDeletedParts(renew(record, news), news),
      renewList: (records) => withoutDeleted(records, news).map((record) => renew(record, news)),
      end: () => this.#reads.delete(news),
    };
  }

  /** Stores the record that the server has returned for a save. */
  noteSaved(answer: unknown): void {
    const { id, ...values } = membersOf(answer);
    if (!id) return;
    for (const { saved } of this.#reads) saved.set(id, { ...saved.get(id), ...values });
  }

  noteDeleted(id: unknown): void {
    for (const { deleted } of this.#reads) deleted.add(id);
  }
}

export interface RunningRead {
  /** Updates a record from the answer with later changes. */
  renew(record: unknown): unknown;
  renewList(records: unknown[]): unknown[];
  end(): void;
}

function renew(answer: unknown, { saved }: News): unknown {
  const record = membersOf(answer);
  const newer = saved.get(record.id);
  if (!newer || isLater(record.date_modified, newer.date_modified)) return answer;
  return { ...record, ...pick(newer, Object.keys(record)) };
}

function withoutDeleted(records: unknown[], { deleted }: News): unknown[] {
  return records.filter((record) => !deleted.has(membersOf(record).id));
}

/** A deleted record can also be listed in a field of the answer, such as an attachment. */
function dropDeletedParts(answer: unknown, news: News): unknown {
  if (!news.deleted.size || !isPlainObject(answer)) return answer;
  return mapValues(membersOf(answer), (value) => {
    const { records } = membersOf(value);
    return Array.isArray(records) ? { ...membersOf(value), records: withoutDeleted(records, news) } : value;
  });
}

/** Another user may have changed the record since then. */
function isLater(moment: unknown, other: unknown): boolean {
  return Date.parse(String(moment)) > Date.parse(String(other));
}
