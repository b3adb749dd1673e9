import { pick } from 'lodash-es';
import { membersOf } from '../../utils/members';
import type { Attributes } from '../model';

/** What the server has answered to saves while a read was on its way, by the record's id. */
type SavedMeanwhile = Map<unknown, Attributes>;

/**
 * Keeps a saved record from getting its old values back. A read that began before the save can be answered after it; then
 * what the server has said to the save counts.
 */
export class RunningReads {
  readonly #reads = new Set<SavedMeanwhile>();

  start(): RunningRead {
    const saved: SavedMeanwhile = new Map();
    this.#reads.add(saved);
    return {
      renew: (record) => renew(record, saved.get(membersOf(record).id)),
      end: () => this.#reads.delete(saved),
    };
  }

  /** The server has answered a save with this record. */
  noteSaved(answer: unknown): void {
    const { id, ...values } = membersOf(answer);
    if (!id) return;
    for (const saved of this.#reads) saved.set(id, { ...saved.get(id), ...values });
  }
}

export interface RunningRead {
  /** Gives a record of the answer as the app knows it by now. */
  renew(record: unknown): unknown;
  end(): void;
}

function renew(answer: unknown, saved?: Attributes): unknown {
  const record = membersOf(answer);
  if (!saved || isLater(record.date_modified, saved.date_modified)) return answer;
  return { ...record, ...pick(saved, Object.keys(record)) };
}

/** Somebody else may have changed the record since. */
function isLater(moment: unknown, other: unknown): boolean {
  return Date.parse(String(moment)) > Date.parse(String(other));
}
