import { compact, find, groupBy, map, partition, pickBy, reject, uniq } from 'lodash-es';
import { app } from '../../framework/app';
import { isFileType } from '../../framework/metadata/field-types';
import type { Attributes } from '../../framework/records/model';
import type { SqlRow } from '../../plugins/platform-calls';
import {
  type FieldChanges,
  isFailed,
  isLinkRow,
  isMark,
  type LogRow,
  listIds,
  noteVersion,
  type RecordReference,
  renew,
} from '../sql/log-row';
import { updateSent, updateTransaction } from '../sql/log-statements';
import { getTableInfo } from '../sql/schema';
import { forIds, ident, marks } from '../sql/statement';
import { keepDealTotals } from './changes/deal-totals';
import { LogUpdate } from './changes/log-update';
import { resolveChange } from './changes/resolve-change';
import { rollbackTransaction } from './changes/rollback-transaction';
import { takePortion } from './changes/take-portion';
import { keepDocumentTotals, noteNewTotals } from './changes/totals';
import { SqlOwnChanges } from './log/own-changes';
import { arrange, findNext } from './log/send-order';
import { listFields, listRecords, WaitingChanges } from './log/waiting-changes';
import { findWaitingConflicts } from './log/waiting-conflicts';
import { OfflineError } from './offline-error';
import type { ChangeLog, LogEntry, NextChange, OwnChanges, StoredRecord } from './offline-storage';
import type { PushOutcome } from './push-outcome';
import { readList } from './records/attachments';
import { listDeals, listParts } from './records/owners';
import { toRecords } from './records/sql-stored-records';
import type { StorageSession } from './storage-session';
import type { Age } from './values/deal';
import { isAtLeastAsNew } from './values/waiting-items';

export class SqlChangeLog implements ChangeLog {
  readonly #session: StorageSession;

  constructor(session: StorageSession) {
    this.#session = session;
  }

  countTransactions(): ReturnType<ChangeLog['countTransactions']> {
    return this.#session.run(async () => {
      const rows = await this.#readFree();
      const contested = map([...this.#session.contested.values()], 'id');
      return {
        failedTransactions: rows.filter(isFailed).length,
        totalTransactions: rows.length,
        areAllContested: rows.every(({ _tx_bean_id }) => contested.includes(_tx_bean_id)),
      };
    });
  }

  isInWayOf(subject: unknown): Promise<boolean> {
    return this.#session.run(async () => {
      const rows = await this.#readFree();
      const { model, contested, cramped, restingUploads } = this.#session;
      const names = JSON.stringify(subject);
      const isNamed = (row: LogRow) => listRecords(row).some(({ id }) => id && names.includes(id));
      if (rows.some(isNamed)) return true;
      const left = new Set([...contested.keys(), ...cramped, ...restingUploads.list()]);
      return findNext(model, rows, left) !== undefined;
    });
  }

  next(left: ReadonlySet<string> = new Set()): Promise<NextChange | undefined> {
    return this.#session.run(async () => {
      const { held, contested, restingUploads, unsent } = this.#session;
      const skipped = new Set([...left, ...held.values(), ...contested.keys(), ...restingUploads.list()]);
      const next = findNext(this.#session.model, await this.#session.log.read(), skipped);
      if (!next) return undefined;
      const { row } = next;
      await this.#noteSpace(row, () => takePortion(this.#session, next));
      const record = (await this.#readRecords([row])).get(row._tx_bean_id);
      return { row, record, mayHaveArrived: row._tx_sent !== null || !unsent.has(row._tx_uid) };
    });
  }

  noteAttempt(row: LogRow, refused?: string[]): Promise<void> {
    return this.#session.run(async () => {
      this.#session.unsent.delete(row._tx_uid);
      const sent = noteVersion(row, refused);
      if (sent === row._tx_sent) return;
      await this.#session.write([updateSent(row, sent)]).catch((error) => {
        // Changes need space until they are sent.
        if (error !== OfflineError.OutOfSpaceError) throw error;
        this.#session.log.keep({ ...row, _tx_sent: sent });
      });
    });
  }

  read(txId: string): Promise<LogEntry | undefined> {
    return this.#session.run(async () => {
      const [entry] = await this.#describe(compact([await this.#session.log.find(txId)]));
      return entry;
    });
  }

  list(): Promise<LogRow[]> {
    return this.#session.run(() => this.#session.log.read());
  }

  readTransactions({ offset = 0, limit }: { offset?: number; limit: number }): Promise<LogEntry[]> {
    return this.#session.run(async () => {
      const newestFirst = (await this.#session.log.read()).reverse();
      const rows = partition(newestFirst, '_tx_error_count').flat();
      return this.#describe(rows.slice(offset, offset + limit));
    });
  }

  watchOwn(): OwnChanges {
    return new SqlOwnChanges(this.#session);
  }

  findUnsent(ids: string[], field?: string): Promise<Map<string, Set<string>>> {
    return this.#session.run(async () => {
      const { model } = this.#session;
      const { rows } = await WaitingChanges.of(this.#session, ids);
      const waiting = new WaitingChanges(model, reject(rows, isMark));
      const unsent = ids.map((id) => [id, waiting.columnsOf(id)] as const);
      return new Map(unsent.filter(([, columns]) => (field ? columns.has(field) : columns.size)));
    });
  }

  hasUnsentParts({ module, id }: RecordReference): Promise<boolean> {
    return this.#session.run(async () => {
      const [, ...parts] = await listParts(this.#session, module, id);
      return parts.length > 0 && !(await WaitingChanges.of(this.#session, parts)).rows.every(isMark);
    });
  }

  hasFailed(id: string): Promise<boolean> {
    return this.#session.run(async () => (await WaitingChanges.of(this.#session, [id])).hasFailed(id));
  }

  findConflicts({ _tx_bean_module: module, _tx_bean_id: id }: LogRow, server: Attributes): Promise<string[]> {
    return this.#session.run(async () => {
      const table = this.#session.model.table(module);
      const { rows } = await WaitingChanges.of(this.#session, [id]);
      const own = rows.filter((row) => row._tx_bean_id === id);
      return table ? findWaitingConflicts(table, own, server) : [];
    });
  }

  findFiles({ module, id }: RecordReference): Promise<FieldChanges> {
    return this.#session.run(async () => {
      const table = this.#session.model.table(module);
      const { rows } = await WaitingChanges.of(this.#session, [id]);
      const changes: FieldChanges = {};
      for (const row of rows) {
        if (row._tx_bean_id === id && !isLinkRow(row)) Object.assign(changes, row._tx_updated_fields);
      }
      return pickBy(changes, (_change, name) => isFileType(table?.field(name)?.type));
    });
  }

  resolve(row: LogRow, outcome: PushOutcome): Promise<StoredRecord | undefined> {
    const { _tx_bean_module: module, _tx_bean_id: id } = row;
    if (outcome.kind === 'resting') this.#session.restingUploads.note(row);
    const sent = outcome.kind === 'accepted' ? [row] : [];
    const resolve = () => resolveChange(this.#session, row, outcome);
    const store = async () => {
      const deals = await listDeals(this.#session, { module, id }, listIds(row));
      if (sent.length) await noteNewTotals(this.#session, { module, id }, deals);
      const keepDocuments = () => keepDocumentTotals(this.#session, [module], resolve, sent);
      return keepDealTotals(this.#session, deals, keepDocuments, (deal) => getAge(deal, row, outcome));
    };
    return this.#session.run(() => this.#noteSpace(row, store));
  }

  isContested(txId: string): boolean {
    return this.#session.contested.has(txId);
  }

  reconsider(id?: string): boolean {
    return this.#session.reconsider(id);
  }

  get hasRests(): boolean {
    return this.#session.restingUploads.list().length > 0;
  }

  endRests(): void {
    this.#session.restingUploads.end();
  }

  async tryAgain({ module, id }: Partial<RecordReference>): Promise<void> {
    if (!module || !id) return;
    await this.#session.run(async () => {
      const { rows } = await WaitingChanges.of(this.#session, await listParts(this.#session, module, id));
      for (const row of rows) this.#session.reconsider(row._tx_bean_id);
      const failed = rows.filter(isFailed);
      await this.#session.write(failed.map((row) => updateTransaction(renew(row))));
    });
    app.events.trigger('offline:data:sync:success', undefined);
  }

  isTxRollbackAvailable(row: LogRow): boolean {
    const table = this.#session.model.table(row._tx_bean_module);
    if (!table || isLinkRow(row)) return true;
    return listFields(row._tx_updated_fields).every((name) => {
      const field = table.field(name);
      const isFile = isFileType(field?.type) || name === table.attachments?.field;
      const before = row._tx_updated_fields?.[name]?.before;
      const isEmpty = typeof before === 'string' ? !before : !readList(before).length;
      return !(isFile && field?.required && isEmpty);
    });
  }

  rollbackTransaction(txId: string): Promise<void> {
    return this.#change(txId, (row) => rollbackTransaction(this.#session, row));
  }

  deleteTransaction(txId: string): Promise<void> {
    return this.#change(txId, async (row) => {
      const update = await LogUpdate.of(this.#session, row);
      update.end(row);
      await update.carryOut();
    });
  }

  /** Does nothing when the row is gone because it was sent or undone. */
  #change(txId: string, work: (row: LogRow) => Promise<void>): Promise<void> {
    return this.#session.run(async () => {
      const row = await this.#session.log.find(txId);
      if (row) await work(row);
    });
  }

  /** Other changes don't wait for one that the full device holds up. */
  async #noteSpace<Result>({ _tx_uid: txId }: LogRow, store: () => Promise<Result>): Promise<Result> {
    const { cramped } = this.#session;
    try {
      const result = await store();
      cramped.delete(txId);
      return result;
    } catch (error) {
      if (error === OfflineError.OutOfSpaceError) cramped.add(txId);
      throw error;
    }
  }

  /** All changes except the files that forms are saving themselves. */
  async #readFree(): Promise<LogRow[]> {
    const held = new Set(this.#session.held.values());
    return (await this.#session.log.read()).filter(({ _tx_uid }) => !held.has(_tx_uid));
  }

  /** Adds the details to the rows that the user needs to understand them. */
  async #describe(rows: LogRow[]): Promise<LogEntry[]> {
    const needed = rows.length ? await this.#findNeeded() : new Map<string, LogRow>();
    const records = await this.#readRecords([...rows, ...needed.values()]);
    const describe = (row: LogRow): LogEntry => ({
      ...row,
      bean: records.get(row._tx_bean_id),
      related: records.get(row._tx_related_id ?? ''),
    });
    return rows.map((row) => {
      const earlier = needed.get(row._tx_uid);
      return { ...describe(row), needed: earlier && describe(earlier) };
    });
  }

  /** The changes that wait for an earlier one which was refused or couldn't be sent yet. */
  async #findNeeded(): Promise<Map<string, LogRow>> {
    const rows = await this.#session.log.read();
    const left = rows.filter((row) => row._tx_error_count > 0).map(({ _tx_uid }) => _tx_uid);
    const turns = [...arrange(this.#session.model, rows, new Set(left))];
    return new Map(turns.flatMap(({ row, needed }) => (needed ? [[row._tx_uid, needed]] : [])));
  }

  /** The stored records that the rows name, by id. */
  async #readRecords(rows: LogRow[]): Promise<Map<string, StoredRecord>> {
    const named = rows.flatMap((row) => [
      { module: row._tx_bean_module, id: row._tx_bean_id },
      { module: row._tx_related_module ?? '', id: row._tx_related_id ?? '' },
    ]);
    const modules = Object.entries(groupBy(named, 'module')).map(([module, some]) => ({
      module,
      ids: uniq(map(some, 'id')),
    }));
    const [kept, others] = partition(modules, ({ module }) => this.#session.model.table(module));
    const answers = await this.#session.readGroups(
      ...kept.map(({ module, ids }) => this.#session.table(module).select(ids)),
    );
    const records = await Promise.all([
      ...kept.map(({ module }, index) => toRecords(this.#session, module, answers[index]?.flat())),
      ...others.map(({ module, ids }) => readRemoved(this.#session, module, ids)),
    ]);
    return new Map(records.flat().map((record) => [record.id, record]));
  }
}

/** While changes wait, the device keeps the table of a module that was removed. It still knows what its records are called. */
async function readRemoved(session: StorageSession, module: string, ids: string[]): Promise<StoredRecord[]> {
  const [columns = []] = module ? await session.read([getTableInfo(module)]) : [];
  if (!find(columns, { name: 'name' })) return [];
  const select = (some: string[]) => ({
    sql: `SELECT id, name FROM ${ident(module)} WHERE id IN (${marks(some)})`,
    params: some,
  });
  const rows = (await session.read(forIds(ids, select))).flat();
  return rows.map(({ id, name }) => ({ id: String(id), name, _module: module }));
}

/** Compares the server's totals of a deal with its answer to the change of a line item. */
function getAge(deal: SqlRow, row: LogRow, outcome: PushOutcome): Age {
  if (outcome.kind === 'accepted') {
    const answer =
      deal.id === row._tx_bean_id ? outcome.record : deal.id === row._tx_related_id && outcome.owner;
    return answer && !deal._server_totals ? 'current' : 'outdated';
  }
  return 'record' in outcome && !isAtLeastAsNew(deal, outcome.record) ? 'outdated' : 'current';
}
