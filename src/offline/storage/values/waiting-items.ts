import { find, map, uniq, uniqBy } from 'lodash-es';
import type { Attributes } from '../../../framework/records/model';
import type { SqlRow } from '../../../plugins/platform-calls';
import { readText } from '../../sql/column-values';
import { getShownColumns, type Link } from '../../sql/links';
import { isLinkRow, type LogRow, type RecordRow, UNANSWERED } from '../../sql/log-row';
import { readSide } from '../log/record-state';
import { arrange } from '../log/send-order';
import { affects, isAbout, listRecords, WaitingChanges } from '../log/waiting-changes';
import { readParts } from '../records/owners';
import { readServerTotals, readTheirItems } from '../records/server-totals';
import type { StorageSession } from '../storage-session';

/** The line items of a deal, as the server has them and as the device shows them. */
export interface LineItems {
  server: Attributes[];
  device: Attributes[];
  /** What other users have made of some of them, as far as the server's totals include it. */
  theirs: Attributes[];
}

/** The line items with waiting changes. */
export class WaitingItems {
  readonly #session: StorageSession;
  readonly #link: Link;
  readonly #log: LogRow[];
  /** The stored rows. */
  readonly #rows: SqlRow[];
  /** The same items before the waiting changes. */
  readonly #former: SqlRow[];

  private constructor(session: StorageSession, link: Link, log: LogRow[], rows: SqlRow[]) {
    this.#session = session;
    this.#link = link;
    this.#log = log;
    this.#rows = rows;
    this.#former = rows.map((row) => this.#undo(row));
  }

  /** `link` leads from the deals to their line items. The changes that have `ended` aren't in the log any more. */
  static async read(session: StorageSession, link: Link, ended: LogRow[] = []): Promise<WaitingItems> {
    const { rows: log } = (await WaitingChanges.all(session)).without(ended);
    const { relatedModule } = link;
    const items = log.flatMap(listRecords).filter(({ module }) => module === relatedModule);
    const rows = await session.read(session.table(relatedModule).select(uniq(map(items, 'id'))));
    return new WaitingItems(session, link, log, rows.flat());
  }

  /** Whether a deal has any of them, or had. */
  areIn(deal: SqlRow): boolean {
    return [...this.#rows, ...this.#former].some((item) => this.#isIn(deal, item));
  }

  /** Whether the server may have got a change of these although its answer was lost. */
  areUnclearIn(deal: SqlRow): boolean {
    const items = [...this.#rows, ...this.#former].filter((item) => this.#isIn(deal, item));
    const turns = [...arrange(this.#session.model, this.#log, new Set(this.#session.contested.keys()))];
    return turns
      .filter(({ canBeSent, row: { _tx_error } }) => canBeSent && (!_tx_error || _tx_error === UNANSWERED))
      .some(({ row }) => items.some(({ id }) => isAbout(row, String(id))));
  }

  /** The waiting changes of a deal itself. */
  listChanges({ id }: SqlRow): RecordRow[] {
    return this.#log.filter((row): row is RecordRow => !isLinkRow(row) && row._tx_bean_id === id);
  }

  async listOf(deal: SqlRow): Promise<LineItems> {
    const all = await readParts(this.#session, this.#link, readText(deal, 'id'));
    const others = all.filter(({ id }) => !find(this.#rows, { id: String(id) }));
    const select = (rows: SqlRow[]) => [
      ...others,
      ...rows.filter((item) => this.#isIn(deal, item)).map((item) => this.#table.toRecord(item, true)),
    ];
    const theirs = this.#listTheirs(deal);
    const server = this.#former.map((item) => {
      const version = theirs.find(({ id }) => id === item.id);
      return version ? this.#table.toRow(version, item) : item;
    });
    return { server: select(server), device: select(this.#rows), theirs };
  }

  get #table() {
    return this.#session.table(this.#link.relatedModule);
  }

  #isIn(deal: SqlRow, item: SqlRow): boolean {
    const [column = ''] = getShownColumns(this.#link, 'related');
    return !item._deleted && item[column] === deal.id;
  }

  #undo(row: SqlRow): SqlRow {
    const id = readText(row, 'id');
    const subject = { model: this.#session.model, table: this.#table, id, names: new Map() };
    const changes = this.#log.filter((change) => affects(change, id));
    return Object.assign(
      { ...row },
      ...changes.map((change) => readSide(subject, change, 'before')).reverse(),
    );
  }

  /**
   * While the user decides about a conflict, the server has somebody else's version. The totals of a newer deal include it, also
   * when the app has restarted since.
   */
  #listTheirs(deal: SqlRow): Attributes[] {
    const known = [...this.#session.contested.values(), ...readTheirItems(deal)];
    const isNews = (theirs: Attributes) =>
      this.#former.some((item) => item.id === theirs.id && !isAtLeastAsNew(item, theirs));
    return uniqBy(known, 'id').filter((theirs) => isNews(theirs) && isAtLeastAsNew(deal, theirs));
  }
}

/** Whether the server's totals of a deal, or the stored version of a line item, are from after another version of it. */
export function isAtLeastAsNew(deal: SqlRow, { date_modified }: Attributes): boolean {
  const { date_modified: date } = { ...deal, ...readServerTotals(deal) };
  return Date.parse(String(date)) >= Date.parse(String(date_modified));
}
