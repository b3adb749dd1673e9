import { intersection, mapValues } from 'lodash-es';
import { isFailed, isForSeries, isLinkRow, type LogRow, SyncActions } from '../../sql/log-row';
import type { OfflineModel } from '../../sql/offline-model';
import { changesOwner, givesAway, isHandover, needsRight } from './new-owner';
import { listAffected } from './partner-choices';
import { canKeepOwner, completeSeries, keepOwner, type Portion } from './portions';
import { isAbout, listRecords, WaitingChanges } from './waiting-changes';

const { CREATE, UPDATE, DELETE } = SyncActions;

/** A change in the order of sending, and what is sent of it. */
export interface Turn extends Portion {
  canBeSent: boolean;
  /** The change that it depends on, if that one can't be sent either. */
  needed?: LogRow;
}

/**
 * The order in which the waiting changes are sent, and what of each. The log has them in the order in which the user has made
 * them, and only these rules change it:
 *
 * - A change comes after the creation of every record that it names.
 * - Some users may only edit their own records. So the new owner of a record comes after all its other changes, and after the
 *   user has dealt with the refused ones.
 *
 * `left` has the ids of changes to skip. These and the refused ones only hold up the changes that depend on them. Most
 * callers need only the first turns, and only those are worked out.
 */
export function* arrange(
  model: OfflineModel,
  log: LogRow[],
  left: ReadonlySet<string> = new Set(),
): Generator<Turn> {
  const obstacles = new Obstacles(model, left);
  const handovers: Portion[] = [];
  const listLater = (row: LogRow) => log.slice(log.indexOf(row) + 1);
  for (const portion of sortByCreation(model, log)) {
    const { row } = portion;
    if (isHandover(row)) {
      // The record goes straight to its last owner.
      if (!listLater(row).some((later) => changesOwnerAgain(later, row))) handovers.push(portion);
    } else {
      const listOthers = () => [...obstacles.stuck, ...listLater(row)];
      const isSplit = canKeepOwner(row) && listOthers().some((other) => needsRight(other, row._tx_bean_id));
      yield obstacles.meet(isSplit ? keepOwner(row) : portion);
    }
  }
  for (const portion of handovers) yield obstacles.meet(portion);
}

export function findNext(...log: Parameters<typeof arrange>): Portion | undefined {
  for (const turn of arrange(...log)) if (turn.canBeSent) return turn;
  return undefined;
}

/** Puts the creation of each record before all changes that name it. */
function* sortByCreation(model: OfflineModel, log: LogRow[]): Generator<Portion> {
  const waiting = new Set(log);
  const creations = new Set(log.filter(({ _tx_action }) => _tx_action === CREATE));
  function* place(row: LogRow): Generator<Portion> {
    if (!waiting.delete(row)) return;
    creations.delete(row);
    const portion = completeSeries(model, row, log);
    for (const [taken, by] of portion.replaced) if (!by.length) waiting.delete(taken);
    for (const creation of findNamed(portion.row, creations)) {
      // Two new records can name each other. Then the first one is sent first.
      const isMutual = row._tx_action === CREATE && needs(creation, row, new Set(creations));
      if (!isMutual) yield* place(creation);
    }
    yield portion;
  }
  for (const row of log) yield* place(row);
}

/** Whether a new record names another one, directly or through further new ones. */
function needs(creation: LogRow, other: LogRow, others: Set<LogRow>): boolean {
  others.delete(creation);
  return (
    names(creation, other._tx_bean_id) ||
    findNamed(creation, others).some((next) => others.has(next) && needs(next, other, others))
  );
}

/** The creations of the records that a change depends on. */
function findNamed(row: LogRow, creations: Set<LogRow>): LogRow[] {
  const text = readText(row);
  return [...creations].filter(({ _tx_bean_id: id }) => names(row, id, text));
}

/** Which changes can't be sent, and what has to wait for them. */
class Obstacles {
  /** Changes that may never be sent, because the server has refused them or a record that they name. */
  readonly stuck: LogRow[] = [];
  readonly #model: OfflineModel;
  readonly #left: ReadonlySet<string>;
  /** New records that the server doesn't have, because it refused them or because they wait too. */
  readonly #missing: LogRow[] = [];
  /** Skipped changes that will be sent soon, and the changes that depend on them. */
  readonly #late: LogRow[] = [];

  constructor(model: OfflineModel, left: ReadonlySet<string>) {
    this.#model = model;
    this.#left = left;
  }

  /** Pass it all changes in their order, because later ones may have to wait for this one. */
  meet(portion: Portion): Turn {
    const { row } = portion;
    const missing = this.#missing.find((other) => names(row, other._tx_bean_id) && !isDeletion(row, other));
    const late = this.#late.find((earlier) => this.#comesAfter(row, earlier));
    const stuck = this.stuck.find((earlier) => this.#holdsUp(row, earlier));
    const needed = missing ?? late ?? stuck;
    const canBeSent = !needed && !isFailed(row) && !this.#left.has(row._tx_uid);
    if (canBeSent) return { ...portion, canBeSent };
    if (row._tx_action === CREATE) this.#missing.push(row);
    (isFailed(row) || missing || stuck ? this.stuck : this.#late).push(row);
    return { ...portion, canBeSent, ...(!isFailed(row) && { needed }) };
  }

  /** Newer values of the same fields, changes of the same link, and what ends the user's work on a record. */
  #comesAfter(row: LogRow, earlier: LogRow): boolean {
    const { _tx_bean_id: id, _tx_related_id: relatedId } = earlier;
    if (isLastOne(row) && isAbout(earlier, row._tx_bean_id)) return true;
    const isSamePair = relatedId !== null && isAbout(row, id) && isAbout(row, relatedId);
    return (isSamePair && (isLinkRow(row) || isLinkRow(earlier))) || this.#changesSame(row, earlier);
  }

  /** A choice of an only partner also changes the records of others, so its place among the other choices counts. */
  #holdsUp(row: LogRow, stuck: LogRow): boolean {
    if (isHandover(row) && needsRight(stuck, row._tx_bean_id)) return true;
    return !isFailed(stuck) && this.#choosesSame(row, stuck);
  }

  #choosesSame(row: LogRow, earlier: LogRow): boolean {
    const [own, others] = [row, earlier].map((each) => listAffected(this.#model, each));
    return intersection(own, others).length > 0;
  }

  #changesSame(row: LogRow, earlier: LogRow): boolean {
    const listColumns = (each: LogRow, id: string) => [
      ...new WaitingChanges(this.#model, [each]).columnsOf(id),
    ];
    if (this.#choosesSame(row, earlier)) return true;
    return listRecords(row).some(
      ({ id }) => intersection(listColumns(row, id), listColumns(earlier, id)).length > 0,
    );
  }
}

/** After this change, the user may not be able to edit the record any more. */
function isLastOne(row: LogRow): boolean {
  return row._tx_action === DELETE || (row._tx_action === UPDATE && givesAway(row));
}

/** A single event of a series can have another owner than the others. */
function changesOwnerAgain(later: LogRow, row: LogRow): boolean {
  const isOfSame = later._tx_bean_id === row._tx_bean_id && (isForSeries(later) || !isForSeries(row));
  return isOfSame && changesOwner(later) && !isFailed(later);
}

/** Whether a change deletes a new record that the server has refused, but may have since an earlier attempt. */
function isDeletion(row: LogRow, creation: LogRow): boolean {
  const isOfRecord = row._tx_action === DELETE && row._tx_bean_id === creation._tx_bean_id;
  return isOfRecord && isFailed(creation) && creation._tx_sent !== null;
}

/** Whether a change depends on a record, even if it is only named in a new value. */
function names(row: LogRow, id: string, text = readText(row)): boolean {
  return isAbout(row, id) || text.includes(id);
}

/** A link doesn't depend on the one before. */
function readText(row: LogRow): string {
  return isLinkRow(row) ? '' : JSON.stringify(mapValues(row._tx_updated_fields, 'after'));
}
