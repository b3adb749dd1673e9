import { intersection } from 'lodash-es';
import { isLinkRow, isRefused, type LogRow, SyncActions } from '../sql/log-row';
import type { OfflineModel } from '../sql/offline-model';
import { isAbout, WaitingChanges } from './waiting-changes';

/**
 * Tells which changes can be sent, and which need an earlier one that can't. Give it the rows in their order. Only what
 * depends on a change waits for it:
 *
 * - whatever names a new record that the server doesn't have yet,
 * - later values of the same fields, and later news of the same link,
 * - the deletion of a record that the change names.
 */
export class SendOrder {
  /** What was found to wait for another change, by its id. */
  readonly needed = new Map<string, LogRow>();
  readonly #model: OfflineModel;
  readonly #left: ReadonlySet<string>;
  /** What others may need and the server won't have for now. */
  readonly #held: LogRow[] = [];

  /** Changes to leave for later can be named by their ids. */
  constructor(model: OfflineModel, left: ReadonlySet<string> = new Set()) {
    this.#model = model;
    this.#left = left;
  }

  canBeSent(row: LogRow): boolean {
    if (isRefused(row)) {
      // Whatever else was refused has changed nothing on the server, so nothing builds on it.
      if (row._tx_action === SyncActions.CREATE) this.#held.push(row);
      return false;
    }
    const needed = this.#held.find((earlier) => this.#needs(row, earlier));
    if (needed) this.needed.set(row._tx_uid, needed);
    if (!needed && !this.#left.has(row._tx_uid)) return true;
    this.#held.push(row);
    return false;
  }

  #needs(row: LogRow, earlier: LogRow): boolean {
    const { _tx_bean_id: id, _tx_related_id: relatedId } = earlier;
    if (earlier._tx_action === SyncActions.CREATE && names(row, id)) return true;
    if (row._tx_action === SyncActions.DELETE && isAbout(earlier, row._tx_bean_id)) return true;
    const isSamePair = relatedId !== null && isAbout(row, id) && isAbout(row, relatedId);
    return (isSamePair && (isLinkRow(row) || isLinkRow(earlier))) || this.#changesSame(row, earlier);
  }

  #changesSame(row: LogRow, earlier: LogRow): boolean {
    const listColumns = (each: LogRow, id: string) => [
      ...new WaitingChanges(this.#model, [each]).columnsOf(id),
    ];
    return [row._tx_bean_id, row._tx_related_id ?? ''].some(
      (id) => intersection(listColumns(row, id), listColumns(earlier, id)).length > 0,
    );
  }
}

/** Whether a change needs a record, be it only as one of its values. */
function names(row: LogRow, id: string): boolean {
  return isAbout(row, id) || JSON.stringify(row._tx_updated_fields).includes(id);
}
