import { difference, intersection } from 'lodash-es';
import { isFailed, isLinkRow, type LogRow, SyncActions } from '../../sql/log-row';
import type { OfflineModel } from '../../sql/offline-model';
import { givesAway, needsRight, OWNER_FIELDS } from './new-owner';
import { listAffected } from './partner-choices';
import { isAbout, listFields, WaitingChanges } from './waiting-changes';

/**
 * Decides which changes can be sent, and which depend on an earlier one that can't. Pass it the rows in their order.
 * Only these changes have to wait:
 *
 * - changes that name a new record which the server doesn't have,
 * - changes that depend on a skipped one: newer values of the same fields, changes of the same link, and the deletion of
 *   a record that it names or its handover to a colleague,
 * - the handover of a record with a refused change, which the user may not be able to correct after that.
 */
export class SendOrder {
  /** Changes that wait for another change, by their id. */
  readonly needed = new Map<string, LogRow>();
  readonly #model: OfflineModel;
  readonly #left: ReadonlySet<string>;
  /** New records that the server doesn't have, because it refused them or because they wait too. */
  readonly #missing: LogRow[] = [];
  /** Skipped changes that will be sent soon, and the changes that depend on them. */
  readonly #late: LogRow[] = [];
  readonly #refused: LogRow[] = [];

  /** `left` has the ids of changes to skip. */
  constructor(model: OfflineModel, left: ReadonlySet<string> = new Set()) {
    this.#model = model;
    this.#left = left;
  }

  /** Returns whether the next row can be sent. If it can't, later ones may have to wait for it. */
  admit(row: LogRow): boolean {
    const missing = this.#missing.find((other) => names(row, other._tx_bean_id) && !isDeletion(row, other));
    const late = this.#late.find((earlier) => this.#comesAfter(row, earlier));
    const refused = isHandover(row) && this.#refused.find((earlier) => needsRight(earlier, row._tx_bean_id));
    const needed = missing ?? late ?? (refused || undefined);
    const canBeSent = !needed && !isFailed(row) && !this.#left.has(row._tx_uid);
    if (canBeSent) return true;
    if (needed && !isFailed(row)) this.needed.set(row._tx_uid, needed);
    if (row._tx_action === SyncActions.CREATE) this.#missing.push(row);
    // The others may never be sent.
    if (isFailed(row)) this.#refused.push(row);
    else if (!missing && !refused) this.#late.push(row);
    return false;
  }

  #comesAfter(row: LogRow, earlier: LogRow): boolean {
    const { _tx_bean_id: id, _tx_related_id: relatedId } = earlier;
    if (isLastOne(row) && isAbout(earlier, row._tx_bean_id)) return true;
    const isSamePair = relatedId !== null && isAbout(row, id) && isAbout(row, relatedId);
    return (isSamePair && (isLinkRow(row) || isLinkRow(earlier))) || this.#changesSame(row, earlier);
  }

  #changesSame(row: LogRow, earlier: LogRow): boolean {
    const listColumns = (each: LogRow, id: string) => [
      ...new WaitingChanges(this.#model, [each]).columnsOf(id),
    ];
    const [own, others] = [row, earlier].map((each) => listAffected(this.#model, each));
    if (intersection(own, others).length) return true;
    return [row._tx_bean_id, row._tx_related_id ?? ''].some(
      (id) => intersection(listColumns(row, id), listColumns(earlier, id)).length > 0,
    );
  }
}

/** After this change, the user may not be able to edit the record any more. */
function isLastOne(row: LogRow): boolean {
  return row._tx_action === SyncActions.DELETE || (row._tx_action === SyncActions.UPDATE && givesAway(row));
}

/** Whether a change does nothing else than to give the record to a colleague. */
function isHandover(row: LogRow): boolean {
  const isOnlyOwner = givesAway(row) && !difference(listFields(row._tx_updated_fields), OWNER_FIELDS).length;
  return isOnlyOwner && row._tx_action === SyncActions.UPDATE;
}

/** Whether a change deletes a new record that the server has refused, but may have since an earlier attempt. */
function isDeletion(row: LogRow, creation: LogRow): boolean {
  const isOfRecord = row._tx_action === SyncActions.DELETE && row._tx_bean_id === creation._tx_bean_id;
  return isOfRecord && isFailed(creation) && creation._tx_sent !== null;
}

/** Whether a change depends on a record, even if it is only named in a value. A link doesn't depend on the one before. */
function names(row: LogRow, id: string): boolean {
  return isAbout(row, id) || (!isLinkRow(row) && JSON.stringify(row._tx_updated_fields).includes(id));
}
