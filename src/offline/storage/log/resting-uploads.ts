import type { LogRow } from '../../sql/log-row';

/** How long a change rests after the first silent upload, and at most, in milliseconds. */
const FIRST_REST = 60_000;
const LONGEST_REST = 3_600_000;

interface Rest {
  recordId: string;
  since: number;
  length: number;
}

/**
 * Changes whose files got no answer when they were uploaded. Each attempt can cost the user many megabytes, so they rest twice
 * as long after each one. Only this run of the app knows them.
 */
export class RestingUploads {
  readonly #rests = new Map<string, Rest>();

  note({ _tx_uid: txId, _tx_bean_id: recordId }: LogRow): void {
    const length = Math.min((this.#rests.get(txId)?.length ?? FIRST_REST / 2) * 2, LONGEST_REST);
    this.#rests.set(txId, { recordId, since: Date.now(), length });
  }

  /** The ids of the changes that aren't due yet. */
  list(): string[] {
    // The clock may have been set back meanwhile.
    const isResting = ({ since, length }: Rest) => Math.abs(Date.now() - since) < length;
    return [...this.#rests].filter(([, rest]) => isResting(rest)).map(([txId]) => txId);
  }

  /** Lets the changes of one record, or all, be sent at once. Returns whether there are any. */
  end(recordId?: string): boolean {
    const ended = [...this.#rests].filter(([, rest]) => !recordId || rest.recordId === recordId);
    for (const [txId] of ended) this.#rests.delete(txId);
    return ended.length > 0;
  }
}
