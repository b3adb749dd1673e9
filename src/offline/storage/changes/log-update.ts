import { differenceBy, map, unionBy, uniqBy } from 'lodash-es';
import { app } from '../../../framework/app';
import type { Attributes } from '../../../framework/records/model';
import { OWNERS } from '../../../framework/records/parts';
import type { SqlRow, SqlStatement } from '../../../plugins/platform-calls';
import { deleteFileByFsName } from '../../sql/file-statements';
import { type LogRow, listIds } from '../../sql/log-row';
import { deleteTransactions, updateTransaction } from '../../sql/log-statements';
import { markToBeSynced } from '../../sql/mark-statements';
import type { ModuleTable } from '../../sql/module-table';
import { listChosenColumns } from '../log/partner-choices';
import { listRecords, listStoredFiles, WaitingChanges } from '../log/waiting-changes';
import { listTops } from '../records/owners';
import { mergeCopy, storeCopy } from '../records/store-copy';
import type { StorageSession } from '../storage-session';
import { composeNames } from '../values/composed-names';
import { listUnclearTotals } from '../values/deal';
import { passesOn } from './pass-on';

/** Updates rows of the log together with the records that they name, in one transaction. */
export class LogUpdate {
  readonly session: StorageSession;
  /** The rows that still name the records after the update. */
  waiting: WaitingChanges;
  readonly #statements: SqlStatement[] = [];
  readonly #ended: LogRow[] = [];
  readonly #stored = new Map<string, SqlRow | undefined>();

  private constructor(session: StorageSession, waiting: WaitingChanges) {
    this.session = session;
    this.waiting = waiting;
  }

  /** Starts with all rows that name one of the records in the given rows, or may change it along with their own. */
  static async of(session: StorageSession, ...rows: LogRow[]): Promise<LogUpdate> {
    const records = rows.flatMap(listRecords);
    const ids = new Set(map(records, 'id'));
    const isWanted = (row: LogRow) =>
      listRecords(row).some(({ id }) => ids.has(id)) ||
      records.some(({ module }) => passesOn(session.model, row, module));
    const found = (await session.log.read()).filter(isWanted);
    return new LogUpdate(session, new WaitingChanges(session.model, found));
  }

  add(...statements: SqlStatement[]): void {
    this.#statements.push(...statements);
  }

  end(...rows: LogRow[]): void {
    this.waiting = this.waiting.without(rows);
    this.#ended.push(...rows);
  }

  /** Whether there is anything to write. */
  get hasNews(): boolean {
    return this.#statements.length > 0;
  }

  /** Replaces a row without moving it. */
  change(row: LogRow): void {
    this.waiting = this.waiting.with(row);
    this.add(updateTransaction(row));
  }

  /** Every row that changes the record itself. */
  rowsOf(id: string): LogRow[] {
    return this.waiting.rows.filter((row) => row._tx_bean_id === id);
  }

  /** Reads each record once, because nothing is written before the end of the update. */
  async findStored(module: string, id: string): Promise<{ table?: ModuleTable; stored?: SqlRow }> {
    const table = this.session.model.table(module);
    if (table && !this.#stored.has(id)) {
      const [[stored] = []] = await this.session.read(table.select([id]));
      this.#stored.set(id, stored);
    }
    return { table, stored: table && this.#stored.get(id) };
  }

  /**
   * Stores the server's version of a record, but keeps the values that still wait to be sent. `merged` has waiting values
   * that the server's version has changed.
   */
  async saveCopy(
    module: string,
    id: string,
    values: Attributes = {},
    merged: Attributes = {},
  ): Promise<void> {
    const { table, stored } = await this.findStored(module, id);
    if (!table || !stored) return;
    const unclear = await listUnclearTotals(this.session, table, stored, { ended: this.#ended });
    const rows = unionBy(this.waiting.rows, await this.session.log.read(), '_tx_uid');
    const others = differenceBy(rows, this.#ended, '_tx_uid');
    const chosen = listChosenColumns(this.session.model, others).get(id) ?? [];
    const columns = new Set([...this.waiting.columnsOf(id), ...unclear, ...chosen]);
    // The next change goes on from this version. The totals are read again once the line items are sent.
    columns.delete('date_modified');
    const copy = mergeCopy(table, { ...values, id }, stored, columns);
    const row = table.toRow(merged, copy);
    const names = composeNames(table, row, [...this.waiting.columnsOf(id)]);
    this.add(...storeCopy(this.session.model, table, { ...row, ...names }, stored));
  }

  /** Writes everything, and announces the removed rows. */
  async carryOut(): Promise<void> {
    const ids = this.#ended.map(({ _tx_uid }) => _tx_uid);
    const files = this.#ended.flatMap(listStoredFiles);
    const marks = await this.#markForPull();
    await this.session.write([
      ...this.#statements,
      ...deleteTransactions(ids),
      ...files.map(deleteFileByFsName),
      ...marks,
    ]);
    if (files.length) await this.session.clearFiles();
    for (const txId of ids) {
      this.session.contested.delete(txId);
      app.events.trigger('offline:tx:delete', { txOptions: { txId } });
    }
  }

  /**
   * The pull skips records with waiting changes. Mark them so that it reads them after the last change is gone. It also
   * reads the totals of what they belong to, which the device may not know.
   */
  async #markForPull(): Promise<SqlStatement[]> {
    if (!app.config.offline.syncManager.executors.wins.enabled) return [];
    const records = this.#ended.flatMap(listRecords);
    for (const row of this.#ended) {
      const { _tx_bean_module: module, _tx_bean_id: id } = row;
      if (OWNERS[module]) records.push(...(await listTops(this.session, { module, id }, listIds(row))));
    }
    const released = uniqBy(records, 'id').filter(({ id }) => !this.waiting.names(id));
    return released.flatMap(({ module, id }) => {
      const table = this.session.model.table(module);
      return table ? markToBeSynced(table, { id, action: 'update' }) : [];
    });
  }
}
