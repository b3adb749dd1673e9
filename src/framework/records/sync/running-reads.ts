import { pick } from 'lodash-es';
import { membersOf } from '../../utils/members';
import type { Attributes } from '../model';

/** What has happened to records while a read was on its way. */
interface News {
  /** What the server has answered to saves, by the record's id. */
  saved: Map<unknown, Attributes>;
  deleted: Set<unknown>;
}

/**
 * Keeps a saved record from getting its old values back, and a deleted one from its lists. A read that began before the
 * change can be answered after it; then what the server has said to the change counts.
 */
export class RunningReads {
  readonly #reads = new Set<News>();

  start(): RunningRead {
    const news: News = { saved: new Map(), deleted: new Set() };
    this.#reads.add(news);
    return {
      renew: (record) => renew(record, news),
      renewList: (records) =>
        records
          .filter((record) => !news.deleted.has(membersOf(record).id))
          .map((record) => renew(record, news)),
      end: () => this.#reads.delete(news),
    };
  }

  /** The server has answered a save with this record. */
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
  /** Gives a record of the answer as the app knows it by now. */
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

/** Somebody else may have changed the record since. */
function isLater(moment: unknown, other: unknown): boolean {
  return Date.parse(String(moment)) > Date.parse(String(other));
}
